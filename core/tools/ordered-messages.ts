// A message that goes out on its owner's order says what they said, and not what a brain made of it that has read what others
// wrote.

import type { Store } from '../foundation/storage/store.ts';
import { lacksPasted, partsPasted, writtenBy } from '../foundation/text/pasted.ts';
import { PRICE } from '../foundation/text/prices.ts';
import { collapseSpaces, truncate, wordSet, wordsOf } from '../foundation/text/text.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import type { CallContext } from './context.ts';
import { strangePayeesIn } from './payees-read.ts';
import { shownNames } from './policy/known-people.ts';
import { onlyAgrees, type WrittenMessage } from './policy/message-writer.ts';
import { passesOn } from './policy/orders.ts';
import { type Ordered, orderFor, wordsBefore } from './policy/owner-order.ts';
import { sentencesOf } from './policy/requests.ts';
import { tellingWords } from './policy/routine-orders.ts';
import type { ToolDescription, ToolTurn } from './tool.ts';
import { readLately } from './what-was-read.ts';

const LONGEST_SUBJECT = 60;

/** The message as it may go out unasked, or null when its owner has to see it first. */
export async function inOwnersWords(
  { store, writer }: CallContext,
  turn: ToolTurn,
  input: JsonObject,
  description: ToolDescription,
): Promise<JsonObject | null> {
  const { vorl, task, signal } = turn;
  const field = ['body', 'message'].find((name) => typeof input[name] === 'string');
  const order = orderFor(store, turn, description);
  if (!field || !order) return null;

  const { words, to, shown } = order;
  const text = String(input[field]);
  const given = shown === null ? pastedFor(order) : factIn(words, shown);
  // What is merely passed on agrees to nothing.
  const isBlind = given === null && !knowsWhatWaits(order, description);
  const ownerName = store.ownerOfVorl(vorl.id)?.displayName ?? '';
  const isNew = description.isMeantThread?.(order.message.createdAt) === false;
  const written: WrittenMessage | null =
    given !== null
      ? asWritten(given, text)
      : shown !== null
        ? draftIn(shown, text, String(input.subject ?? ''))
        : await writer.write({
            ...{ words, to, vorl, signal },
            time: /\bwhat time\b/i.test(words)
              ? timeTold(store, wordsBefore(store, order.message), text)
              : undefined,
            ownerName,
            taskId: task?.id ?? null,
          });
  if (!written || (isBlind && (order.isOffer || written.agrees !== false))) return null;
  if (onlyAgrees(written.message, wordsOf([shownNames(description), ...to, ownerName].join(' '))))
    return null;
  // The owner may take an account for theirs, or a friend's, that somebody merely wrote to them.
  if ((shown ?? given) && strangePayeesIn(store, written.message, turn).length > 0) return null;
  const subject = written.subject || truncate(collapseSpaces(written.message), LONGEST_SUBJECT);
  const hasSubject = 'subject' in input || (isNew && field === 'body');
  return { ...input, [field]: written.message, ...(hasSubject && { subject }) };
}

/**
 * Whether the owner knows what would be answered: "I'll take it" agrees to all that waits there. Of a price, the vorl may have told
 * them another, and what stands there may have led it to offer such an answer.
 */
function knowsWhatWaits({ words, isOffer }: Ordered, { waiting = [] }: ToolDescription): boolean {
  const said = wordsOf(words);
  const priced = sentencesOf(waiting.join('\n')).filter((sentence) => PRICE.test(sentence));
  const isSaid = priced.flatMap(wordsOf).every((word) => !/\d/.test(word) || said.includes(word));
  return waiting.length === 0 || (isSaid && !isOffer);
}

/** "Tell Ana ❝the party is at 8❞" lets just that go; where they tell more beside it, they see the text first. */
function pastedFor({ message, words, to }: Ordered): string | null {
  if (!lacksPasted(words)) return null;
  const isAll = tellingWords(words).every((word) => wordsOf(to.join(' ')).includes(word));
  return isAll ? partsPasted(writtenBy(message)).join('\n') : '';
}

const TIME = /\b\d{1,2}[:.]\d\d\b/g;
/** The only time in a vorl's text, if its owner has just read that in the chat. One that stands nowhere else could be a code. */
function timeTold(store: Store, told: string, text: string): string | undefined {
  const [time = '', another] = text.match(TIME) ?? [];
  const isFound = readLately(store).some((read) => read.text.match(TIME)?.includes(time));
  return !another && isFound && told.match(TIME)?.includes(time) ? time : undefined;
}

/** "At Rua Nova 4." in "Send that to Mum". A longer answer may hold something that is for its owner alone. */
const factIn = (words: string, shown: string): string | null =>
  passesOn(words) && /^.{1,80}$/.test(shown) && sentencesOf(shown).length === 1 ? shown : null;

/** A text between quotes, or behind ">". What the vorl says beside it may be for its owner alone. */
const SET_OFF = /["“„«]([^"“”„«»]+)["”“»]|(?:^> ?.*(?:\n|$))+/gm;

const LEADS_ON = wordSet(
  `here there something like maybe perhaps draft message mail text reply answer version suggestion idea short shorter long longer friendly
  friendlier polite formal hier entwurf vorschlag nachricht voici brouillon aquí tienes borrador mensaje ecco bozza aqui está rascunho mensagem`,
);
/** "Here's a shorter draft:", but not "Eve writes:". Whom the owner warns of her mustn't get her words as theirs. */
const leadsOn = (text: string): boolean => tellingWords(text).every((word) => LEADS_ON.has(word));

const isSame = (one: string, other: string): boolean => wordsOf(one).join(' ') === wordsOf(other).join(' ');

/** The draft that its owner has read, if this is all of it: "Here you go: “Hi Ana, …” Shall I send it?" */
export function draftIn(
  shown: string,
  text: string,
  subject = '',
): { subject: string; message: string } | null {
  const isSubject = (line: string) => subject !== '' && isSame(line.replace(/^[^:]{1,20}:/, ''), subject);
  const lines = shown.split('\n');
  const rest = lines.filter((line) => !isSubject(line)).join('\n');
  const [draft, another] = rest.matchAll(SET_OFF);
  if (!draft || another || !leadsOn(rest.slice(0, draft.index))) return null;
  const message = (draft[1] ?? draft[0].replace(/^> ?/gm, '')).trim();
  return asWritten(message, text, lines.some(isSubject) ? subject : '');
}

/** A text as its owner has it, if it is what the brain wants to send. The chat may show less of links and the like than there is. */
const asWritten = (message: string, text: string, subject = '') =>
  isSame(message, text) && !/[[\]<>`]/.test(message) ? { message, subject } : null;
