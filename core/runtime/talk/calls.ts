import { firstNameOf } from '../../brains/prompts/prompt-texts.ts';
import type { Clock } from '../../foundation/clock.ts';
import { isRecent } from '../../foundation/clock.ts';
import { RuntimeError } from '../../foundation/errors.ts';
import { newId } from '../../foundation/identifiers.ts';
import type { Service } from '../../foundation/service.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { counted, textHash, truncate } from '../../foundation/text/text.ts';
import type { CallEnder } from '../../foundation/vocabulary/cards/call-card.ts';
import { callIdOf, isLive } from '../../foundation/vocabulary/cards/call-card.ts';
import { callChannel } from '../../foundation/vocabulary/channels.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';
import type { Writing } from '../../foundation/writing.ts';
import type { ModelRouter } from '../../models/router.ts';
import { callsHere, markHere, unmarkHere } from '../devices/runs-here.ts';
import type { RuntimeState } from '../ground/state.ts';
import { CallLines } from './call-lines.ts';
import type { ChatUpkeep } from './chat-upkeep.ts';
import type { Conversations } from './conversations.ts';

const WATCH_EVERY_MS = 10_000;
const DROPPED_AFTER_MS = 5 * 60_000;

/** What the vorl is told when the owner says nothing, one after the other, and after how much silence. */
const SILENCE_NOTES = [
  {
    afterMs: 75_000,
    text: `They have gone quiet on the voice call, for over a minute. Say one short thing to check they're still there ("Still there?"), spoken aloud. Don't hang up yet.`,
  },
  {
    afterMs: 45_000,
    text: "They still haven't said anything on the voice call after you checked. Say a short, kind goodbye (you're here whenever they want to talk) and call end_call in the same reply.",
  },
];

/** What has followed the last words on a call. */
interface Silence {
  /** The ids of the last words, and of the owner's. */
  after: string;
  afterOwner: string | undefined;
  sinceMs: number;
  /** How many of the notes the vorl has had since the owner spoke. */
  told: number;
}

export interface CallsOptions {
  store: Store;
  clock: Clock;
  state: RuntimeState;
  writing: Writing;
  router: ModelRouter;
  conversations: Conversations;
  upkeep: ChatUpkeep;
}

/** Voice calls: each has a card in the chat, and everything said on it has the call's own channel. */
export class Calls implements Service {
  readonly #needs: CallsOptions;
  /** By the call's id. */
  readonly #silences = new Map<string, Silence>();
  readonly #lines = new CallLines();
  #watchedAt: Date | null = null;

  constructor(options: CallsOptions) {
    this.#needs = options;
  }

  /** Picks up, and ends the call that the vorl was still on. */
  open(vorlId: string): { call: Message<'call'>; greeting: Message<'text'> } {
    const { store, router, writing } = this.#needs;
    const { ownerId } = writing.requireVorl(vorlId);
    for (const card of store.findMessages(vorlId, { kind: 'call', status: 'live' })) this.#end(card, 'owner');

    const callId = newId('call');
    const greeting = callGreeting(firstNameOf(store.getOwner(ownerId)), callId);
    const begun = store.transaction(() => {
      markHere(store, callId, vorlId);
      return {
        call: writing.postMessage({
          vorlId,
          role: 'owner',
          kind: 'call',
          text: 'Voice call',
          data: { callId, status: 'live', startedAt: writing.now(), greeting },
        }),
        greeting: writing.postMessage({ vorlId, text: greeting, channel: callChannel(callId) }),
      };
    });
    router.gate?.callOn(callId);
    this.#needs.upkeep.warm(vorlId, { call: true });
    return begun;
  }

  end(vorlId: string, callId: string, endedBy: CallEnder = 'owner', why = ''): Message<'call'> {
    const { store, writing } = this.#needs;
    writing.requireVorl(vorlId);
    const card = store.callCard(vorlId, callChannel(callId));
    if (!card) throw new RuntimeError("That call isn't here.", 404);
    return isLive(card) ? this.#end(card, endedBy, why) : card;
  }

  /** Resolves when the call is over. Once the window that waited for this has gone, the call ends. */
  async hold(vorlId: string, callId: string, signal: AbortSignal): Promise<void> {
    const card = this.#needs.store.callCard(vorlId, callChannel(callId));
    if (isLive(card)) await this.#lines.hold(callId, signal);
  }

  /** Ends the calls that were cut off when Kelvo was closed. */
  recover(): void {
    for (const card of this.#liveCards()) this.#end(card, 'owner');
  }

  /** Lets go of the call with a vorl that is going away. */
  forgetVorl(vorlId: string): void {
    for (const call of callsHere(this.#needs.store)) {
      if (call.vorlId === vorlId) this.#letGo(call.callId);
    }
  }

  /** Asks after an owner who has gone quiet, and hangs up when nobody is there any more. */
  watch(now: Date): void {
    if (isRecent(WATCH_EVERY_MS, this.#watchedAt, now)) return;
    this.#watchedAt = now;
    for (const card of this.#liveCards()) this.#watchCall(card, now);
  }

  #watchCall(card: Message<'call'>, now: Date): void {
    const { state, conversations } = this.#needs;
    const { vorlId } = card;
    if (this.#lines.isDead(callIdOf(card))) {
      this.#end(card, 'owner');
      return;
    }
    const silence = this.#silenceOn(card, now);
    const silentMs = now.getTime() - silence.sinceMs;
    if (silentMs > DROPPED_AFTER_MS) {
      this.#end(card, 'dropped', 'nobody was there');
      return;
    }
    if (state.conversations.has(vorlId) || state.pendingOwner.has(vorlId)) return;

    const note = SILENCE_NOTES[silence.told];
    if (!note || silentMs <= note.afterMs) return;
    silence.told++;
    conversations.tell(vorlId, note.text, callChannel(callIdOf(card)));
  }

  #silenceOn(card: Message<'call'>, now: Date): Silence {
    const said = this.#needs.store.wordsOnCall(card);
    const last = said.at(-1) ?? card;
    const afterOwner = said.findLast(({ role }) => role === 'owner')?.id;
    const known = this.#silences.get(callIdOf(card));
    const silence = {
      after: last.id,
      afterOwner,
      // Words are stamped ahead of a clock that was set back: then it counts from when they were first seen.
      sinceMs: Math.min(known?.after === last.id ? known.sinceMs : Date.parse(last.createdAt), now.getTime()),
      told: known && known.afterOwner === afterOwner ? known.told : 0,
    };
    this.#silences.set(callIdOf(card), silence);
    return silence;
  }

  #end(card: Message<'call'>, endedBy: CallEnder, why = ''): Message<'call'> {
    const { store, clock, writing } = this.#needs;
    const startedAt = Date.parse(String(card.data.startedAt));
    const seconds = Math.max(0, Math.floor((clock.now().getTime() - startedAt) / 1000));
    const reason = truncate(why.trim(), 120);
    const ended = writing.mergeMessageData(card, {
      status: 'ended',
      endedAt: writing.now(),
      durationSec: seconds,
      endedBy,
      why: reason || undefined,
    });
    this.#letGo(callIdOf(card));
    if (store.wordsOnCall(card).some(({ role }) => role === 'owner')) {
      this.#needs.conversations.tell(card.vorlId, callEndedNote(endedBy, seconds));
    }
    return ended;
  }

  #letGo(callId: string): void {
    const { store, router } = this.#needs;
    unmarkHere(store, callId);
    this.#silences.delete(callId);
    this.#lines.close(callId);
    router.gate?.callOff(callId);
  }

  /** The calls of this device; one that was ended on another is over here too. */
  #liveCards(): Message<'call'>[] {
    const { store } = this.#needs;
    return callsHere(store).flatMap(({ callId, vorlId }) => {
      const card = store.callCard(vorlId, callChannel(callId));
      if (isLive(card)) return [card];
      this.#letGo(callId);
      return [];
    });
  }
}

/** The same call always begins with the same words. */
export function callGreeting(firstName: string | null, callId: string): string {
  const greetings = firstName
    ? [
        `Hey ${firstName}!`,
        `Hi ${firstName}! What's up?`,
        `Hey ${firstName}, good to hear you!`,
        `Hi ${firstName}!`,
      ]
    : ['Hey!', "Hi! What's up?", 'Hey, good to hear you!'];
  return greetings[textHash(callId) % greetings.length] as string;
}

export function callLength(seconds: number): string {
  return seconds < 60 ? counted(seconds, 'second') : counted(Math.round(seconds / 60), 'minute');
}

function callEndedNote(endedBy: CallEnder, seconds: number): string {
  const ended =
    endedBy === 'vorl'
      ? 'You hung up your voice call with your owner'
      : 'Your voice call with your owner just ended';
  return (
    `${ended} (${callLength(seconds)}). Save anything from it worth remembering with remember. If you agreed to do ` +
    "something, start it now and confirm it in one short message; otherwise there's no need to say anything."
  );
}
