/** How far a link's label and its target may reach. */
const LINK_SCAN_WINDOW = 3000;

/** How many parentheses may lie open in an address. */
const MOST_OPEN_PARENTHESES = 32;

const TITLE_AND_END = /^\s*(?:(?:"(?:\\.|[^\\"])*"|'(?:\\.|[^\\'])*'|\((?:\\.|[^\\()])*\))\s*)?\)/s;

/** "" stands for a place outside the text. */
export const isBlank = (character = ''): boolean => character.trim() === '';
export const isWordCharacter = (character = ''): boolean => /[\p{L}\p{N}]/u.test(character);

/**
 * Finds where the things end that open in a run of markdown. Nothing closes inside code or after a backslash. The
 * text may be hostile: a search that once failed is not made again, and those for links reach only so far.
 */
export class TextScanner {
  readonly #text: string;
  /** The places of backtick runs, by their length. */
  readonly #backticks = new Map<number, number[]>();
  /** For every opening bracket that a search came by: the one that closes it, or infinity. */
  readonly #closingBrackets = new Map<number, number>();
  /** What is left of a kind of emphasis marker: only longer runs, or nothing that closes. */
  readonly #closersLeft = new Map<string, 'longer' | 'none'>();

  constructor(text: string) {
    this.#text = text;
    for (const { 0: run, index } of text.matchAll(/`+/g)) {
      const places = this.#backticks.get(run.length) ?? [];
      places.push(index);
      this.#backticks.set(run.length, places);
    }
  }

  /** The end of the run of one character. */
  runEnd(start: number): number {
    let end = start + 1;
    while (this.#text[end] === this.#text[start]) end += 1;
    return end;
  }

  /** Where the backticks stand that close those between two places. */
  codeClose(start: number, end: number): number | null {
    const places = this.#backticks.get(end - start) ?? [];
    let low = 0;
    let high = places.length;
    while (low < high) {
      const middle = (low + high) >> 1;
      if ((places[middle] as number) < end) low = middle + 1;
      else high = middle;
    }
    return places[low] ?? null;
  }

  /** The bracket that closes the one at this place. */
  labelClose(start: number): number | null {
    if (!this.#closingBrackets.has(start)) this.#pairBrackets(start);
    const close = this.#closingBrackets.get(start) ?? Infinity;
    return close - start <= LINK_SCAN_WINDOW ? close : null;
  }

  #pairBrackets(start: number) {
    const open: number[] = [];
    for (let at = start; at < this.#text.length; at = this.#after(at)) {
      if (this.#text[at] === '[') {
        this.#closingBrackets.set(at, Infinity);
        open.push(at);
      } else if (this.#text[at] === ']' && open.length > 0) {
        this.#closingBrackets.set(open.pop() as number, at);
      }
    }
  }

  /** Reads what follows a link's label: an address and perhaps a title, in parentheses. */
  linkTarget(start: number): { address: string; end: number } | null {
    const window = this.#text.slice(start, start + LINK_SCAN_WINDOW);
    const opening = /^\(\s*/.exec(window)?.[0].length;
    if (!opening) return null;
    const angled = /^<([^>\n]*)>/.exec(window.slice(opening));
    if (window[opening] === '<' && !angled) return null;
    const addressEnd = opening + (angled?.[0].length ?? bareTargetLength(window.slice(opening)));
    const rest = TITLE_AND_END.exec(window.slice(addressEnd));
    if (!rest) return null;
    const address = angled?.[1] ?? window.slice(opening, addressEnd);
    return {
      address: address.replace(/\\([!-/:-@[-`{-~])/g, '$1'),
      end: start + addressEnd + rest[0].length,
    };
  }

  /** Where the markers stand that close an emphasis: as many of them, or the last ones of a longer run. */
  emphasisClose(marker: string, size: number, start: number): number | null {
    const kind = marker + size;
    const left = this.#closersLeft.get(kind);
    if (left === 'none') return null;

    let longer: number | null = null;
    for (let at = start; at < this.#text.length; at = this.#after(at)) {
      if (this.#text[at] !== marker) continue;
      const end = this.runEnd(at);
      const isInsideWord = marker === '_' && isWordCharacter(this.#text[end]);
      if (at === start || isBlank(this.#text[at - 1]) || isInsideWord || this.isTimes(at, end)) continue;
      if (end - at === size) return at;
      if (end - at > size) longer ??= end - size;
      if (longer !== null && left === 'longer') return longer;
    }
    this.#closersLeft.set(kind, longer === null ? 'none' : 'longer');
    return longer;
  }

  /** "2*5" */
  isTimes(at: number, end: number): boolean {
    return /^\d\*+\d$/.test(this.#text.slice(at - 1, end + 1));
  }

  /** The place after what stands here: an escaped character, a code span, a run of markers or one character. */
  #after(at: number): number {
    const character = this.#text[at] ?? '';
    if (character === '\\') return at + 2;
    if (!'`*_~'.includes(character)) return at + 1;
    const end = this.runEnd(at);
    const close = character === '`' ? this.codeClose(at, end) : null;
    return close === null ? end : close + end - at;
  }
}

/** Up to a blank, or to a parenthesis that closes more than the address opened. */
function bareTargetLength(text: string): number {
  let open = 0;
  for (const { 0: found, index } of text.matchAll(/\\.|[\s()]/gs)) {
    if (found === '(') {
      open += 1;
      if (open > MOST_OPEN_PARENTHESES) return index;
    } else if (found === ')' && open > 0) open -= 1;
    else if (!found.startsWith('\\')) return index;
  }
  return text.length;
}
