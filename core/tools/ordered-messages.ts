// A message that goes out on its owner's order says what they said, and not what a brain made of it that has read what others
// wrote.

import { collapseSpaces, truncate, wordsOf } from '../foundation/text/text.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import type { CallContext } from './context.ts';
import { orderFor } from './policy/owner-order.ts';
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

  const { shown, isDraft, ...said } = order;
  const draft = draftIn(shown, String(input[field]), String(input.subject ?? ''));
  if (draft === null && isDraft) return null;
  const ownerName = store.ownerOfVorl(vorl.id)?.displayName ?? '';
  const written =
    draft ?? (await writer.write({ ...said, vorl, ownerName, taskId: task?.id ?? null, signal }));
  if (!written) return null;
  const subject = written.subject || truncate(collapseSpaces(written.message), LONGEST_SUBJECT);
  return { ...input, [field]: written.message, ...('subject' in input && { subject }) };
}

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
  const [, asked = message] = /^(.*?)(?:^|(?<=[.!?…"”“»)\n])\s*)[^.!?…"”“»\n]*\?\W*$/s.exec(message) ?? [];
  const [, quoted = asked] = /^[^,"“„«\n]{0,80}["“„«]([^"“”„«»]+)["”“»]\W*$/.exec(asked.trim()) ?? [];
  const found = [message, asked, quoted].find((one) => one && same(one, text));
  // The chat may show less of links and the like than there is.
  if (found === undefined || /[[\]<>`]/.test(found)) return null;
  return { message: found.trim(), subject: lines.some(isSubject) ? subject : '' };
}
