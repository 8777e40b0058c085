// What an owner and their vorl had said before an order: "it" may be the alarm that was just set.

import { isRecent, MINUTE_MS } from '../../foundation/clock.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { quoteIn } from '../../foundation/vocabulary/message-data.ts';
import type { Message, Routine, Task } from '../../foundation/vocabulary/records.ts';
import { isAllAboutIt } from './follow-ups.ts';
import { type OwnersTurn, talkBefore, typedFor, wordsBefore } from './owner-order.ts';
import { ownWordsOf, sentencesOf, withoutCourtesies } from './requests.ts';
import { BETWEEN_CLAUSES, KINDS } from './routine-words.ts';
import { speaksOnlyOf } from './telling-words.ts';
import { agreedTo } from './yes.ts';

export interface Talk {
  /** As the owner wrote it, and when. */
  words: string;
  at: string;
  /** Clause by clause. */
  orders: string[];
  /** What the vorl had offered, if that is a yes to it. */
  offer: string;
  /** All that it had said. */
  told: string;
  /** What the owner had said last before that. */
  asked: string;
  /** The alarm or routine that was just set. */
  last: string;
  hasRung: boolean;
  /** Whether a routine has been ended since. */
  hasEnded: boolean;
  /** What the routine does that was set or ended last. */
  doing: string;
  /** The routine that was set or has run right before, if they may be correcting it: "For Porto, not Lisbon" */
  corrected: string;
}

/** What the owner has said that a call may be for. */
export function talkFor(store: Store, { task, ownerMessage }: OwnersTurn): Talk {
  // What an owner wrote for all runs of a routine or a webhook is no order to change anything in one of them. An idea's card
  // shows its title, and no routine.
  const words = isStanding(store, task) ? '' : ownerMessage?.text || typedFor(task);
  const message = task ? store.getMessage(task.originRef ?? '') : ownerMessage;
  const talk = message ? talkBefore(store, message) : [];
  const isEnded = ({ kind, data }: Message) =>
    kind === 'notice' && Boolean(data.routineId) && !store.getRoutine(String(data.routineId));
  const lately = talk.slice(
    Math.max(
      0,
      talk.findLastIndex(({ role }) => role === 'owner'),
    ),
  );
  const since = message ? store.listMessagesAfter(message.vorlId, message) : [];
  const told = message ? withTitles(store, message, since) : '';
  const run = lately
    .map(({ taskId }) => store.getTask(taskId ?? ''))
    .findLast((each) => each?.origin === 'routine');
  return {
    words,
    at: message?.createdAt ?? task?.createdAt ?? new Date(0).toISOString(),
    orders: clausesSaid(words),
    offer: agreedTo(words, told),
    told,
    asked: lately.find(({ role }) => role === 'owner')?.text ?? '',
    last: (message && justSet(store, message)?.id) ?? '',
    hasRung: message !== null && rungLately(store, message) !== undefined,
    hasEnded: since.some(isEnded),
    doing: String([...lately, ...since].findLast(tellsOfRoutine)?.data.instructions ?? run?.goal ?? ''),
    corrected: isAllAboutIt(words)
      ? String(lately.findLast(tellsOfRoutine)?.data.routineId ?? run?.originRef ?? '')
      : '',
  };
}

/** What the vorl has said since its owner last wrote, or what they chose to answer. */
export function heardBefore(store: Store, message: Message): string {
  const quoted = store.getMessage(quoteIn(message.data)?.id ?? '');
  const talk = talkBefore(store, message);
  const since = talk.slice(talk.findLastIndex(({ role }) => role === 'owner') + 1);
  return (quoted ? [quoted] : since)
    .flatMap(({ kind, text, data }) => (/^(?:text|result)$/.test(kind) && !data.alarm ? text : []))
    .join('\n');
}

/** "Done! Sleep well. Anything else?" */
const NOTHING_ELSE =
  'alles klar dich te réveille despierto acordo hecho listo feito done noted rings still sec moment check sleep well anything something else help';

/** Whether it speaks of nothing else: only then, "Forget it" and "Make it 9" are surely about this. */
export const isAllAbout = (heard: string, about: string): boolean =>
  sentencesOf(heard).every((sentence) =>
    speaksOnlyOf(withoutCourtesies(sentence), `${about} ${NOTHING_ELSE}`),
  );

/**
 * The alarm or routine that was set for what the owner wrote last, if the vorl has said nothing since but that: then "it" is this one, and
 * can be nothing else.
 */
export function justSet(store: Store, message: Message): Routine | undefined {
  const talk = talkBefore(store, message);
  const at = talk.findLastIndex(({ role }) => role === 'owner');
  const order = talk[at];
  if (!order || quoteIn(message.data)) return undefined;
  const [one, ...others] = store
    .listRoutines(message.vorlId)
    .filter(
      ({ createdAt, ownerRequest }) => createdAt >= order.createdAt && ownerRequest?.endsWith(order.text),
    );
  if (!one || others.length > 0) return undefined;
  const asks = (text: string) =>
    sentencesOf(text).some((part) => part.includes('?') && !/\belse\b/.test(part));
  const saysMore = ({ kind, text, data }: Message) =>
    kind === 'notice'
      ? data.routineId !== one.id
      : kind !== 'text' ||
        Boolean(data.alarm) ||
        asks(text) ||
        !isAllAbout(text, `${order.text} ${one.title} ${KINDS}`);
  return talk.slice(at + 1).some(saysMore) ? undefined : one;
}

/** And of no alarm */
const tellsOfRoutine = (message: Message): message is Message<'notice'> =>
  message.kind === 'notice' && Boolean(message.data.instructions);

const RINGS_MS = 15 * MINUTE_MS;
/** Then "Stop the alarm" means what rings, and no other that is set. */
export const rungLately = (store: Store, message: Message): Message | undefined =>
  talkBefore(store, message).findLast(
    ({ data, createdAt }) => data.alarm && isRecent(RINGS_MS, createdAt, message.createdAt),
  );

/** What the vorl said last. "Shall I stop “Vitamins”?" quotes nobody: that is what it is called. */
function withTitles(store: Store, message: Message, since: Message[]): string {
  const ended = since.flatMap(({ kind, text }) => (kind === 'notice' ? text.replace(/^[^:]*: /, '') : []));
  const titles = [
    ...store.listRoutines(message.vorlId).map(({ title }) => title.replace(/^⏰ /, '')),
    ...ended,
  ];
  return wordsBefore(store, message).replace(/["“„«]([^"“”„«»]+)["”“»]/g, (quote, words) =>
    titles.includes(words) ? words : quote,
  );
}

/** Whether a project is a run of a routine or a webhook, or helps one. */
export const isStanding = (store: Store, task: Task | null): boolean =>
  /^(?:routine|trigger)$/.test(store.mainProjectOf(task)?.origin ?? '');

/** What the owner says that isn't a question. */
export const clausesSaid = (words: string): string[] =>
  ownWordsOf(words)
    .split('\n')
    .flatMap((sentence) => sentence.split(BETWEEN_CLAUSES))
    .map((clause) => withoutCourtesies(clause.trim()));
