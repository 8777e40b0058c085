// Some models write their thinking into the reply, between tags. This tells the two apart.

/** Each family has tags of its own. */
const TAGS = [
  ['<think>', '</think>'],
  ['<thinking>', '</thinking>'],
  ['<thought>', '</thought>'],
  ['<reasoning>', '</reasoning>'],
  ['[THINK]', '[/THINK]'],
  ['<|channel|>analysis<|message|>', '<|end|>'],
] as const;

type Tags = (typeof TAGS)[number];

export interface SplitReply {
  thought: string;
  said: string;
}

/** Splits a complete reply. The opening tag may be missing: some chat templates swallow it. */
export function splitThinking(text: string): SplitReply {
  const start = text.trimStart();
  const opened = TAGS.find(([open]) => start.startsWith(open));
  if (opened) return splitAt(opened, start.slice(opened[0].length));
  const swallowed = TAGS.find(([open, close]) => text.includes(close) && !text.includes(open));
  return swallowed ? splitAt(swallowed, text) : { thought: '', said: text };
}

function splitAt([, close]: Tags, text: string): SplitReply {
  const end = text.indexOf(close);
  if (end < 0) return { thought: text.trim(), said: '' };
  return { thought: text.slice(0, end).trim(), said: text.slice(end + close.length).trimStart() };
}

/** The same for a reply that arrives in pieces, wherever they are cut. */
export class ThinkSplitter {
  #phase: 'start' | 'thinking' | 'said' = 'start';
  #close = '';
  #buffer = '';
  /** Blanks between the thinking and the reply are still to be dropped. */
  #trims = false;

  push(piece: string): SplitReply {
    if (this.#phase === 'said') return { thought: '', said: this.#spoken(piece) };

    this.#buffer += piece;
    if (this.#phase === 'start') {
      const start = this.#buffer.trimStart();
      const opened = TAGS.find(([open]) => start.startsWith(open));
      if (opened) {
        this.#phase = 'thinking';
        this.#close = opened[1];
        this.#buffer = start.slice(opened[0].length);
      } else if (TAGS.some(([open]) => open.startsWith(start))) {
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
    const end = this.#buffer.indexOf(this.#close);
    if (end >= 0) {
      const thought = this.#buffer.slice(0, end);
      const rest = this.#buffer.slice(end + this.#close.length);
      this.#phase = 'said';
      this.#buffer = '';
      this.#trims = true;
      return { thought, said: this.#spoken(rest) };
    }
    const safe = this.#buffer.length - startedTag(this.#buffer, this.#close);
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

/** How many characters at the end of the text may be the start of the tag. */
function startedTag(text: string, tag: string): number {
  let length = tag.length - 1;
  while (!text.endsWith(tag.slice(0, length))) length--;
  return length;
}
