// Some models write their thinking into the reply, between think tags. This tells the two apart.

const OPEN = '<think>';
const CLOSE = '</think>';

export interface SplitReply {
  thought: string;
  said: string;
}

/** Splits a complete reply. The opening tag may be missing: some chat templates swallow it. */
export function splitThinking(text: string): SplitReply {
  const start = text.trimStart();
  if (start.startsWith(OPEN)) return splitAtClose(start.slice(OPEN.length));
  if (text.includes(CLOSE) && !text.includes(OPEN)) return splitAtClose(text);
  return { thought: '', said: text };
}

function splitAtClose(text: string): SplitReply {
  const end = text.indexOf(CLOSE);
  if (end < 0) return { thought: text.trim(), said: '' };
  return { thought: text.slice(0, end).trim(), said: text.slice(end + CLOSE.length).trimStart() };
}

/** The same for a reply that arrives in pieces, wherever they are cut. */
export class ThinkSplitter {
  #phase: 'start' | 'thinking' | 'said' = 'start';
  #buffer = '';
  /** Blanks between the thinking and the reply are still to be dropped. */
  #trims = false;

  push(piece: string): SplitReply {
    if (this.#phase === 'said') return { thought: '', said: this.#spoken(piece) };

    this.#buffer += piece;
    if (this.#phase === 'start') {
      const start = this.#buffer.trimStart();
      if (start.startsWith(OPEN)) {
        this.#phase = 'thinking';
        this.#buffer = start.slice(OPEN.length);
      } else if (OPEN.startsWith(start)) {
        return { thought: '', said: '' };
      } else {
        this.#phase = 'said';
        return this.end();
      }
    }
    return this.#think();
  }

  /** What was held back because it could have been the start of a tag. */
  end(): SplitReply {
    const rest = this.#buffer;
    this.#buffer = '';
    return this.#phase === 'thinking' ? { thought: rest, said: '' } : { thought: '', said: rest };
  }

  #think(): SplitReply {
    const end = this.#buffer.indexOf(CLOSE);
    if (end >= 0) {
      const thought = this.#buffer.slice(0, end);
      const rest = this.#buffer.slice(end + CLOSE.length);
      this.#phase = 'said';
      this.#buffer = '';
      this.#trims = true;
      return { thought, said: this.#spoken(rest) };
    }
    const safe = this.#buffer.length - startedCloseTag(this.#buffer);
    const thought = this.#buffer.slice(0, safe);
    this.#buffer = this.#buffer.slice(safe);
    return { thought, said: '' };
  }

  #spoken(piece: string): string {
    if (!this.#trims) return piece;
    const said = piece.trimStart();
    this.#trims = said === '';
    return said;
  }
}

/** How many characters at the end of the text may be the start of a closing tag. */
function startedCloseTag(text: string): number {
  let length = CLOSE.length - 1;
  while (!text.endsWith(CLOSE.slice(0, length))) length--;
  return length;
}
