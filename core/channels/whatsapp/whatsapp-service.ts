import { HOUR_MS, isRecent, sleep } from '../../foundation/clock.ts';
import type { Service } from '../../foundation/service.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { clamp } from '../../foundation/vocabulary/clamp.ts';
import { cleanLine, cleanMessage, named, normalName, sameLetters } from './chat-text.ts';
import { OpenMessages } from './open-messages.ts';
import { type SendLimits, sendWait, WHATSAPP_LIMITS } from './send-limits.ts';
import { WhatsAppJobs, type WhatsAppJobsOptions } from './whatsapp-jobs.ts';
import { WhatsAppRecords } from './whatsapp-records.ts';
import {
  NO_BROWSER,
  OPTIONAL,
  type PageCheck,
  SIGN_IN_OPEN,
  type WhatsAppChatRead,
  type WhatsAppChatRow,
  type WhatsAppCheck,
  WhatsAppError,
  type WhatsAppMessage,
  type WhatsAppSent,
  type WhatsAppView,
} from './whatsapp-types.ts';

export const MAX_MESSAGE_CHARS = 2000;
/** The most chats or messages that are read at once. */
export const MOST_LISTED = 30;
const MOST_MUTED = 100;

export interface WhatsAppServiceOptions extends WhatsAppJobsOptions {
  store: Store;
  /** Whether the family lets this device use the web. */
  allowed(): boolean;
  signInOpen(vorlId: string): boolean;
  onSwitchedOn(vorlId: string): void;
  limits?: Partial<SendLimits>;
}

interface ToSend {
  chat: string;
  message: string;
  /** Only while the chat is as `openIn` told it for a card. */
  asShown?: boolean;
  beforeSend?(own: string[]): void;
}

interface Asked {
  limit?: number;
  signal?: AbortSignal;
}

/**
 * The owner's WhatsApp, through WhatsApp Web in a vorl's browser. What may stop a job is asked before it waits for
 * its turn, again when it has it, and a third time just before a message goes.
 */
export class WhatsAppService implements Service {
  readonly #needs: WhatsAppServiceOptions;
  readonly #limits: SendLimits;
  readonly #records: WhatsAppRecords;
  readonly #jobs = new Map<string, WhatsAppJobs>();
  readonly #open = new Map<string, OpenMessages>();
  /** By vorl and name, what a search found: it takes seconds, and whoever is new stands at the top of the list. */
  readonly #found = new Map<string, { at: Date; names: string[] }>();

  constructor(options: WhatsAppServiceOptions) {
    this.#needs = options;
    this.#limits = { ...WHATSAPP_LIMITS, ...options.limits };
    this.#records = new WhatsAppRecords(options);
  }

  view(vorlId: string): WhatsAppView {
    const { host, allowed, signInOpen } = this.#needs;
    const { enabled, acknowledgedAt, muted } = this.#records.settings(vorlId);
    const { perHour, perDay, minGapMs } = this.#limits;
    return {
      enabled,
      acknowledgedAt,
      status: this.#jobsOf(vorlId).status,
      mutedChats: muted,
      limits: { perHour, perDay, minGapSeconds: Math.round(minGapMs / 1000) },
      available: host.available,
      allowed: allowed(),
      signInOpen: signInOpen(vorlId),
    };
  }

  /** Whether the vorl has WhatsApp's tools. */
  offered(vorlId: string): boolean {
    return this.#needs.host.available && this.#needs.allowed() && this.#records.settings(vorlId).enabled;
  }

  /** The times of its sends are kept: switching off and on doesn't get round the limits. */
  setEnabled(vorlId: string, enabled: boolean, acknowledged = false): WhatsAppView {
    const { clock, log, onSwitchedOn } = this.#needs;
    if (!enabled) {
      this.#records.changeSettings(vorlId, { enabled });
      this.#jobsOf(vorlId).callOff();
      log.info('WhatsApp switched off', { vorlId });
    } else if (acknowledged) {
      this.#records.changeSettings(vorlId, { enabled, acknowledgedAt: clock.now().toISOString() });
      log.info('WhatsApp switched on', { vorlId });
      onSwitchedOn(vorlId);
    } else {
      throw new WhatsAppError(
        'invalid',
        "To turn WhatsApp on, confirm that you understand WhatsApp doesn't allow this and it can get your number restricted.",
      );
    }
    return this.view(vorlId);
  }

  /** The chats that the vorl leaves alone, in place of those before. */
  setMuted(vorlId: string, chats: string[]): WhatsAppView {
    const names = chats.map((chat) => cleanLine(chat, 120));
    const muted = names.filter(
      (name, index) => names.findIndex((other) => sameLetters(name, other)) === index,
    );
    this.#records.changeSettings(vorlId, { muted: muted.slice(0, MOST_MUTED) });
    return this.view(vorlId);
  }

  /** The names of all chats that a search for one finds. Opens none. */
  async called(vorlId: string, name: string): Promise<string[]> {
    const jobs = this.#jobsOf(vorlId);
    const names = await jobs.alone((signal) => jobs.run('unread', signal, (web) => web.called(name)));
    this.#found.set(`${vorlId} ${name}`, { at: this.#needs.clock.now(), names });
    return names;
  }

  /** Whether several chats have that name: anybody can call a group "Mum". */
  async isShared(vorlId: string, name: string): Promise<boolean> {
    const found = await this.called(vorlId, name);
    return found.filter((other) => sameLetters(other, name)).length > 1;
  }

  /** Throws what would keep that chat from being read. */
  canRead(vorlId: string, chat: string): void {
    this.#assertReady(vorlId);
    if (!normalName(chat)) throw new WhatsAppError('invalid', 'Say which chat, by its exact name.');
    this.#refuseMuted(vorlId, chat);
  }

  /** Throws what would keep that message from going. Answers how long it would have to wait after the last. */
  canSend(vorlId: string, chat: string, message: string): number {
    this.#assertReady(vorlId);
    const { length } = cleanMessage(message);
    if (!normalName(chat))
      throw new WhatsAppError('invalid', 'Say which chat to send to, by its exact name.');
    if (length === 0) throw new WhatsAppError('invalid', "There's no message to send.");
    if (length > MAX_MESSAGE_CHARS) {
      throw new WhatsAppError(
        'invalid',
        'That message is longer than 2,000 characters. Make it shorter, or split it up and send the parts one at a time.',
      );
    }
    this.#refuseMuted(vorlId, chat);
    return sendWait(this.#records.sends(vorlId), this.#needs.clock.now().getTime(), this.#limits);
  }

  /** Opens no chat, so nobody is told that anything was read. */
  async unread(
    vorlId: string,
    asked: Asked & { all?: boolean; keepOpen?: boolean } = {},
  ): Promise<WhatsAppChatRow[]> {
    const { limit, all, keepOpen = true } = asked;
    this.#assertReady(vorlId);
    const jobs = this.#jobsOf(vorlId);
    return jobs.alone(async (signal) => {
      this.#assertReady(vorlId);
      try {
        const rows = await jobs.run('unread', signal, (web) => web.unread(MOST_LISTED, all));
        const chats = rows.filter(({ name }) => !this.#isMuted(vorlId, name));
        this.#openOf(vorlId).noteList(chats);
        return chats.slice(0, sizeOf(limit));
      } finally {
        if (!keepOpen) jobs.closeTab();
      }
    }, asked.signal);
  }

  /** The names of the latest chats, of those that the vorl leaves alone, and of any that a search finds. */
  async latestChats(vorlId: string, name?: string): Promise<string[]> {
    if (!this.offered(vorlId)) return [];
    const rows = await this.unread(vorlId, { all: true, limit: MOST_LISTED });
    const last = this.#found.get(`${vorlId} ${name}`);
    const isFresh = isRecent(HOUR_MS, last?.at, this.#needs.clock.now());
    const found = !name ? [] : isFresh && last ? last.names : await this.called(vorlId, name);
    return [...rows.map((row) => row.name), ...this.#records.settings(vorlId).muted, ...found];
  }

  /** Tells the sender that their messages were read. */
  async readChat(vorlId: string, asked: Asked & { chat: string }): Promise<WhatsAppChatRead> {
    const { chat, limit } = asked;
    this.canRead(vorlId, chat);
    const jobs = this.#jobsOf(vorlId);
    return jobs.alone(async (signal) => {
      this.canRead(vorlId, chat);
      const onName = (name: string) => this.#refuseMuted(vorlId, name);
      const read = await jobs.run('readChat', signal, (web) => web.readChat(chat, MOST_LISTED, onName));
      this.#openOf(vorlId).noteChat(read.chat, read.messages);
      return { ...read, messages: read.messages.slice(-sizeOf(limit)) };
    }, asked.signal);
  }

  /** What stands last in a chat, line by line, after a look at the list. */
  async openIn(vorlId: string, chat: string): Promise<string> {
    await this.unread(vorlId, { all: true, limit: MOST_LISTED }).catch(() => []);
    return this.#openOf(vorlId).textsIn(chat).join('\n');
  }

  /**
   * Fails only while nothing can have gone out: whoever is told of a failure may try again. `beforeSend` may stop it, as on the
   * page.
   */
  async send(vorlId: string, asked: ToSend & { signal?: AbortSignal }): Promise<WhatsAppSent> {
    const message = cleanMessage(asked.message);
    this.canSend(vorlId, asked.chat, message);
    return this.#jobsOf(vorlId).alone(async (signal) => {
      await sleep(this.canSend(vorlId, asked.chat, message), signal);
      const sent = await this.#enter(vorlId, { ...asked, message }, signal);
      this.#needs.log.info('WhatsApp message sent', { vorlId, confirmed: sent.confirmed });
      return sent;
    }, asked.signal);
  }

  /** Opens the tab in the background, for a turn in which it may be used. */
  warm(vorlId: string): void {
    if (this.offered(vorlId) && !this.#needs.signInOpen(vorlId)) this.#jobsOf(vorlId).warm();
  }

  /** Which screen the page shows, and whether all is still there that the vorl needs of it. */
  async check(vorlId: string, caller?: AbortSignal): Promise<WhatsAppCheck> {
    this.#assertReady(vorlId);
    const jobs = this.#jobsOf(vorlId);
    return jobs.alone(async (signal) => {
      this.#assertReady(vorlId);
      const { state, detail, selfCheck } = await jobs
        .run('check', signal, (web) => web.check())
        .catch(unreachable);
      const missing = selfCheck?.missing.filter((what) => !what.endsWith(OPTIONAL)).join(', ');
      const warning = `Signed in, but WhatsApp may have changed its page: ${missing} couldn't be found.`;
      jobs.found({ state, detail: state === 'signed_in' && missing ? warning : detail });
      return { ...jobs.status, selfCheck };
    }, caller);
  }

  forgetVorl(vorlId: string): void {
    this.#jobs.get(vorlId)?.callOff();
    this.#jobs.delete(vorlId);
    this.#open.delete(vorlId);
    this.#records.forget(vorlId);
  }

  stop(): void {
    for (const jobs of this.#jobs.values()) jobs.callOff();
  }

  async #enter(
    vorlId: string,
    { chat, message, asShown, beforeSend: mayStop }: ToSend,
    signal: AbortSignal,
  ): Promise<WhatsAppSent> {
    let shownName = chat;
    let isEntered = false;
    const onName = (name: string) => {
      this.#refuseMuted(vorlId, name);
      shownName = name;
    };
    try {
      return await this.#jobsOf(vorlId).run('send', signal, (web, over) => {
        const beforeSend = (own: string[], last: WhatsAppMessage[]) => {
          over.throwIfAborted();
          this.canSend(vorlId, shownName, message);
          const open = this.#openOf(vorlId);
          const hasChanged = open.hasChanged(chat, last);
          open.noteChat(chat, last);
          if (asShown && hasChanged) throw new WhatsAppError('failed', ANSWERS_MORE);
          mayStop?.(own);
          this.#records.recordSend(vorlId);
          open.noteSent(chat, message);
          isEntered = true;
        };
        return web.send(chat, message, { beforeSend }, onName);
      });
    } catch (error) {
      if (!isEntered) throw error;
      return { confirmed: false, chat: shownName };
    }
  }

  #assertReady(vorlId: string): void {
    const { enabled, allowed, available, signInOpen } = this.view(vorlId);
    if (!enabled) {
      throw new WhatsAppError(
        'off',
        "WhatsApp isn't switched on for this vorl. Your owner can turn it on in Settings → WhatsApp.",
      );
    }
    if (!allowed)
      throw new WhatsAppError(
        'off',
        'A parent has turned the web off on this device, so WhatsApp is off too.',
      );
    if (!available) throw new WhatsAppError('unavailable', NO_BROWSER);
    if (signInOpen) throw new WhatsAppError('sign_in_open', SIGN_IN_OPEN);
  }

  #isMuted(vorlId: string, chat: string): boolean {
    return this.#records.settings(vorlId).muted.some((name) => sameLetters(name, cleanLine(chat, 120)));
  }

  #refuseMuted(vorlId: string, chat: string): void {
    if (!this.#isMuted(vorlId, chat)) return;
    throw new WhatsAppError(
      'muted',
      `Your owner asked me to leave ${named(chat)} alone, so I won't open it or message it.`,
    );
  }

  #openOf(vorlId: string): OpenMessages {
    const open = this.#open.get(vorlId) ?? new OpenMessages();
    this.#open.set(vorlId, open);
    return open;
  }

  #jobsOf(vorlId: string): WhatsAppJobs {
    const jobs = this.#jobs.get(vorlId) ?? new WhatsAppJobs(vorlId, this.#needs);
    this.#jobs.set(vorlId, jobs);
    return jobs;
  }
}

const ANSWERS_MORE =
  "Somebody has written or changed something in that chat, so I didn't send it. Try once more, and your owner is asked with all of it.";

const sizeOf = (limit = 10) => clamp(Math.round(limit), 1, MOST_LISTED);

/** For a check, a page that can't be reached is an answer. */
function unreachable(error: WhatsAppError): PageCheck {
  if (error.problem !== 'unavailable' && error.problem !== 'timeout') throw error;
  return { state: 'unavailable', detail: error.message, selfCheck: null };
}
