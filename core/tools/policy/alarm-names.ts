// What an alarm may be called, or a note say, that a vorl reads later as its own word: what the owner said, no more and no less.

import { DAY_NAMES } from '../../foundation/text/day-names.ts';
import { collapseSpaces, wordsOf } from '../../foundation/text/text.ts';
import { inEnglish } from '../../foundation/text/time-words.ts';
import { sentencesOf } from './requests.ts';
import { ALARMS, BETWEEN_CLAUSES, MOVES, REMINDS_OF } from './routine-words.ts';
import { fitting, tellingWords } from './telling-words.ts';

const amountsIn = (text: string): string[] =>
  inEnglish(text).match(/\d+\/\d+|[\d½¼¾]+|\b(?:half|quarter|once|twice|more)\b/g) ?? [];

const WHEN = wordsOf(
  'when wann remember forget dont months years hourly mornings evenings always immer stündlich toujours siempre diario sempre altijd',
);
/** "At 9 next month" */
export const saysOnlyWhen = (text: string): boolean =>
  tellingWords(text).every(
    (word) => /^\d/.test(word) || DAY_NAMES.has(word) || fitting([...ALARMS, ...WHEN])(word),
  );

/** Whether the time in a text is when to ring: "At 7, wake me", but not "Flight at 7, wake me" */
export const timesAlarm = (text: string): boolean =>
  sentencesOf(text)
    .flatMap((sentence) => sentence.split(BETWEEN_CLAUSES))
    .flatMap((clause) => clause.split(/ so (?=\p{L})/u))
    .filter((clause) => /\d|\b(?:noon|midnight)\b/.test(inEnglish(clause)))
    .some((clause) => saysOnlyWhen(clause) || tellingWords(clause).some(fitting(ALARMS)));

/**
 * Whether an alarm may be called so for what its owner said: it is one piece of that, letter by letter, and leaves out only when to ring,
 * and that it should. "Give Leo 5 ml" leaves out that Mia gets 10.
 */
export function isNameFor(name: string, said: string): boolean {
  // "Alarm" for "Set an alarm for 9"
  const isMove = !REMINDS_OF.test(said);
  if (saysOnlyWhen(name) && saysOnlyWhen(isMove ? said.split(MOVES).join(' ') : said))
    return /^\P{N}+$/u.test(name);
  const rest =
    around(name, said)
      ?.split(isMove ? MOVES : '–')
      .join(' ') ?? null;
  return rest !== null && saysOnlyWhen(rest) && dosesIn(rest).length === 0;
}

/** What a text says besides a piece of it; null if that isn't one, or if the rest could turn it round. */
export function around(piece: string, said: string): string | null {
  const [own = '', all = ''] = [piece, said].map(plain);
  const at = all.indexOf(own);
  const [before, after] = [all.slice(0, at), all.slice(at + own.length)];
  const isWhole = !/[\p{L}\d][.,:/]?$/u.test(before) && !/^(?:[\p{L}\d]|[.,:/]\d)/u.test(after);
  const rest = `${before} – ${after}`;
  return own && at >= 0 && isWhole && !TURNS_ROUND.test(rest) && !SHORT.test(after) ? rest : null;
}
const plain = (text: string): string =>
  collapseSpaces(text.toLowerCase().replaceAll('’', "'"))
    .replace(/(?<=\p{L})'s(?!\p{L})/gu, 's')
    .replace(/\byour\b/g, 'my')
    .replace(/[.!?…\s]+$/, '');
/** "Vitamin" isn't all of "Vitamin D". */
const SHORT = /^ (?!(?:at|in|on|by|or|to|is|so|i|um|am|an|à|as|às|a)(?!\p{L}))\p{L}{1,2}(?!\p{L})/u;

/** Whether a name leaves out nothing of what is wanted: "The pill" does of "Give Leo the pill. Half of it." */
export const holdsAllOf = (wish: string, name: string): boolean =>
  tellingWords(wish).every(
    (word) => /^\d/.test(word) || fitting([...tellingWords(name), ...ALARMS, ...WHEN])(word),
  ) && dosesIn(wish).every((amount) => amountsIn(name).includes(amount));
const dosesIn = (text: string): string[] => amountsIn(inEnglish(text).replace(OF_TIME, ''));
const OF_TIME =
  /\b(?:at|am|in|by|for|every|around|on) \d[\d:.]*|\b(?:20\d\d|\d+[:.]\d+|half an hour|twice a day|\d+(?:st|nd|rd|th| ?[ap]\.?m| ?(?:second|minute|hour|day|week|month)s?))\b/g;

export const TURNS_ROUND =
  /(?<!\p{L})(?:no|not|t(?! let)|never|stop|before|without|nicht|kein\p{L}*|nie|bevor|ohne|pas|jamais|avant|sans|nunca|antes|sin|não|sem|non|mai|prima|senza|niet|nooit|geen|zonder)(?!\p{L})/iu;
