// A message that goes out on its owner's order says what they said, and not what a brain made of it that has read what others
// wrote.

import type { Store } from '../foundation/storage/store.ts';
import { speaksOfCode } from '../foundation/text/codes.ts';
import { collapseSpaces, truncate, wordsOf } from '../foundation/text/text.ts';
import type { JsonObject, Message } from '../foundation/vocabulary/records.ts';
import type { CallContext } from './context.ts';
import { inFirstPerson } from './policy/follow-ups.ts';
import { figuresIn } from './policy/message-writer.ts';
import { LONGEST_ORDER, saysYou } from './policy/orders.ts';
import { orderFor, saidBefore, wordsBefore } from './policy/owner-order.ts';
import { thingsOrdered } from './policy/things-asked-for.ts';
import type { ToolDescription, ToolTurn } from './tool.ts';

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

  const { shown, isDraft, message, ...said } = order;
  const text = String(input[field]);
  const draft = draftIn(shown, text, String(input.subject ?? ''));
  if (draft === null && isDraft) return null;
  const ownerName = store.ownerOfVorl(vorl.id)?.displayName ?? '';
  const fact = factTold(store, message, said.words, text);
  const written =
    draft ?? (await writer.write({ ...said, fact, vorl, ownerName, taskId: task?.id ?? null, signal }));
  if (!written) return null;
  const subject = written.subject || truncate(collapseSpaces(written.message), LONGEST_SUBJECT);
  return { ...input, [field]: written.message, ...('subject' in input && { subject }) };
}

/**
 * What the vorl told its owner who now wants somebody else to know it: "Send Tom the address", after "It's Rua do Alecrim 47."
 * Short answers only, and the vorl's own text has to have the same numbers: it may have looked up something else since.
 */
function factTold(store: Store, order: Message, words: string, text: string): string | undefined {
  const things = thingsOrdered(words);
  const said = [order, ...saidBefore(store, order)].filter(({ role }) => role === 'owner');
  const told = said.map((message, at) => ({
    answer: beforeQuestion(wordsBefore(store, message)).trim(),
    about: wordsOf(`${said[at + 1]?.text} ${wordsBefore(store, message)}`),
  }));
  const isMeant = ({ about }: (typeof told)[number]) =>
    things.some((thing) => about.some((word) => word.startsWith(thing.slice(0, 4))));
  const { answer = '' } = (things.length > 0 ? told.find(isMeant) : told[0]) ?? {};

  const fact = inFirstPerson(answer);
  const figures = figuresIn(text);
  const isSame = figures.length > 0 && figures.every((figure) => figuresIn(fact).includes(figure));
  const isSafe = !HIDES_MORE.test(fact) && (!speaksOfCode(fact) || speaksOfCode(words));
  return isSame && isSafe && fact.length <= LONGEST_ORDER && !saysYou(fact) ? fact : undefined;
}

/** The chat may show less of links and the like than there is. */
const HIDES_MORE = /[[\]<>`]/;

/** With a few words before it. */
const QUOTE = /^[^,"“„«\n]{0,80}["“„«]([^"“”„«»]+)["”“»]\W*$/;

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
    .filter((line, at) => !isSubject(line) && !(at === 0 && /:\W*$/.test(line)))
    .join('\n')
    .replace(/^> ?/gm, '')
    .trim();
  const asked = beforeQuestion(message);
  // "How about: “Are you free?”"
  const quoted = [message, asked].map((one) => QUOTE.exec(one.trim())?.[1] ?? '');
  const found = [message, asked, ...quoted].find((one) => one && same(one, text));
  if (found === undefined || HIDES_MORE.test(found)) return null;
  return { message: found.trim(), subject: lines.some(isSubject) ? subject : '' };
}
