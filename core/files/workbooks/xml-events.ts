// Walks through XML in one pass. It reads no declarations, so no entity can swell or reach for a file.

import { sleep } from '../../foundation/clock.ts';
import { decodeEntities } from '../../foundation/text/text.ts';

/** Names come without their prefix. */
export interface XmlListener {
  /** `text` is what stands between this tag and the next. */
  open(name: string, attribute: (name: string) => string, text: () => string): void;
  close?(name: string): void;
}

const TAG_NAME = /\/?(?:[\w.-]{1,40}:)?([\w.-]{1,60})/y;
const ATTRIBUTE = /\s(?:[\w.-]{1,40}:)?([\w.-]{1,60})=(?:"([^"]*)"|'([^']*)')/g;
const LONGEST_TAG = 4000;
const LONGEST_TEXT = 4000;

/** After so many characters everything else gets its turn; a tag takes as long as some more. */
const CHARS_AT_ONCE = 1_000_000;
const CHARS_OF_A_TAG = 50;

export async function walkXml(xml: string, listener: XmlListener): Promise<void> {
  let start = xml.indexOf('<');
  let read = 0;
  while (start >= 0) {
    // A "<" stands nowhere but at the start of a tag, whereas a value may hold a ">".
    const next = xml.indexOf('<', start + 1);
    const piece = xml.slice(start + 1, next < 0 ? undefined : next);
    tell(piece, listener);
    start = next;
    read += piece.length + CHARS_OF_A_TAG;
    if (read < CHARS_AT_ONCE) continue;
    read = 0;
    await sleep(0);
  }
}

/** A tag without its "<", and the text after it. */
function tell(piece: string, listener: XmlListener): void {
  TAG_NAME.lastIndex = 0;
  const name = TAG_NAME.exec(piece)?.[1];
  if (!name) return;
  if (piece[0] !== '/') {
    const end = endOfTag(piece);
    const text = () => decodeEntities(piece.slice(end + 1, end + 1 + LONGEST_TEXT));
    listener.open(name, (wanted) => attributeOf(piece.slice(0, end), wanted), text);
    if (piece[end - 1] !== '/') return;
  }
  listener.close?.(name);
}

function endOfTag(piece: string): number {
  const last = Math.min(piece.length, LONGEST_TAG);
  let quote = '';
  for (let at = 0; at < last; at++) {
    const character = piece[at];
    if (quote) quote = character === quote ? '' : quote;
    else if (character === '"' || character === "'") quote = character;
    else if (character === '>') return at;
  }
  return last;
}

function attributeOf(tag: string, wanted: string): string {
  ATTRIBUTE.lastIndex = 0;
  for (let found = ATTRIBUTE.exec(tag); found; found = ATTRIBUTE.exec(tag)) {
    if (found[1] === wanted) return decodeEntities(found[2] ?? found[3] ?? '');
  }
  return '';
}
