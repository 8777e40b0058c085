// A message that goes out on its owner's order says what they said, and not what a brain made of it that has read what others
// wrote.

import { DATES } from '../foundation/text/codes.ts';
import { speaksOfLogin } from '../foundation/text/left-out-codes.ts';
import { lacksPasted } from '../foundation/text/pasted.ts';
import { collapseSpaces, truncate } from '../foundation/text/text.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import type { CallContext } from './context.ts';
import { areKnownForLong } from './policy/known-people.ts';
import { introduction, orderFor } from './policy/owner-order.ts';
import type { ToolDescription, ToolTurn } from './tool.ts';

const LONGEST_SUBJECT = 60;
/** An address, a link, or more than three digits: what their owner tells may be a stranger's, or what that one is after. */
const HAS_SIGNS = /@|\p{L}\.\p{L}{2}|(?!(?:19|20)\d\d(?!\d))\d(?:[ \u00a0-]?\d){3}/u;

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
  if (!field || !order || lacksPasted(order.message.text) || (await introduction(context, turn, description)))
    return null;

  const { message, to } = order;
  const written = await writer.write({
    words: message.text,
    to,
    isChat: description.chat !== undefined,
    vorl,
    signal,
    ownerName: store.ownerOfVorl(vorl.id)?.displayName ?? '',
    taskId: task?.id ?? null,
  });
  // To what a message agrees hangs on what they wrote there, and the vorl may have told of something else.
  const mayCome = () => areKnownForLong(store, vorl, description, message.createdAt);
  if (written?.decision !== 'send' && !(written?.decision === 'come' && mayCome())) return null;
  const said = to.reduce((text, name) => text.replaceAll(name, ''), written.message).replace(DATES, '');
  if (HAS_SIGNS.test(said) || speaksOfLogin(said)) return null;
  const subject = written.subject || truncate(collapseSpaces(written.message), LONGEST_SUBJECT);
  // Below a letter its subject would go along, which anybody can have written, and a yes would be to what it asks.
  const hasSubject = 'subject' in input || description.answering !== undefined;
  return { ...input, [field]: written.message, ...(hasSubject && { subject }) };
}
