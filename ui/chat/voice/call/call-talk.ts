// Who speaks when, once a vorl has picked up.

import { callChannel } from '../../../../core/foundation/vocabulary/channels.ts';
import type { Message } from '../../../../core/foundation/vocabulary/records.ts';
import { api } from '../../../client/requests/api.ts';
import { errorText } from '../../../kit/actions/refusal.ts';
import { isSoundOn, outputLatencyMs } from '../audio/playback.ts';
import type { Engine } from '../engine/engine.ts';
import type { HeardTiming } from '../hearing/listening.ts';
import { speechPieces } from '../speaking/speech-pieces.ts';
import { openAsks, wordsOfAsk } from './asks.ts';
import {
  callSpeedNote,
  detectEcho,
  onlyListens,
  pickFiller,
  type SpokenText,
  type Turn,
} from './call-turns.ts';
import { ReplyPieces } from './reply-pieces.ts';

const FILLER_DELAY_MS = 3500;
const PONDERING_FILLER_DELAY_MS = 500;
/** The room takes a moment to fall silent. */
const RELEASE_MS = 250;
const FASTEST_WORD_MS = 200;
const SPOKEN_KEPT_MS = 60_000;

/** What a call follows of its chat. */
export interface LiveChat {
  messages: Message[];
  typing: string | null;
  thinking: boolean;
  pondering: boolean;
}

export interface TalkView {
  speaking: boolean;
  ownerSaid: string;
  vorlSaid: string;
  speed: string;
  /** Why the owner's last words didn't arrive. */
  trouble: string;
}

interface CallTalkOptions {
  engine: Engine;
  vorlId: string;
  callId: string;
  voice: string;
  isOwnerTalking(): boolean;
  show(change: Partial<TalkView>): void;
}

export class CallTalk {
  readonly #needs: CallTalkOptions;
  readonly #reply = new ReplyPieces();
  readonly #spokenIds = new Set<string>();
  readonly #startedAt: string;
  #chat: LiveChat = { messages: [], typing: null, thinking: false, pondering: false };
  #spoken: SpokenText[] = [];
  #turn: Turn & { heard: string; isFilled?: boolean };
  #lastFiller = '';
  #fillerTimer: ReturnType<typeof setTimeout> | undefined;
  #releaseTimer: ReturnType<typeof setTimeout> | undefined;
  /** While the core is being asked to stop a reply, nothing more of it is said. */
  #interruptions = 0;
  #isOver = false;

  /** Begins with the greeting. */
  constructor(options: CallTalkOptions, greeting: Message) {
    this.#needs = options;
    const now = performance.now();
    this.#turn = { hello: true, stoppedAt: now, heardAt: now, heard: '' };
    this.#startedAt = greeting.createdAt;
    this.#spokenIds.add(greeting.id);
    for (const piece of speechPieces(greeting.text)) this.#answer(piece);
    this.#releaseWhenSilent();
  }

  get isBusy(): boolean {
    return this.#isSpeaking || this.#chat.thinking;
  }

  get #isSpeaking(): boolean {
    return this.#spoken.some(({ end }) => end === undefined);
  }

  /** Says what is new in the chat. */
  follow(chat: LiveChat): void {
    const beginsToPonder = chat.pondering && !this.#chat.pondering;
    this.#chat = chat;
    // First the messages: the event that brings a finished reply also empties the live text.
    const channel = callChannel(this.#needs.callId);
    for (const ask of openAsks(chat.messages, this.#startedAt)) {
      if (this.#spokenIds.has(ask.id)) continue;
      this.#spokenIds.add(ask.id);
      for (const piece of speechPieces(wordsOfAsk(ask))) void this.#say(piece);
    }
    // A question isn't posted to the call, nor is the line that tells from whom a number in it is.
    const isHere = (message: Message) =>
      message.channel === channel ||
      (message.kind === 'notice' && this.#spokenIds.has(String(message.data.noteTo)));
    for (const { id, role, text } of chat.messages.filter(isHere)) {
      if (role !== 'vorl' || this.#spokenIds.has(id)) continue;
      this.#spokenIds.add(id);
      const rest = this.#reply.finish(text);
      if (this.#interruptions === 0) for (const piece of rest) this.#answer(piece);
    }
    if (chat.thinking && this.#interruptions === 0) {
      for (const piece of this.#reply.next(chat.typing ?? '')) this.#answer(piece);
    }
    if (beginsToPonder && !this.#turn.hello) this.#fillIn(PONDERING_FILLER_DELAY_MS);
  }

  /**
   * Hands the owner's words to the vorl, which stops whatever it was saying. Its own words are no news to it, and with a
   * mere "Yeah" they ask it to go on.
   */
  hear(text: string, timing?: HeardTiming): 'owner' | 'echo' {
    const now = performance.now();
    const { stoppedAt, heardAt } = timing ?? { stoppedAt: now, heardAt: now };
    if (detectEcho(text, this.#spoken, stoppedAt, timing ? 1500 : 3000)) {
      console.info("[call] ignored the vorl's own voice:", text);
      return 'echo';
    }
    const heardSoFar = this.#spoken.filter(({ soundAt = 0 }) => soundAt > this.#turn.heardAt);
    if (this.#isSpeaking && onlyListens(text, heardSoFar)) return 'owner';
    this.#turn = { hello: false, stoppedAt, heardAt, heard: text };
    void this.#answerOwner(text);
    return 'owner';
  }

  async #answerOwner(text: string): Promise<void> {
    const { vorlId, callId, show } = this.#needs;
    show({ ownerSaid: text, vorlSaid: '', trouble: '' });
    this.#fillIn(FILLER_DELAY_MS);
    const { stoppedAt } = this.#turn;
    // What nobody can have said since the vorl spoke may be a letter that it read out.
    const isInTheAir = ({ start, end = stoppedAt }: SpokenText) =>
      start <= stoppedAt && stoppedAt - end <= text.split(' ').length * FASTEST_WORD_MS;
    const talkedOver = this.#isSpeaking || this.#spoken.some(isInTheAir);
    if (this.isBusy) await this.#interrupt();
    await api.send(vorlId, text, { call: callId, talkedOver }).catch((error) => {
      clearTimeout(this.#fillerTimer);
      show({ trouble: errorText(error) });
    });
  }

  /** Tells why nothing comes of what the owner said. */
  hearForeign(): void {
    this.#needs.show({
      trouble: "That didn't sound like English, the only language that is understood here.",
    });
    if (!this.isBusy) void this.#say('Sorry, I only understand English.');
  }

  end(): void {
    this.#isOver = true;
    clearTimeout(this.#fillerTimer);
    clearTimeout(this.#releaseTimer);
  }

  async #interrupt(): Promise<void> {
    this.#interruptions++;
    this.#needs.engine.hush();
    // If the core can't be reached, sending the words will say so.
    await api.interrupt(this.#needs.vorlId).catch(() => undefined);
    this.#reply.skip(this.#chat.typing ?? '');
    this.#interruptions--;
  }

  #answer(text: string): void {
    clearTimeout(this.#fillerTimer);
    const turn = this.#turn;
    const isFirst = turn.saidAt === undefined;
    turn.saidAt ??= performance.now();
    void this.#say(text, () => {
      if (!isFirst) return;
      const speed = callSpeedNote(turn, performance.now());
      console.info('[call speed]', speed);
      this.#needs.show({ speed });
    });
  }

  /** Covers a slow answer with a few words, once in a turn. */
  #fillIn(afterMs: number): void {
    clearTimeout(this.#fillerTimer);
    this.#fillerTimer = setTimeout(() => {
      const { isFilled, saidAt, heard } = this.#turn;
      const isSilence = saidAt === undefined && !this.#isSpeaking && !this.#needs.isOwnerTalking();
      if (isFilled || !isSilence || !isSoundOn()) return;
      this.#turn.isFilled = true;
      const filler = pickFiller(this.#lastFiller, heard);
      this.#lastFiller = filler;
      void this.#say(filler);
    }, afterMs);
  }

  async #say(text: string, onSound?: () => void): Promise<void> {
    if (this.#isOver) return;
    const { engine, voice, show } = this.#needs;
    const start = performance.now();
    const spoken: SpokenText = { text, start };
    this.#spoken = [...this.#spoken.filter(({ end = start }) => start - end < SPOKEN_KEPT_MS), spoken];
    clearTimeout(this.#releaseTimer);
    engine.hold(true);
    show({ speaking: true });
    try {
      await engine.speak(text, voice, () => {
        // Several pieces wait at once: the caption is that of the one being heard.
        show({ vorlSaid: text });
        spoken.soundAt = performance.now();
        onSound?.();
      });
    } finally {
      spoken.end = performance.now();
      this.#releaseWhenSilent();
    }
  }

  #releaseWhenSilent(): void {
    if (this.#isSpeaking || this.#isOver) return;
    this.#needs.show({ speaking: false });
    this.#releaseTimer = setTimeout(() => this.#needs.engine.hold(false), RELEASE_MS + outputLatencyMs());
  }
}
