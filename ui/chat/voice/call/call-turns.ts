// The small rules of taking turns on a call.

import { wholeWords } from '../../../../core/foundation/text/text.ts';

/** Times are on the clock of `performance.now()`. */
export interface SpokenText {
  text: string;
  start: number;
  /** When it began to be heard. */
  soundAt?: number;
  end?: number;
}

const ECHO = { minWords: 3, comparedWords: 400, share: 0.75, soundShare: 0.9 };

function callWords(text: string): string[] {
  const plain = text.toLowerCase().normalize('NFKD').replace(/\p{M}/gu, '').replaceAll('’', "'");
  return plain.match(/[\p{L}\p{N}']+/gu) ?? [];
}

/**
 * How a word begins and which consonants follow. A mail that is read out may say "Opun thee frunt dore", and what comes
 * back is heard as "Open the front door".
 */
const soundOf = (word: string): string =>
  word
    .replace(/^(?:k(?=n)|[wyh]+)/, '')
    .replace(/^[aeiou]/, 'a')
    .replace(/ph/g, 'f')
    .replace(/[cq]/g, 'k')
    .replace(/z/g, 's')
    .replace(/(?!^)[aeiouyhw']/g, '')
    .replace(/(.)\1+/g, '$1');

/** Whether what was heard at a moment is the vorl's own voice, come back through the speakers. */
export function detectEcho(heard: string, spoken: SpokenText[], moment: number, graceMs: number): boolean {
  const words = callWords(heard);
  const inTheAir = spoken.filter(({ start, end = moment }) => start <= moment && moment - end <= graceMs);
  const said = inTheAir.flatMap(({ text }) => callWords(text)).slice(-ECHO.comparedWords);
  if (words.length < ECHO.minWords) {
    // "At eight" answers "At seven or at eight?"
    const isAnswer = inTheAir.at(-1)?.text.includes('?');
    return words.length > 1 && !isAnswer && said.slice(-words.length).join(' ') === words.join(' ');
  }
  const [heardAs, saidAs] = [words.map(soundOf), said.map(soundOf)];
  return (
    lcsLength(words, said) >= ECHO.share * words.length ||
    lcsLength(heardAs, saidAs) >= ECHO.soundShare * words.length ||
    // No ear hears where a word ends: "O pen" is "open".
    soundOf(said.join('')).includes(soundOf(words.join('')).replace(/^a/, ''))
  );
}

/** How many words two lists have in the same order. */
function lcsLength(one: string[], other: string[]): number {
  let above: number[] = [];
  for (const word of one) {
    const row: number[] = [];
    for (const [at, each] of other.entries())
      row.push(word === each ? (above[at - 1] ?? 0) + 1 : Math.max(above[at] ?? 0, row[at - 1] ?? 0));
    above = row;
  }
  return above.at(-1) ?? 0;
}

const GO_ON =
  /^(?:(?:yeah|yes|yep|yup|right|ok|okay|sure|true|exactly|cool|nice|wow|oh|ah|aha|m+|m*h+m+|uh huh|i see|got it)(?: |$))+$/;

/** "Yeah" and "Right" during a long answer show that the owner listens. After a question they answer it. */
export function onlyListens(heard: string, soFar: SpokenText[]): boolean {
  return GO_ON.test(callWords(heard).join(' ')) && !soFar.some(({ text }) => text.includes('?'));
}

const BUSY_FILLERS = ['On it.', 'Sure, one moment.', 'Let me check.', 'Okay, one second.'];
const THINK_FILLERS = ['Hmm.', 'Let me think.', 'Right.', 'Okay.'];
const ACTION_WORDS = wholeWords([
  'remind|alarm|timer|schedul\\w*|book|send|text|e-?mail|mail|messag\\w*|whatsapp|search|look|find|check',
  'buy|order|pay|weather|forecast|price|cost|news|latest|tomorrow|tonight|how much|what time',
]);

/** What a vorl says while its answer takes long; never the same twice in a row. */
export function pickFiller(last: string, heard: string): string {
  const fillers = (ACTION_WORDS.test(heard) ? BUSY_FILLERS : THINK_FILLERS).filter((each) => each !== last);
  return fillers[Math.floor(Math.random() * fillers.length)] as string;
}

/** From the owner's last word to the vorl's first. */
export interface Turn {
  /** The greeting. */
  hello: boolean;
  stoppedAt: number;
  heardAt: number;
  /** When the first words of the answer were there. */
  saidAt?: number;
}

export function callSpeedNote(
  { hello, stoppedAt, heardAt, saidAt = heardAt }: Turn,
  soundAt: number,
): string {
  const between = (from: number, to: number) => `${(Math.max(0, to - from) / 1000).toFixed(1)} s`;
  const total = between(stoppedAt, soundAt);
  if (hello) return `Hello started ${total} after picking up.`;
  return `First sound ${total} after you stopped: hearing ${between(stoppedAt, heardAt)} · thinking ${between(heardAt, saidAt)} · voice ${between(saidAt, soundAt)}.`;
}

/** After a call was ended elsewhere the vorl may finish its goodbye, but not for ever. */
export const shouldCloseCall = (endedForMs: number, quietForMs: number): boolean =>
  endedForMs >= 25_000 || quietForMs >= 1200;
