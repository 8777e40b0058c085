// The moments in which a vorl speaks first: its greeting, and a check-in after its owner was away.

import { truncate } from '../../foundation/text/text.ts';
import type { Message, TranscriptEntry } from '../../foundation/vocabulary/records.ts';
import type { RuntimeContext } from '../context.ts';
import { runtimeNote } from '../prompts/runtime-note.ts';
import { ownWords } from '../replies/own-words.ts';
import { polishReply } from '../replies/polish.ts';
import { openConversation } from '../sessions/compaction.ts';
import { emojiCap } from '../tone/writing-style.ts';
import { withText } from './chat-frame.ts';
import { chatFacts, ownerStyle } from './chat-note.ts';

/** Writes and posts a check-in, which `brief` describes. Null when the brain had nothing fitting to say. */
export async function checkInAfterAway(
  context: RuntimeContext,
  vorlId: string,
  signal: AbortSignal,
  { brief, awayMs, messageId }: { brief: string; awayMs: number; messageId?: string },
): Promise<Message | null> {
  const vorl = context.store.getVorl(vorlId);
  if (!vorl) return null;
  const session = await openConversation(context, vorl);
  const about = vorl.responsibilities.join(' ');
  const style = ownerStyle(context, vorlId, 'web');
  const facts = runtimeNote(chatFacts(context, session, vorl, { channel: 'web', about, style }));
  const note: TranscriptEntry = { role: 'note', text: `${facts}\n\n${brief}` };

  const { system, tools } = session.record;
  // A copy: the session itself gets the note only once the reply has proved fitting, so that a
  // dropped check-in leaves no half of an exchange behind.
  const transcript = [...session.transcript, note];
  const reply = await context.router.run(
    'conversation',
    { system, tools, transcript, maxOutputTokens: 400, effort: 'low', signal },
    { vorlId, taskId: null },
  );
  const words = ownWords(reply.text.trim(), { vorlName: vorl.name, transcript, toOwner: false });
  // Tools are offered above, but a reply that calls one is dropped: nothing here runs it or asks
  // the brain again.
  const isFitting = words && reply.toolCalls.length === 0 && reply.stopReason !== 'refusal';
  // The signal may have been aborted during the request. From here on nothing is awaited, so this
  // one check covers both writes.
  if (signal.aborted || !isFitting) return null;

  const polished = withText(reply, polishReply(words, emojiCap(vorl.tone, style)));
  // Transcript and chat change together, or the brain could recall words that its owner never got.
  // The transcript takes the message unshortened, while the chat gets at most 600 characters: of a
  // reply with 1024, the brain still sees all when the owner answers.
  return context.store.transaction(() => {
    session.append(note, polished.message);
    return context.writing.postMessage({
      id: messageId,
      vorlId,
      kind: 'checkin',
      text: truncate(polished.text.trim(), 600),
      data: { reason: 'away', awayMs },
    });
  });
}
