/*
 * Builds one row of the chat list: the newest message worth showing, the unread count, how many
 * things wait for the owner and whether the vorl is thinking. The preview comes from lastWords,
 * which searches a short window of messages with lineOf; an empty line there means that the
 * message is passed over. Nothing is written or kept, so a row is only as fresh as the call.
 */
import { truncate } from '../core/foundation/text/text.ts';
import {
  attachmentPreview,
  documentRef,
  filesLine,
  readFiles,
} from '../core/foundation/vocabulary/message-data.ts';
import type { Message, Vorl } from '../core/foundation/vocabulary/records.ts';
import { pendingCallsOf } from '../core/foundation/vocabulary/waiting-on.ts';
import type { VorlRuntime } from '../core/runtime/runtime.ts';
import type { ChatSummary, LastWords } from './views.ts';

/** How far back the last words are looked for, past cards and marks that say nothing in a list. */
const LATEST_MESSAGES = 12;
const LINE_CHARS = 160;

/** One vorl's row in the list of chats. */
export function chatSummary(runtime: VorlRuntime, vorl: Vorl): ChatSummary {
  const { store } = runtime;
  const { id } = vorl;
  const waiting = store.tasksWithStatus(['waiting']).filter(({ vorlId }) => vorlId === id);
  // A waiting task can hold several pending calls, and those that wait for something other than an
  // answer are left out. Approvals are counted from the store's own list below.
  const questions = waiting.flatMap(pendingCallsOf).filter(({ wait }) => wait === 'answer');
  return {
    vorl,
    last: lastWords(store.listMessages(id, { limit: LATEST_MESSAGES })),
    unread: store.countVorlMessagesSince(id, store.readTo(id)),
    needsYou: store.listApprovals(id, 'pending').length + questions.length,
    thinking: runtime.conversations.isThinking(id),
  };
}

/**
 * Takes the match nearest the end, so the messages have to run from oldest to newest. Null when no
 * message in the window gives a line, even if an older one would.
 */
function lastWords(messages: Message[]): LastWords | null {
  const message = messages.findLast((message) => lineOf(message));
  if (!message) return null;
  const { role, kind, createdAt } = message;
  return { role, kind, text: truncate(lineOf(message), LINE_CHARS), at: createdAt };
}

/** "" for a message that shows nothing of its own. */
function lineOf(message: Message): string {
  // A notice with `noteTo` stays silent even if it has text. For the rest the order decides: the
  // files' line, then a document's title, then the text, or a preview of the attachments when the
  // text is blank.
  if (message.kind === 'notice' && message.data.noteTo) return '';
  const files = message.kind === 'file' && filesLine(readFiles(message));
  const document = message.kind === 'result' && documentRef(message);
  const text = message.text.trim() ? message.text : attachmentPreview(message.data);
  return files || (document ? `Document: ${document.title}` : (text ?? ''));
}
