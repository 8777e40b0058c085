// What a page shows, as the browser has drawn it. Other than a script, that also tells what its style sheet writes or a closed part
// holds, and the page hears nothing of the look.

import type { CDPSession, Page } from 'playwright-core';
import { highestPriceIn, PRICE } from '../../foundation/text/prices.ts';
import { siteOf } from '../../foundation/text/sites.ts';
import { collapseSpaces, truncate } from '../../foundation/text/text.ts';
import { withoutClocks } from '../../tools/approval-print.ts';
import { isBareSum } from './click-effects.ts';
import { isWebPage } from './sign-in/sign-in-address.ts';

type Snapshot = Awaited<ReturnType<typeof snapshotOf>>;
const snapshotOf = (session: CDPSession) =>
  session.send('DOMSnapshot.captureSnapshot', {
    computedStyles: ['visibility', 'opacity', 'font-size', 'overflow-y'],
  });

const BESIDE_PRICE = 80;
const LONGEST_PRICE = 20;
const LONGEST_LABEL = 60;
const MOST_PRICES = 300;
const MOST_UNREAD = 300;
const LONGEST_UNREAD = 1000;

interface Price {
  /** With the words beside it */
  text: string;
  /** From the top left corner of the page */
  left: number;
  right: number;
  y: number;
  /** Of its letters */
  size: number;
  /** It has to be scrolled to in a box of its own, as terms often have. */
  isCutOff: boolean;
  isInLink: boolean;
}

export interface DrawnWords {
  prices: Price[];
  /** What no script can read there, and holds no price. */
  unread: string[];
}

/** Whether all of these prices stand there, whatever the clocks beside them say by now. */
export function shows({ prices }: DrawnWords, texts: string[]): boolean {
  const shown = new Set(prices.map(({ text }) => withoutClocks(text)));
  return texts.every((text) => shown.has(withoutClocks(text)));
}

/** Of the page itself, and of what it shows in frames of its own. */
export async function drawnWords(page: Page): Promise<DrawnWords> {
  const session = await page.context().newCDPSession(page);
  const snapshot = await snapshotOf(session).finally(() => session.detach());
  const isItsOwn = (url = '') => !isWebPage(url) || siteOf(url) === siteOf(page.url());
  const parts = snapshot.documents
    .filter(({ documentURL }) => isItsOwn(snapshot.strings[documentURL]))
    .map((document) => linesOf(textsIn(snapshot, document)));
  const unread = parts
    .flat()
    .flatMap(({ unread }) => (/\p{L}{2}|\d\d/u.test(unread) && !PRICE.test(unread) ? unread : []));
  return {
    prices: parts.flatMap((lines) => lines.flatMap((_, at) => pricesAt(lines, at))),
    unread: [...new Set(unread)].slice(0, MOST_UNREAD).map((line) => truncate(line, LONGEST_UNREAD)),
  };
}

/**
 * From a button outwards, but for what a page may say elsewhere than beside "Due today: € 0": right after the nearest one come that in
 * the largest print and the highest one. `others`, which stand in links, are those of what these lead to.
 */
export function pricesFrom(
  button: Pick<DOMRect, 'x' | 'y'>,
  prices: Price[],
): { prices: string[]; others: string[] } {
  const distanceOf = ({ left, right, y, isCutOff }: Price) =>
    isCutOff ? Infinity : Math.hypot(Math.max(0, left - button.x, button.x - right), y - button.y);
  const outwards = prices.toSorted((one, other) => distanceOf(one) - distanceOf(other) || 0);
  const most = (measure: (price: Price) => number) =>
    outwards.toSorted((one, other) => measure(other) - measure(one)).slice(0, 1);
  const plainest = [...outwards.slice(0, 1), ...most(({ size }) => size)];
  const first = [...plainest, ...most(({ text }) => highestPriceIn(text))];
  const own = new Set([...plainest, ...prices.filter(({ isInLink }) => !isInLink)].map(({ text }) => text));
  const told = [...new Set([...first, ...outwards].map(({ text }) => text))].slice(0, MOST_PRICES);
  return { prices: told, others: told.filter((text) => !own.has(text)) };
}

interface Text {
  text: string;
  /** Where its first and its last words stand: left, top, width and height */
  start: number[];
  end: number[];
  size: number;
  isUnread: boolean;
  isCutOff: boolean;
  isInLink: boolean;
}

type Line = Text & { unread: string };

/** Words at one height are one line: "Total" and "9 euros" often stand in boxes of their own. */
function linesOf(texts: Text[]): Line[] {
  const lines: Text[][] = [];
  for (const text of texts) {
    const last = lines.at(-1);
    if (last && isBeside(text.start, last.at(-1)?.end)) last.push(text);
    else lines.push([text]);
  }
  return lines.map(inOne);
}

const isBeside = ([, top = 0, , height = 0]: number[], [, lastTop = 0, , lastHeight = 0]: number[] = []) =>
  top < lastTop + lastHeight - 2 && top + height > lastTop + 2;

/** What a style sheet writes after some words comes before them here. */
function inOne(texts: Text[]): Line {
  const sorted = texts.toSorted(({ start: one }, { start: other }) => {
    const by = isBeside(one, other) ? 0 : 1;
    return (one[by] ?? 0) - (other[by] ?? 0);
  });
  const [first, last] = [sorted[0], sorted.at(-1)] as [Text, Text];
  const text = sorted.reduce((line, each, at) => {
    const { end = [], size } = sorted[at - 1] ?? {};
    const [left = 0, , width = 0] = end;
    // "€ 9" and "00" may be "€ 900", but small ones are cents.
    const isJoined = Math.abs((each.start[0] ?? 0) - left - width) < 1 && each.size === size;
    return line + (isJoined ? '' : ' ') + each.text;
  }, '');
  return {
    ...first,
    end: last.end,
    text: collapseSpaces(text),
    unread: collapseSpaces(sorted.map((each) => (each.isUnread ? each.text : '')).join(' ')),
    size: Math.max(...sorted.map(({ size }) => size)),
    isInLink: sorted.every(({ isInLink }) => isInLink),
  };
}

interface Around {
  isHidden: boolean;
  isUnread: boolean;
  isInLink: boolean;
  /** Between these heights, boxes that can be scrolled show what is in them. */
  top: number;
  bottom: number;
}

const NOTHING_AROUND: Around = {
  isHidden: false,
  isUnread: false,
  isInLink: false,
  top: -Infinity,
  bottom: Infinity,
};

function textsIn({ strings }: Snapshot, { nodes, layout, textBoxes }: Snapshot['documents'][number]): Text[] {
  const { parentIndex = [], nodeName = [], shadowRootType } = nodes;
  const placeOf = new Map(layout.nodeIndex.map((node, at) => [node, at]));
  const nameOf = (node: number) => strings[nodeName[node] ?? -1] ?? '';
  const attributesOf = (node: number) => nodes.attributes?.[node]?.map((at) => strings[at] ?? '');
  const styleOf = (node: number) => {
    const styles = layout.styles[placeOf.get(node) ?? -1] ?? [];
    const [visibility = '', opacity = '', fontSize = '', overflow = ''] = styles.map((at) => strings[at]);
    return { visibility, opacity, fontSize, overflow };
  };
  const closed = new Set(
    shadowRootType?.index.filter((_, at) => strings[shadowRootType.value[at] ?? -1] === 'closed'),
  );
  // What a node does to all that is in it. Each stands behind the one that it is in.
  const around: Around[] = [];
  for (const [node, parent] of parentIndex.entries()) {
    const outer = around[parent] ?? NOTHING_AROUND;
    const { opacity, overflow } = styleOf(node);
    const [, top = 0, , height = 0] = layout.bounds[placeOf.get(node) ?? -1] ?? [];
    const isBox = !/^(?:visible)?$/.test(overflow) && !/^(?:html|body)$/i.test(nameOf(node));
    around.push({
      isHidden: outer.isHidden || opacity === '0',
      isUnread: outer.isUnread || closed.has(node) || /^::(?:before|after)$/.test(nameOf(node)),
      isInLink: outer.isInLink || nameOf(node) === 'A',
      top: isBox ? Math.max(outer.top, top) : outer.top,
      bottom: isBox ? Math.min(outer.bottom, top + height) : outer.bottom,
    });
  }
  // A text that is broken has a box for each of its lines.
  const boxes = Map.groupBy(textBoxes.bounds.entries(), ([at]) => textBoxes.layoutIndex[at]);

  return layout.nodeIndex.flatMap((node, at) => {
    const text = strings[layout.text[at] ?? -1] ?? labelOf(nameOf(node), attributesOf(node));
    const lines = layout.text[at] === -1 ? [layout.bounds[at]] : boxes.get(at)?.map(([, box]) => box);
    const [start, end] = [lines?.[0], lines?.at(-1)];
    const isMark = nameOf(node) === '::marker' ? !/[\p{L}\d]/u.test(text) : !/[^\s\p{Co}]/u.test(text);
    const { visibility, fontSize } = styleOf(node);
    const box = around[node];
    if (!start || !end || !box || box.isHidden || isMark || visibility !== 'visible') return [];
    const [, top = 0, , height = 0] = start;
    const isCutOff = top + height < box.top || top > box.bottom;
    return {
      text,
      start,
      end,
      size: Number.parseFloat(fontSize),
      isUnread: box.isUnread,
      isCutOff,
      isInLink: box.isInLink,
    };
  });
}

/** What stands on a button, or in an empty field. What is typed into one is told elsewhere. */
function labelOf(tag: string, attributes: string[] = []): string {
  if (!/^(?:input|textarea)$/i.test(tag)) return '';
  // Each name has its value behind it.
  const attribute = (name: string) => attributes.find((_, at) => at % 2 === 1 && attributes[at - 1] === name);
  const isButton = /^(?:button|submit|reset)$/i.test(attribute('type') ?? '');
  return attribute(isButton ? 'value' : 'placeholder') ?? '';
}

/** What a bare price is for stands above or below it. Of a line as long as a book, only what is beside its prices counts. */
function pricesAt(lines: Line[], at: number): Price[] {
  const [before, line, after] = [lines[at - 1], lines[at] as Line, lines[at + 1]];
  const [endLeft = 0, top = 0, width = 0, height = 0] = line.end;
  const [left = 0] = line.start;
  const { size, isCutOff, isInLink } = line;
  const drawn = { left, right: endLeft + width, y: top + height / 2, size, isCutOff, isInLink };
  if (isBareSum(line.text)) {
    const label = (one?: Line) => (one && !PRICE.test(one.text) ? truncate(one.text, LONGEST_LABEL) : '');
    return [{ text: [label(before), line.text, label(after)].filter(Boolean).join(' '), ...drawn }];
  }
  const starts = [...line.text.matchAll(new RegExp(PRICE, 'gu'))].map(({ index }) => index);
  const found: Price[] = [];
  for (let told = 0; told < line.text.length; told += BESIDE_PRICE) {
    told = starts.find((start) => start >= told) ?? line.text.length;
    // With room for a whole price at the end
    const text = line.text.slice(Math.max(0, told - BESIDE_PRICE), told + BESIDE_PRICE + LONGEST_PRICE);
    if (told < line.text.length) found.push({ text: text.trim(), ...drawn });
  }
  return found;
}
