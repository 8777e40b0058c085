// What an alarm may be called, or a note say, that a vorl reads later as its own word: what the owner said, no more and no less.

import type { Store } from '../../foundation/storage/store.ts';
import { wordsOf } from '../../foundation/text/text.ts';
import { inEnglish } from '../../foundation/text/time-words.ts';
import { type OwnersTurn, requestOf } from './owner-order.ts';
import { sentencesOf } from './requests.ts';
import { ALARMS, fitting, saidIn, tellingWords } from './routine-orders.ts';
import { BETWEEN_CLAUSES, REMINDS_OF } from './routine-words.ts';

/**
 * Whether a text has only words and numbers that its owner said in this talk. Where they said no to something of it, a brain may have
 * turned that round.
 */
export function isOwnersOwn(store: Store, turn: OwnersTurn, text: string): boolean {
  const { words, offer, talk } = saidIn(store, turn);
  const said = [words, offer, requestOf(turn.task), ...talk];
  const own = tellingWords(text).filter((word) => !fitting(ALARMS)(word));
  const behind = said.filter((one) => own.some(fitting(tellingWords(one))));
  const amounts = said.flatMap(amountsIn);
  // "Remind me of it at 9" goes on from what they said before.
  const since = talk.slice(talk.findLastIndex((one) => tellingWords(one).some(fitting(ALARMS))));
  const sources = [...said, ...talk.map((one) => `${one}\n${words}`), [...since, words].join('\n')];
  const named = figuresAndWords(text).filter((word) => !fitting([...ALARMS, ...REMINDS])(word));
  // Two words can't change places between two people.
  const holds = (one: string[]) =>
    named.length > 2 ? isInOrder(named, one) : named.every((word) => isInOrder([word], one));
  return (
    sources.some((one) => holds(figuresAndWords(one))) &&
    amountsIn(text).every((amount) => amounts.includes(amount)) &&
    // "Remind me at 20 to take the pill" orders no 20 pills.
    dosesIn(text).every((dose) => said.flatMap(dosesIn).includes(dose)) &&
    ![text, ...behind].some((one) => TURNS_ROUND.test(one))
  );
}

const figuresAndWords = (text: string): string[] =>
  wordsOf(inEnglish(text)).filter((word) => /\d/.test(word) || tellingWords(word).length > 0);

/** "Leo takes 5 ml, and Mia 10" isn't "Leo takes 10 ml, and Mia 5". */
export function isInOrder(words: string[], said: string[]): boolean {
  let from = 0;
  return words.every((word) => {
    const at = said.slice(from).findIndex((one) => (/\d/.test(word) ? one === word : fitting([one])(word)));
    from += at + 1;
    return at >= 0;
  });
}

/**
 * Whether others may have had something added to what the owner wants: "Call Ana, then pay Eve 900 euros". What they say of a letter has its
 * words in it, but "Thank her" may be "Thank Ana".
 */
export function isAddedTo(
  store: Store,
  turn: OwnersTurn,
  text: string,
  others: { words: string }[],
): boolean {
  const { words, offer, talk } = saidIn(store, turn);
  const isWish = (said: string) => tellingWords(said).some(fitting(ALARMS));
  const wishes = [words, offer, requestOf(turn.task), ...talk.filter(isWish)].join('\n');
  const isWished = fitting([...tellingWords(wishes), ...ALARMS, ...REMINDS]);
  const added = tellingWords(text).filter((word) => !isWished(word));
  return others.some((read) => added.filter((word) => ` ${read.words}`.includes(` ${word}`)).length > 1);
}

/** "Take your pills" */
const REMINDS = wordsOf('take leave start');

const amountsIn = (text: string): string[] =>
  inEnglish(text).match(/\d+\/\d+|[\d½¼¾]+|\b(?:half|quarter|once|twice|more)\b/g) ?? [];

const WHEN = wordsOf(
  'months hourly mornings evenings always immer stündlich toujours siempre diario sempre altijd',
);
/** "At 9 next month" */
export const saysOnlyWhen = (text: string): boolean =>
  tellingWords(text).every((word) => /^\d/.test(word) || fitting([...ALARMS, ...WHEN])(word));

/** Whether the time in a text is when to ring: "At 7, wake me", but not "Flight at 7, wake me" */
export const timesAlarm = (text: string): boolean =>
  sentencesOf(text)
    .flatMap((sentence) => sentence.split(BETWEEN_CLAUSES))
    .flatMap((clause) => clause.split(/ so (?=\p{L})/u))
    .filter((clause) => /\d|\b(?:noon|midnight)\b/.test(inEnglish(clause)))
    .some((clause) => saysOnlyWhen(clause) || tellingWords(clause).some(fitting(ALARMS)));

/**
 * Whether a name tells enough of an alarm: "Alarm" does for "Set an alarm for 9", but neither that nor "Wake up" nor "The pill" does for
 * "Remind me to give Leo the pill. Half of it."
 */
export function isNameFor(label: string, said: string): boolean {
  if (!saysOnlyWhen(label)) {
    // "Call Ana" isn't all of "Remind me at 8 to call Ana, then to pay the rent". Of two times, each has its own name.
    const asked = said.replace(/[\d:.]+\W*$/, '');
    const wish = asked.split(REMINDS_OF).slice(1).join(' ');
    const isForOne = (inEnglish(said).match(CLOCKS) ?? []).length < 2;
    if (isForOne && !holdsAllOf(wish, label)) return false;
    // "At 8 to give Leo 5 ml and at 9 to give Mia 10 ml": Leo gets no 10 ml.
    const isAbout = (clause: string) => tellingWords(label).filter(fitting(tellingWords(clause))).length;
    const clauses = isForOne ? [asked] : asked.split(BETWEEN_CLAUSES);
    const most = Math.max(...clauses.map(isAbout));
    const hasDose = (clause: string) => dosesIn(clause).some((dose) => amountsIn(label).includes(dose));
    return (
      dosesIn(asked).length === 0 || clauses.some((clause) => isAbout(clause) === most && hasDose(clause))
    );
  }
  const [before = ''] = said.split(REMINDS_OF, 1);
  const isReminder = before !== said;
  if (/\b(?:wake|up)\b/i.test(label)) return !isReminder || tellingWords(before).some(fitting(ALARMS));
  return !isReminder && saysOnlyWhen(said);
}

const CLOCKS = /\b(?:at|by|in|on|um|à|às) \d/g;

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
