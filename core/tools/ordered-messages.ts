// A message that goes out on its owner's order says what they said, and not what a brain made of it that has read what others
// wrote.

import type { Store } from '../foundation/storage/store.ts';
import { collapseSpaces, truncate, wordsOf } from '../foundation/text/text.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import type { CallContext } from './context.ts';
import { figuresIn } from './policy/message-writer.ts';
import { orderFor, saidBefore, wordsBefore } from './policy/owner-order.ts';
import { thingsAskedFor, thingsOrdered } from './policy/things-asked-for.ts';
import { carriesPrivate } from './private-words.ts';
import type { ToolDescription, ToolTurn } from './tool.ts';

const LONGEST_SUBJECT = 60;

type Ordered = NonNullable<ReturnType<typeof orderFor>>;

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

  const { shown, isDraft, ...said } = order;
  const text = String(input[field]);
  const draft = draftIn(shown, text, String(input.subject ?? ''));
  if (draft === null && isDraft) return null;
  const ownerName = store.ownerOfVorl(vorl.id)?.displayName ?? '';
  const fact = factTold(store, turn, order, text);
  const written =
    draft ?? (await writer.write({ ...said, fact, vorl, ownerName, taskId: task?.id ?? null, signal }));
  if (!written) return null;
  const subject = written.subject || truncate(collapseSpaces(written.message), LONGEST_SUBJECT);
  return { ...input, [field]: written.message, ...('subject' in input && { subject }) };
}

/**
 * Names and figures out of what the vorl told its owner who now wants somebody else to know them: "Send Tom the address", after
 * "It's Rua do Alecrim 47." No sentence goes along: a stranger could have had the vorl put more into it. The vorl's own text has to
 * have the same figures, since it may have looked up something else.
 */
function factTold(store: Store, turn: ToolTurn, { message, words }: Ordered, text: string): string {
  const things = thingsOrdered(words);
  const said = [message, ...saidBefore(store, message)].filter(({ role }) => role === 'owner');
  const told = said.map((message, at) => ({
    question: said[at + 1]?.text ?? '',
    answer: wordsBefore(store, message),
  }));
  const isMeant = ({ question, answer }: (typeof told)[number]) =>
    wordsOf(`${question} ${answer}`).some((word) =>
      things.some((thing) => word.startsWith(thing.slice(0, 4))),
    );
  const { question = '', answer = '' } = (things.length > 0 ? told.find(isMeant) : told[0]) ?? {};

  const figures = figuresIn(text);
  const hasAll = (fact: string) => figures.every((figure) => figuresIn(fact).includes(figure));
  const fact = figures.length > 0 && factsIn(answer).find(hasAll);
  const way = { ...turn, order: words, wanted: thingsAskedFor(`${question}\n${words}`), isKept: true };
  return fact && !carriesPrivate(store, { fact }, way) ? fact.trim() : '';
}

/**
 * "Taberna do Rio, Rua do Alecrim 47", "Thursday at 19:00, pitch 3": words with a capital or a figure, those beside a figure, and
 * small ones, up to a comma or the like.
 */
function factsIn(text: string): string[] {
  const isPart = (word: string, at: number, all: string[]) =>
    /^\P{L}*(?:\p{Lu}|\p{L}{1,3}(?!\p{L}))|\d/u.test(word) ||
    /\d$/.test(all[at - 1] ?? '') ||
    /\d/.test(all[at + 1] ?? '');
  const words = text.split(/\s+/);
  const runs = words
    .map((word, at) => (isPart(word, at, words) ? word : '\n'))
    .join(' ')
    .split('\n');
  return runs.map((run, at) => (at === runs.length - 1 ? run : (/^.*[.,;!?]/.exec(run)?.[0] ?? '')));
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
