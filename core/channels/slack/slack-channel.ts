import { type Clock, sleep } from '../../foundation/clock.ts';
import type { EventBus, RuntimeEvent } from '../../foundation/events.ts';
import { type Logger, silentLogger } from '../../foundation/logger.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { recordIn } from '../../foundation/text/json.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import type { HoldSocket, SlackApi, SlackSocket } from './slack-api.ts';
import { SlackLink, type SlackUser } from './slack-link.ts';
import { SlackPosts } from './slack-posts.ts';
import { type OwnerActions, SlackRequests } from './slack-requests.ts';
import { slackTrouble } from './slack-trouble.ts';

/** At a stop, what is on its way to Slack has this long to get there. */
const LAST_POSTS_MS = 2000;

export interface SlackChannelOptions {
  runtime: OwnerActions & { store: Store; bus: EventBus; clock: Clock };
  /** With the bot's token. */
  api: SlackApi;
  /** With the app's token. */
  holdSocket: HoldSocket;
  /** Makes pairing unnecessary. */
  ownerUserId?: string | null;
  log?: Logger;
}

export interface SlackStatus {
  connected: boolean;
  team: string | null;
  botUserId: string | null;
  owner: SlackUser | null;
  pairingCode: string | null;
  notify: boolean;
  /** Why the bot can't sign in, or the socket can't be opened, as a sentence for the owner. */
  error: string | null;
}

/** How long to wait before the next socket, after so many in a row couldn't be opened. */
export const reconnectMs = (failures: number): number => Math.min(30_000, 1000 * 2 ** failures);

/** The first vorl in Slack: the owner chats with it there, and decides on its cards. */
export class SlackChannel {
  readonly link: SlackLink;
  readonly #runtime: SlackChannelOptions['runtime'];
  readonly #api: SlackApi;
  readonly #holdSocket: HoldSocket;
  readonly #log: Logger;
  readonly #posts: SlackPosts;
  readonly #requests: SlackRequests;
  readonly #stopping = new AbortController();
  readonly #givenUp = new AbortController();
  #bot: { team: string | null; botUserId: string | null } | null = null;
  #signInError: string | null = null;
  #socketError: string | null = null;
  #connected = false;
  #listening: Promise<void> | undefined;
  #unsubscribe: (() => void) | undefined;

  constructor({ runtime, api, holdSocket, ownerUserId, log = silentLogger }: SlackChannelOptions) {
    this.#runtime = runtime;
    this.#api = { call: (method, body, signal = this.#givenUp.signal) => api.call(method, body, signal) };
    this.#holdSocket = holdSocket;
    this.#log = log;
    this.link = new SlackLink(runtime, ownerUserId);
    const shared = { runtime, api: this.#api, store: runtime.store, link: this.link, log };
    this.#posts = new SlackPosts(shared);
    this.#requests = new SlackRequests({ ...shared, posts: this.#posts });
  }

  /** Connects in the background, and again whenever the connection is lost. */
  start(): void {
    this.link.notifies();
    this.#unsubscribe = this.#runtime.bus.subscribe((event) => this.#forward(event));
    this.#listening = this.#listen();
  }

  /** For good, and within a few seconds whatever Slack does. */
  async stop(): Promise<void> {
    this.#unsubscribe?.();
    this.#stopping.abort();
    const patience = setTimeout(() => this.#givenUp.abort(), LAST_POSTS_MS);
    await Promise.all([this.#listening, this.flush()]);
    clearTimeout(patience);
    this.#givenUp.abort();
  }

  /** Waits until nothing is left to send. */
  flush(): Promise<void> {
    return this.#posts.flush();
  }

  status(): SlackStatus {
    return {
      connected: this.#connected,
      team: this.#bot?.team ?? null,
      botUserId: this.#bot?.botUserId ?? null,
      owner: this.link.owner(),
      pairingCode: this.link.pairingCode(),
      notify: this.link.notifies(),
      error: this.#socketError ?? this.#signInError,
    };
  }

  async #listen(): Promise<void> {
    const { signal } = this.#stopping;
    let failures = 0;
    while (!signal.aborted) {
      if (!this.#bot) await this.#signIn(signal);
      try {
        const onOpen = () => {
          this.#connected = true;
          this.#socketError = null;
        };
        await this.#holdSocket({ onOpen, onMessage: (text, socket) => this.#receive(text, socket) }, signal);
        failures = 0;
      } catch (error) {
        if (signal.aborted) break;
        if (failures === 0) this.#log.warn('slack connection failed', { error: errorMessage(error) });
        this.#socketError = slackTrouble(error, 'SLACK_APP_TOKEN');
        failures++;
      }
      this.#connected = false;
      await sleep(reconnectMs(failures), signal);
    }
  }

  async #signIn(signal: AbortSignal): Promise<void> {
    try {
      const bot = await this.#api.call<{ team: string; user_id: string }>('auth.test', {}, signal);
      this.#bot = { team: bot.team ?? null, botUserId: bot.user_id ?? null };
      this.#signInError = null;
    } catch (error) {
      if (signal.aborted) return;
      const why = slackTrouble(error, 'SLACK_BOT_TOKEN');
      if (why !== this.#signInError) this.#log.warn('slack sign-in failed', { error: errorMessage(error) });
      this.#signInError = why;
    }
  }

  async #receive(text: string, socket: SlackSocket): Promise<void> {
    // Without a receipt, Slack brings it again after the next start.
    if (this.#stopping.signal.aborted) return;
    const { envelope_id, type, payload } = recordIn(text);
    if (envelope_id) socket.send(JSON.stringify({ envelope_id }));
    if (type === 'disconnect') return socket.close();
    try {
      const [vorl] = this.#runtime.store.listVorls();
      if (!vorl) return;
      if (type === 'events_api') await this.#requests.onEvent(vorl, payload, this.#bot?.botUserId ?? null);
      if (type === 'interactive') await this.#requests.onInteraction(vorl, payload);
    } catch (error) {
      this.#log.warn('slack event failed', { error: errorMessage(error) });
    }
  }

  #forward(event: RuntimeEvent): void {
    if ((event.type !== 'message.created' && event.type !== 'message.updated') || event.synced) return;
    const [vorl] = this.#runtime.store.listVorls();
    if (vorl?.id !== event.vorlId) return;
    if (event.type === 'message.created') this.#posts.deliver(vorl, event.message);
    else this.#posts.update(vorl, event.message);
  }
}
