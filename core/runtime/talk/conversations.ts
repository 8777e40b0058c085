/*
 * Turns owner messages and internal notes into conversations with the brain, one at a time for
 * each vorl. send stores a message as pending and queues it in the shared state, while tell keeps
 * a note in this object; both lead to drain, which takes a batch and runs it through #answer. The
 * end of a conversation calls drain again, so what arrived meanwhile gets its turn. The stored
 * pending flag outlives the queue, and recover rebuilds the queue from it; notes are held in
 * memory alone.
 */
import { whyNoAnswer } from '../../brains/chat/brain-trouble.ts';
import { runConversationTurn } from '../../brains/chat/conversation-turn.ts';
import { runThreadTurn } from '../../brains/chat/thread-turn.ts';
import type { RuntimeContext } from '../../brains/context.ts';
import { firstNameOf } from '../../brains/prompts/prompt-texts.ts';
import { greetingFor } from '../../brains/tone/greetings.ts';
import type { AttachmentStore } from '../../files/attachments.ts';
import { RuntimeError } from '../../foundation/errors.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { Service } from '../../foundation/service.ts';
import type { Store } from '../../foundation/storage/store.ts';
import type { Vault } from '../../foundation/storage/vault.ts';
import { asSaid, trimmed } from '../../foundation/text/pasted.ts';
import { looksLikePassword, PASSWORD_WARNING } from '../../foundation/text/sensitive-data.ts';
import { errorMessage, truncate } from '../../foundation/text/text.ts';
import {
  isCallChannel,
  isSlackChannel,
  isSlackThread,
  isSurelyOwners,
} from '../../foundation/vocabulary/channels.ts';
import { LONGEST_MESSAGE, type Span } from '../../foundation/vocabulary/message-data.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';
import type { Writing } from '../../foundation/writing.ts';
import { callOff } from '../../tools/policy/owner-order.ts';
import { maybePasted } from '../../tools/policy/owners-say.ts';
import { lastingWishIn } from '../../tools/policy/shown-first.ts';
import type { WebsiteAccounts } from '../../web/browser/sign-in/website-accounts.ts';
import type { BrainWait } from '../ground/brain-wait.ts';
import type { RuntimeState } from '../ground/state.ts';
import { quoteFrom } from './quotes.ts';
import { type SentVoiceNote, takeSentFiles } from './sent-files.ts';

const SIGN_IN_INSTEAD =
  "That looks like a password. Anything typed in this chat stays in it, and I can't use it to sign in anywhere. " +
  "Ask me to connect your email or sign in to a website, and I'll open a window right here for you to type it in " +
  'instead: I never see what goes in it. (An email account needs an app password, not your usual one.)';

export interface OwnerMessageOptions {
  replyTo?: string | null;
  /**
   * Ranges of the text that were pasted. Left out, they are worked out from the text, or cover all
   * of it when talkedOver is set.
   */
  pasted?: Span[];
  think?: boolean;
  /** On a call, while the vorl was still speaking. */
  talkedOver?: boolean;
  attachments?: string[];
  voiceNote?: SentVoiceNote | null;
}

/** A word to the vorl that no owner typed. */
interface QueuedNote {
  text: string;
  channel?: string;
}

/** What a vorl answers in one conversation. */
interface Asked {
  vorlId: string;
  messages: Message[];
  note?: QueuedNote;
}

export interface ConversationsOptions {
  store: Store;
  log: Logger;
  state: RuntimeState;
  brainWait: BrainWait;
  writing: Writing;
  vault: Vault;
  context: RuntimeContext;
  attachments: AttachmentStore | null;
  websiteAccounts: Pick<WebsiteAccounts, 'canSignIn'>;
  learning: { ownerSaid(message: Message): void };
  play: { onOwnerMessage(message: Message): void };
}

/** Takes what the owner writes and lets each vorl answer it, one conversation at a time. */
export class Conversations implements Service {
  readonly #needs: ConversationsOptions;
  /**
   * One entry per vorl: a second note is joined to the first instead of queued behind it.
   */
  readonly #notes = new Map<string, QueuedNote>();

  constructor(options: ConversationsOptions) {
    this.#needs = options;
  }

  send(
    vorlId: string,
    text: string,
    channel = 'web',
    {
      replyTo,
      talkedOver,
      // What is heard while the vorl speaks may be the letter that it reads out.
      pasted = talkedOver ? [[0, text.length]] : maybePasted(text),
      think,
      attachments = [],
      voiceNote = null,
    }: OwnerMessageOptions = {},
  ): Message {
    const { store, writing, learning, context, attachments: files } = this.#needs;
    writing.requireVorl(vorlId);
    // Words and ranges are trimmed together, because the ranges are positions in the text.
    const { text: words, pasted: parts } = trimmed(text, pasted);
    if (!words && !attachments.length && !voiceNote) throw new RuntimeError('Message is empty.');
    const sentFiles = takeSentFiles(files, vorlId, { text: words, channel, attachments, voiceNote });
    this.#requireLiveCall(vorlId, channel);
    const quote = replyTo ? quoteFrom(store, vorlId, replyTo) : null;

    // In one step: an owner who is told that it failed will send it again.
    const message = store.transaction(() => {
      // Has to run before the new message is stored: it looks for the owner's last message, which
      // would otherwise be this one, with nothing after it to mark.
      if (talkedOver) this.#noteTalkedOver(vorlId, channel);
      const stored = writing.postMessage({
        vorlId,
        role: 'owner',
        text: truncate(words, LONGEST_MESSAGE),
        channel,
        data: {
          pending: true,
          replyTo: quote ?? undefined,
          pasted: parts.length > 0 ? parts : undefined,
          think: think || undefined,
          ...sentFiles,
        },
      });
      if (attachments.length) files?.link(attachments, stored.id);
      if (!isCallChannel(channel)) this.#afterTyping(stored);
      learning.ownerSaid(stored);
      const wish = isSurelyOwners(channel) && lastingWishIn(asSaid(stored).text);
      if (wish) context.memory.add(vorlId, 'preference', `They said: "${wish}"`, 'owner');
      return stored;
    });
    // Outside the transaction, so that no conversation starts over a message that could still be
    // rolled back.
    this.#queue(message);
    return message;
  }

  /** Gives the vorl a note to think about next; alone it starts a conversation too. */
  tell(vorlId: string, text: string, channel?: string): void {
    this.#notes.set(vorlId, together(this.#notes.get(vorlId), { text, channel }));
    this.drain(vorlId);
  }

  /**
   * Chat upkeep asks this before it compacts, and leaves a chat with a waiting note alone.
   */
  hasNote(vorlId: string): boolean {
    return this.#notes.has(vorlId);
  }

  hasWorkWaiting(): boolean {
    return this.#notes.size > 0 || this.#needs.state.pendingOwner.size > 0;
  }

  /**
   * Asks the running conversation to stop, without waiting for its end, and answers whether there
   * was one.
   */
  interrupt(id: string): boolean {
    const running = this.#needs.state.conversations.get(id);
    running?.controller.abort();
    return running !== undefined;
  }

  isThinking(id: string): boolean {
    return this.#needs.state.conversations.has(id);
  }

  /** Lets the vorl answer all that waits for it, unless it is busy: then this runs again afterwards. */
  drain(vorlId: string): void {
    const { state, brainWait } = this.#needs;
    const { conversations, pendingOwner, sideJobs, removing, stopping } = state;
    // Returning here loses nothing, since messages and note stay queued, and a running
    // conversation calls drain when it ends.
    if (stopping.signal.aborted || removing.has(vorlId) || conversations.has(vorlId)) return;
    if (!pendingOwner.has(vorlId) && !this.#notes.has(vorlId)) return;
    // While a vorl waits for the brain, only speech on a call gets through, as the caller should
    // hear at once that there is no answer.
    if (brainWait.isWaiting(vorlId) && !pendingOwner.get(vorlId)?.some(isSpoken)) return;

    const sideJob = sideJobs.get(vorlId);
    // A compaction works on the same chat as the turn would, so it is aborted and waited for. A
    // warm-up doesn't hold the turn up here.
    if (sideJob?.kind === 'compact') {
      sideJob.controller.abort();
      const again = () => this.drain(vorlId);
      // Runs on either outcome, so a failed compaction can't strand the queue. By then the job has
      // left sideJobs, and the second drain gets past this check.
      sideJob.done.then(again, again);
      return;
    }

    // Taken out before the conversation starts, so messages that arrive during it form the next
    // batch.
    const asked = this.#takeNext(vorlId);
    const answer = (signal: AbortSignal) => this.#answer(asked, signal);
    state.converse(vorlId, 'conversation failed', answer, () => this.drain(vorlId));
  }

  /** Drops what still waits for a vorl that is going away. */
  forgetVorl(vorlId: string): void {
    // Clears only what is queued; a conversation already running goes on.
    this.#needs.state.pendingOwner.delete(vorlId);
    this.#notes.delete(vorlId);
  }

  /** Puts the messages that were never answered back into their queue, after a start. */
  recover(): void {
    const { store, state } = this.#needs;
    for (const { id } of store.listVorls()) {
      const unanswered = store.pendingMessages(id);
      // A message that is being answered may still be marked pending, so calling this in the
      // middle of a conversation could queue it twice.
      if (unanswered.length) state.pendingOwner.set(id, unanswered);
      this.drain(id);
    }
  }

  /** Lets a new vorl open its chat. */
  introduce(vorlId: string): void {
    const { store, writing } = this.#needs;
    const vorl = writing.requireVorl(vorlId);
    // One stored message, whoever wrote it, is enough to skip the greeting, so a second call adds
    // none.
    if (this.isThinking(vorlId) || store.listMessages(vorlId, { limit: 1 }).length) return;

    const firstName = firstNameOf(store.getOwner(vorl.ownerId));
    const greeting = greetingFor(vorlId, vorl.name, vorl.tone, firstName, vorl.responsibilities);
    writing.postMessage({ vorlId, text: greeting, data: { intro: true } });
  }

  /** What was asked in Slack is answered alone: others may read it there. */
  #takeNext(vorlId: string): Asked {
    const { pendingOwner } = this.#needs.state;
    const waiting = pendingOwner.get(vorlId) ?? [];
    // Each Slack channel is a place of its own; all other channels, calls included, share the
    // empty one.
    const placeOf = ({ channel }: Message) => (isSlackChannel(channel) ? channel : '');
    // Speech on a call goes ahead of older writing.
    const first = waiting.find(isSpoken) ?? waiting[0];
    const place = first ? placeOf(first) : '';
    // With A from the web, B from Slack and C from the web waiting, A comes first, so A and C are
    // answered together and B stays queued for the next drain.
    const later = waiting.filter((message) => placeOf(message) !== place);
    if (later.length > 0) pendingOwner.set(vorlId, later);
    else pendingOwner.delete(vorlId);

    const messages = waiting.filter((message) => !later.includes(message));
    // The note stays in the map here, for a later conversation outside Slack.
    if (place) return { vorlId, messages };
    const note = this.#notes.get(vorlId);
    this.#notes.delete(vorlId);
    return { vorlId, messages, note };
  }

  async #answer(asked: Asked, signal: AbortSignal): Promise<void> {
    const { brainWait, context, state, store } = this.#needs;
    const { vorlId } = asked;
    const goOn = () => this.drain(vorlId);
    // From here on, now is what this conversation still has to answer; null means that all of it
    // went back to wait. goOn lets the brain wait resume the queue.
    let now = (await brainWait.canAnswer(vorlId, goOn)) ? asked : this.#putOff(asked);
    if (!now) return;
    const { messages, note } = now;
    try {
      // A Slack batch comes from one channel, so its first message speaks for all. A batch with
      // only a note has no message and runs as an ordinary conversation.
      const run = isSlackThread(messages[0]?.channel ?? '') ? runThreadTurn : runConversationTurn;
      await run(context, vorlId, messages, signal, {
        note: note?.text,
        channel: note?.channel,
        answered: () => this.#markTaken(messages),
      });
    } catch (error) {
      // An aborted turn is neither asked again nor explained. The signal is checked once more
      // after the await, because the abort may come during it.
      const comesAgain = !signal.aborted && (await brainWait.willAskAgain(vorlId, thingsIn(now), goOn));
      if (comesAgain && !signal.aborted) now = this.#putOff(now);
      // After #putOff, only speech from a call is left in now, and it gets the notice; if the turn
      // won't be asked again, the whole batch does.
      if (now && !signal.aborted) this.#cantThink(now, error);
    }
    // What a stop cut off stays pending, so that the next start answers it.
    if (state.stopping.signal.aborted || !now) return;
    // Failed and interrupted turns count as taken too, or the next start would ask them again.
    // Messages that were marked during the turn are skipped.
    this.#markTaken(now.messages);
    // On a call they only went on talking.
    const vorl = signal.aborted && !now.messages.some(isSpoken) && store.getVorl(vorlId);
    if (vorl) callOff(store, { vorl, task: null, ownerMessage: now.messages.at(-1) ?? null });
  }

  /** Lets all of it wait, but for what was said on a call: there the vorl says at once that it can't think. */
  #putOff({ vorlId, messages, note }: Asked): Asked | null {
    const { pendingOwner } = this.#needs.state;
    const spoken = messages.filter(isSpoken);
    const written = messages.filter((message) => !isSpoken(message));
    // What is put off is older than what arrived meanwhile, so it goes in front.
    const waiting = [...written, ...(pendingOwner.get(vorlId) ?? [])];
    if (waiting.length > 0) pendingOwner.set(vorlId, waiting);
    // With one spoken and one written message, the written one waits, and the spoken one comes
    // back together with the note, which is then not kept for later.
    if (spoken.length > 0) return { vorlId, messages: spoken, note };
    if (note) this.#notes.set(vorlId, together(note, this.#notes.get(vorlId)));
    return null;
  }

  #cantThink({ vorlId, messages, note }: Asked, error: unknown): void {
    const { log, writing } = this.#needs;
    log.error('conversation turn failed', { vorlId, error: errorMessage(error) });
    const text = `I can't think right now: ${whyNoAnswer(error)}`;
    writing.postMessage({ vorlId, kind: 'notice', text, channel: messages.at(-1)?.channel ?? note?.channel });
  }

  /**
   * Throws before send opens its transaction, so words for a call that has ended are never stored
   * as a message.
   */
  #requireLiveCall(vorlId: string, channel: string): void {
    if (!isCallChannel(channel)) return;
    const call = this.#needs.store.callCard(vorlId, channel);
    if (!call) throw new RuntimeError("That call isn't here.", 404);
    if (call.data.status !== 'live') throw new RuntimeError('That call has ended.', 409);
  }

  /**
   * Runs inside send's transaction, so the password notice is stored along with the message or not
   * at all.
   */
  #afterTyping(message: Message): void {
    const { play, vault, writing, websiteAccounts } = this.#needs;
    const { vorlId, text, channel } = message;
    play.onOwnerMessage(message);
    if (!looksLikePassword(text, vault.values(vorlId))) return;
    writing.postMessage({
      vorlId,
      kind: 'notice',
      // Colleagues read along in a thread, and would learn that it is one.
      ...(isSlackThread(channel) ? {} : { channel }),
      text: websiteAccounts.canSignIn() ? SIGN_IN_INSTEAD : PASSWORD_WARNING,
    });
  }

  /** Of all that the vorl has said since the owner spoke. */
  #noteTalkedOver(vorlId: string, channel: string): void {
    const { store, writing } = this.#needs;
    const talk = store.listMessages(vorlId, { limit: 10 }).filter((message) => message.channel === channel);
    // Relies on oldest first. For owner, vorl, vorl the index is 0 and the slice starts at 1, so
    // both replies are marked; without an owner message the index is -1 and the slice takes
    // everything.
    for (const message of talk.slice(talk.findLastIndex(({ role }) => role === 'owner') + 1))
      if (message.kind === 'text') writing.mergeMessageData(message as Message<'text'>, { talkedOver: true });
  }

  #queue(message: Message): void {
    const { state } = this.#needs;
    const { vorlId } = message;
    // Only a check-in is cut off here. Its conversation still counts as running, so the drain
    // below may do nothing; the one at the end of the check-in then picks the message up.
    if (state.checkingIn.has(vorlId)) this.interrupt(vorlId);
    state.ownerWrote(message);
    this.drain(vorlId);
  }

  #markTaken(messages: Message[]): void {
    const { store, writing } = this.#needs;
    for (const { id } of messages) {
      // Read afresh, as the message may be gone or already marked since it was queued.
      const stored = store.getMessage(id);
      if (stored?.data.pending === true) writing.mergeMessageData(stored, { pending: false });
    }
  }
}

/**
 * Joins two notes, earlier text first, with the later channel winning if it has one: "A" on web
 * and then "B" without a channel give "A", a blank line and "B", on web.
 */
function together(earlier?: QueuedNote, later?: QueuedNote): QueuedNote {
  const texts = [earlier?.text, later?.text].filter(Boolean);
  return { text: texts.join('\n\n'), channel: later?.channel ?? earlier?.channel };
}

const thingsIn = ({ messages, note }: Asked) => [...messages, ...(note ? [note] : [])];

const isSpoken = ({ channel }: Message) => isCallChannel(channel);
