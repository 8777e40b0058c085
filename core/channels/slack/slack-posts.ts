import type { Logger } from '../../foundation/logger.ts';
import { ROW_KEYS } from '../../foundation/storage/row-keys.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import { slackChannel } from '../../foundation/vocabulary/channels.ts';
import type { Message, Vorl } from '../../foundation/vocabulary/records.ts';
import type { SlackApi } from './slack-api.ts';
import { slackCardMessage } from './slack-cards.ts';
import type { SlackLink } from './slack-link.ts';
import { cardsToMrkdwn, toMrkdwn } from './slack-text.ts';

/** A conversation in Slack, or a thread in it. */
export interface SlackPlace {
  channel: string;
  thread?: string;
}

export interface SlackPostsOptions {
  api: SlackApi;
  store: Store;
  link: SlackLink;
  log: Logger;
}

/** What a chat message from that place has for its channel. */
export const chatChannelOf = ({ channel, thread }: SlackPlace): string =>
  slackChannel(thread ? `${channel}:${thread}` : channel);

function placeOf(chatChannel: string): SlackPlace | null {
  const [kind, channel, thread] = chatChannel.split(':');
  return kind === 'slack' && channel ? { channel, thread } : null;
}

/** All that goes to Slack, one thing at a time and in its order. What fails holds up nothing after it. */
export class SlackPosts {
  readonly #needs: SlackPostsOptions;
  #last: Promise<unknown> = Promise.resolve();

  constructor(options: SlackPostsOptions) {
    this.#needs = options;
  }

  say(vorl: Vorl, place: SlackPlace, mrkdwn: string): void {
    this.#inTurn(() => this.#post(vorl, place, { text: mrkdwn }));
  }

  /** An answer goes to where it was asked for, a card to the owner. */
  deliver(vorl: Vorl, message: Message): void {
    const { role, kind, text } = message;
    const place = role === 'vorl' && placeOf(message.channel);
    if (place && (kind === 'text' || kind === 'cards' || kind === 'notice')) {
      const answer = kind === 'cards' ? cardsToMrkdwn(message) : toMrkdwn(text);
      if (answer.trim()) this.say(vorl, place, answer);
    } else {
      this.#inTurn(() => this.#postCard(vorl, message));
    }
  }

  /** Lets a card that stands in Slack follow the chat's, but none that an earlier owner could read. */
  update(vorl: Vorl, message: Message): void {
    const { api, store, link } = this.#needs;
    this.#inTurn(async () => {
      const { channel, ts } = store.getKvRecord(ROW_KEYS.slackPost + message.id);
      const isOwners = channel === link.conversationWith(link.owner()?.id ?? '');
      const card = isOwners && slackCardMessage(vorl, message);
      if (card) await api.call('chat.update', { channel, ts, ...card });
    });
  }

  /** The id of the question whose post began that thread. */
  questionOf({ channel, thread }: SlackPlace): string | null {
    return thread ? this.#needs.store.getKv(`${ROW_KEYS.slackThread}${channel}.${thread}`) : null;
  }

  /** Waits until nothing is left to send. */
  async flush(): Promise<void> {
    for (let awaited: unknown; awaited !== this.#last; await awaited) awaited = this.#last;
  }

  async #postCard(vorl: Vorl, message: Message): Promise<void> {
    const { store, link } = this.#needs;
    const card = link.notifies() && slackCardMessage(vorl, message);
    const conversation = card && (await this.#ownersConversation());
    if (!card || !conversation) return;
    const { channel = conversation, ts } = await this.#post(vorl, { channel: conversation }, card);
    store.setKvJson(ROW_KEYS.slackPost + message.id, { channel, ts });
    if (message.kind === 'question') store.setKv(`${ROW_KEYS.slackThread}${channel}.${ts}`, message.id);
  }

  async #ownersConversation(): Promise<string | null> {
    const { api, link } = this.#needs;
    const owner = link.owner();
    if (!owner) return null;
    const known = link.conversationWith(owner.id);
    if (known) return known;
    const { channel } = await api.call<{ channel: { id?: string } }>('conversations.open', {
      users: owner.id,
    });
    if (channel?.id) link.keepConversation(owner.id, channel.id);
    return channel?.id ?? null;
  }

  #post({ name }: Vorl, { channel, thread }: SlackPlace, content: object) {
    // For a preview Slack would fetch each link, with whatever its address says.
    const bare = { unfurl_links: false, unfurl_media: false };
    const body = { channel, thread_ts: thread, username: name, ...bare, ...content };
    return this.#needs.api.call<{ channel: string; ts: string }>('chat.postMessage', body);
  }

  #inTurn(step: () => Promise<unknown>): void {
    this.#last = this.#last
      .then(step)
      .catch((error) => this.#needs.log.warn('slack delivery failed', { error: errorMessage(error) }));
  }
}
