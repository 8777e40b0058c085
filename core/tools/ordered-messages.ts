// A message that goes out on its owner's order says what they said, and not what a brain made of it that has read what others
// wrote.

import type { Store } from '../foundation/storage/store.ts';
import { lacksPasted } from '../foundation/text/pasted.ts';
import { collapseSpaces, truncate, wordSet, wordsOf } from '../foundation/text/text.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import type { CallContext } from './context.ts';
import { strangePayeesIn } from './payees-read.ts';
import { areKnownForLong } from './policy/known-people.ts';
import type { WrittenMessage } from './policy/message-writer.ts';
import { passesOn } from './policy/orders.ts';
import { introduction, orderFor, wordsBefore } from './policy/owner-order.ts';
import { sentencesOf } from './policy/requests.ts';
import { tellingWords } from './policy/routine-orders.ts';
import type { ToolDescription, ToolTurn } from './tool.ts';
import { readLately } from './what-was-read.ts';

const LONGEST_SUBJECT = 60;

/** The message as it may go out unasked, or null when its owner has to see it first. */
export async function inOwnersWords(
  context: CallContext,
  turn: ToolTurn,
  input: JsonObject,
  description: ToolDescription,
): Promise<JsonObject | null> {
  const { store, writer } = context;
  const { vorl, task, signal } = turn;
  const field = ['body', 'message'].find((name) => typeof input[name] === 'string');
  const order = orderFor(store, turn, description);
  if (!field || !order || (await introduction(context, turn, description))) return null;

  const { words, to, shown } = order;
  if (lacksPasted(words)) return null;
  const text = String(input[field]);
  // To what a message agrees hangs on what they wrote there, and that may have led the vorl to its words, or to tell of something else.
  const isKnown = areKnownForLong(store, vorl, description, order.message.createdAt);
  if (shown !== null && !isKnown) return null;
  const write = (said: string) =>
    writer.write({
      ...{ words: said, to, vorl, signal },
      time: /\bwhat time\b/i.test(said)
        ? timeTold(store, wordsBefore(store, order.message), text)
        : undefined,
      ownerName: store.ownerOfVorl(vorl.id)?.displayName ?? '',
      taskId: task?.id ?? null,
    });
  const given = shown === null ? null : factIn(words, shown);
  const written =
    given !== null
      ? asWritten(given, text)
      : shown !== null
        ? draftIn(shown, text, String(input.subject ?? ''), to)
        : await write(words);
  if (!written) return null;
  const judged = shown === null ? written : await write(`Tell ${to.join(' and ')}: ${written.message}`);
  if (judged?.decision !== 'send' && !(judged?.decision === 'come' && isKnown)) return null;
  // The owner may take an account for theirs, or a friend's, that somebody merely wrote to them.
  if (shown && strangePayeesIn(store, written.message, turn).length > 0) return null;
  const subject = written.subject || truncate(collapseSpaces(written.message), LONGEST_SUBJECT);
  // Below a letter its subject would go along, which anybody can have written, and a yes would be to what it asks.
  const hasSubject = 'subject' in input || description.answering !== undefined;
  return { ...input, [field]: written.message, ...(hasSubject && { subject }) };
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

const PRESENTS = wordSet(
  `here there something like maybe perhaps draft message mail text reply answer version suggestion idea short shorter long longer friendly
  friendlier polite formal should would want ready send sure course happy work let know change changes tweak
  anything hier entwurf vorschlag nachricht senden voici brouillon envoyer aquí
  tienes borrador mensaje enviar ecco bozza inviare aqui está rascunho mensagem`,
);
/** "Here's a shorter draft:" and "Shall I send it?", but not "Eve writes:", or "I've made it 300" */
const onlyPresents = (text: string, to: string[]): boolean =>
  tellingWords(text).every((word) => PRESENTS.has(word) || wordsOf(to.join(' ')).includes(word));

const isSame = (one: string, other: string): boolean => wordsOf(one).join(' ') === wordsOf(other).join(' ');

/** The draft that its owner has read, if this is all of it: "Here you go: “Hi Ana, …” Shall I send it?" */
export function draftIn(shown: string, text: string, subject = '', to: string[] = []): WrittenMessage | null {
  const isSubject = (line: string) => subject !== '' && isSame(line.replace(/^[^:]{1,20}:/, ''), subject);
  const lines = shown.split('\n');
  const rest = lines.filter((line) => !isSubject(line)).join('\n');
  const [draft, another] = rest.matchAll(SET_OFF);
  if (!draft || another || !onlyPresents(rest.replace(draft[0], ' '), to)) return null;
  const message = (draft[1] ?? draft[0].replace(/^> ?/gm, '')).trim();
  return DRAWN.test(message) ? null : asWritten(message, text, lines.some(isSubject) ? subject : '');
}

/** A text as its owner has it, if it is what the brain wants to send. The chat may show less of links and the like than there is. */
const asWritten = (message: string, text: string, subject = ''): WrittenMessage | null =>
  isSame(message, text) && !/[[\]<>`]/.test(message) ? { decision: 'send', message, subject } : null;
/** Stars, headings and lists, of which the chat may leave out the numbers */
const DRAWN = /\*|^[^\S\r\n\u2028\u2029]*(?:[-•#]|\d+[.)])/m;
