// A message that goes out on its owner's order says what they said, and not what a brain made of it that has read what others
// wrote.

import type { Store } from '../foundation/storage/store.ts';
import { lacksPasted, partsPasted, writtenBy } from '../foundation/text/pasted.ts';
import { collapseSpaces, truncate, wordSet, wordsOf } from '../foundation/text/text.ts';
import { inEnglish } from '../foundation/text/time-words.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import type { CallContext } from './context.ts';
import { strangePayeesIn } from './payees-read.ts';
import { shownNames } from './policy/known-people.ts';
import { figuresIn, onlyAgrees } from './policy/message-writer.ts';
import { passesOn } from './policy/orders.ts';
import { type Ordered, orderFor, saidBefore, wordsBefore } from './policy/owner-order.ts';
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

  const { words, to } = order;
  const shown = order.shown ?? pastedFor(order);
  const ownerName = store.ownerOfVorl(vorl.id)?.displayName ?? '';
  const isNew = !(await isMeantThread(store, order, description));
  const written =
    shown !== null
      ? draftIn(shown, String(input[field]), String(input.subject ?? ''))
      : await writer.write({
          ...{ words, to, vorl, signal },
          time: /\bwhat time\b/i.test(words)
            ? timeTold(store, wordsBefore(store, order.message), String(input[field]))
            : undefined,
          ownerName,
          taskId: task?.id ?? null,
        });
  if (!written || onlyAgrees(written.message, wordsOf([shownNames(description), ...to, ownerName].join(' '))))
    return null;
  const isPassedOn = passesOn(words) && !written.message.includes('\n\n');
  if (order.shown && !isPassedOn && !isSetOff(order.shown, written.message)) return null;
  // The owner may take an account for theirs, or a friend's, that somebody merely wrote to them.
  if (shown && strangePayeesIn(store, written.message, turn).length > 0) return null;
  const subject = written.subject || truncate(collapseSpaces(written.message), LONGEST_SUBJECT);
  const hasSubject = 'subject' in input || (isNew && field === 'body');
  return { ...input, [field]: written.message, ...(hasSubject && { subject }) };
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

/**
 * Whether a message may go below the mail that the vorl chose: a yes to "Viewing on Friday?" is another one below "My car for 500
 * euros?". So it has to be the only one that waits for an answer, and no other than they were told of.
 */
async function isMeantThread(
  store: Store,
  { message, words }: Ordered,
  description: ToolDescription,
): Promise<boolean> {
  const { thread } = description;
  if (!thread) return true;
  if (!(await thread.isOnly(message.createdAt))) return false;
  const names = wordsOf(shownNames(description));
  const talk = saidBefore(store, message)
    .map(({ text }) => text)
    .join('\n');
  const said = wordsOf(inEnglish(`${words}\n${talk}`));
  const spokeOfThem = wordsOf(talk).some((word) => names.includes(word));
  return !spokeOfThem || figuresIn(thread.subject).every((figure) => said.includes(figure));
}

/** The chat may show less of links and the like than there is. */
const HIDES_MORE = /[[\]<>`]/;

/** With a few words before it. */
const QUOTE = /^([^,"“„«\n]{0,80})["“„«]([^"“”„«»]+)["”“»]\W*$/;

const LEADS_ON = wordSet(
  `here there something like maybe perhaps draft message mail text reply answer version suggestion idea short shorter long longer friendly
  friendlier polite formal hier entwurf vorschlag nachricht voici brouillon aquí tienes borrador mensaje ecco bozza aqui está rascunho mensagem`,
);
/** "Here's a shorter draft:", but not "Eve writes:". Whom the owner warns of her mustn't get her words as theirs. */
const leadsOn = (text: string): boolean => tellingWords(text).every((word) => LEADS_ON.has(word));

/** Whether a draft stood between quotes, or behind ">": what the vorl said beside any other may have been for its owner alone. */
function isSetOff(shown: string, draft: string): boolean {
  const lines = new Set(shown.split('\n'));
  return (
    /["“„«]/.test(shown.charAt(shown.indexOf(draft) - 1)) ||
    draft.split('\n').every((line) => lines.has(`> ${line}`.trim()))
  );
}

/** "It's at 8. Shall I tell Ana?" without what the vorl asks in the end. */
const beforeQuestion = (text: string): string =>
  /^(.*?)(?:^|(?<=[.!?…"”“»)\n])\s*)[^.!?…"”“»\n]*\?\W*$/s.exec(text)?.[1] ?? text;

/**
 * The draft that its owner has read, if this is all of it. Around it the vorl may have said a line that leads to it, a subject
 * and a question: "Here you go: “Hi Ana, …” Shall I send it?"
 */
export function draftIn(
  shown: string,
  text: string,
  subject = '',
): { subject: string; message: string } | null {
  const same = (one: string, other: string) => wordsOf(one).join(' ') === wordsOf(other).join(' ');
  const lines = shown.trim().split('\n');
  const isSubject = (line: string) => subject !== '' && same(line.replace(/^[^:]{1,20}:/, ''), subject);
  const message = lines
    .filter((line, at) => !isSubject(line) && !(at === 0 && /:\W*$/.test(line) && leadsOn(line)))
    .join('\n')
    .replace(/^> ?/gm, '')
    .trim();
  const drafts = [message, beforeQuestion(message)];
  // "How about: “Are you free?”"
  const quoted = drafts.map((one) => {
    const [, before = '', quote = ''] = QUOTE.exec(one.trim()) ?? [];
    return leadsOn(before) ? quote : '';
  });
  const found = [...quoted, ...drafts].find((one) => one && same(one, text));
  if (found === undefined || HIDES_MORE.test(found)) return null;
  return { message: found.trim(), subject: lines.some(isSubject) ? subject : '' };
}
