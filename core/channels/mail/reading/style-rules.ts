// A mail's style sheets, as far as they decide what can be seen.

import { classesOf } from '../../../foundation/text/html/html-tokens.ts';
import { collapseSpaces } from '../../../foundation/text/text.ts';

/** Only these are kept, and their values cut, so that no rule makes each of a mail's elements slow. */
const PROPERTIES = [
  'background',
  'background-color',
  'background-image',
  'bottom',
  'clip',
  'clip-path',
  'color',
  'content-visibility',
  'display',
  'filter',
  'font-size',
  'height',
  'left',
  'max-height',
  'max-width',
  'mso-hide',
  'opacity',
  'overflow',
  'overflow-y',
  'position',
  'right',
  'text-indent',
  'top',
  'transform',
  'unicode-bidi',
  'visibility',
  'width',
] as const;
const LONGEST_VALUE = 120;

export type Style = Partial<Record<(typeof PROPERTIES)[number], string>>;

export interface StyleRules {
  /** By "p", ".note", "p.note" or "#note". */
  bySelector: Map<string, Style>;
  /** A rule about backgrounds was too involved to apply, so nobody knows what lies behind the text. */
  unreadBackgrounds: boolean;
}

/** Adds the rules with simple selectors; those inside at-rules are left out. */
export function readStyleSheet(sheet: string, rules: StyleRules): void {
  const css = withoutComments(sheet);
  let at = 0;
  for (let open = css.indexOf('{'); open !== -1; open = css.indexOf('{', at)) {
    const selectors = css.slice(at, open).trim();
    const isAtRule = selectors.startsWith('@');
    const close = endOfBlock(css, open, isAtRule);
    const block = css.slice(open + 1, close);
    at = close + 1;

    const keys = isAtRule ? [null] : selectors.split(',').map(keyOf);
    if (keys.includes(null) && block.includes('background')) rules.unreadBackgrounds = true;
    const style = parseDeclarations(block);
    for (const key of keys) if (key) rules.bySelector.set(key, { ...rules.bySelector.get(key), ...style });
  }
}

/** What the rules and the element's own `style` say about it. */
export function styleOf(tag: string, attributes: ReadonlyMap<string, string>, rules: StyleRules): Style {
  const classes = classesOf(attributes).flatMap((name) => [`.${name}`, `${tag}.${name}`]);
  const style: Style = {};
  for (const key of [tag, ...classes, `#${attributes.get('id') ?? ''}`])
    Object.assign(style, rules.bySelector.get(key));
  return Object.assign(style, parseDeclarations(withoutComments(attributes.get('style') ?? '')));
}

function parseDeclarations(text: string): Style {
  const style: Style = {};
  for (const declaration of text.toLowerCase().split(';')) {
    const colon = declaration.indexOf(':');
    const name = declaration.slice(0, Math.max(0, colon)).trim();
    const property = PROPERTIES.find((known) => known === name);
    if (!property) continue;
    const value = collapseSpaces(declaration.slice(colon + 1).replace(/!\s*important/g, ''));
    if (value) style[property] = value.slice(0, LONGEST_VALUE);
  }
  return style;
}

function keyOf(selector: string): string | null {
  const [, tag = '', classOrId = ''] = /^([a-z][a-z0-9]*)?([.#][\w-]+)?$/i.exec(selector.trim()) ?? [];
  return classOrId.startsWith('#') ? classOrId : tag.toLowerCase() + classOrId || null;
}

function endOfBlock(css: string, open: number, nests: boolean): number {
  let depth = 1;
  for (let at = open + 1; at < css.length; at += 1) {
    if (nests && css[at] === '{') depth += 1;
    if (css[at] === '}') depth -= 1;
    if (depth === 0) return at;
  }
  return css.length;
}

function withoutComments(css: string): string {
  return css.replace(/\/\*.*?(?:\*\/|$)/gs, '');
}
