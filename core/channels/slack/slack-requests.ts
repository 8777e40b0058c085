/*
 * Turns Slack's message events and button presses into calls on the runtime, once the sender is
 * known to be the linked owner. A message is parsed, dropped if it was heard before, and freed of
 * Slack's markup; then it pairs, is refused, answers a question or goes on as chat. A press runs
 * through a table of buttons keyed by action id. The owner is looked up anew for each message or
 * press, so pairing and unpairing take effect at once. Replies are queued in the shared posts,
 * while the list of heard messages lives in the store.
 */
import { z } from 'zod';
import type { Logger } from '../../foundation/logger.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { recordIn } from '../../foundation/text/json.ts';
import { areShort, quotingPasted } from '../../foundation/text/pasted.ts';
import { errorMessage, truncate } from '../../foundation/text/text.ts';
import type { Vorl } from '../../foundation/vocabulary/records.ts';
import type { OwnerChoices } from '../inbox/owner-choices.ts';
import type { SlackApi } from './slack-api.ts';
import type { SlackLink } from './slack-link.ts';
import { chatChannelOf, type SlackPlace, type SlackPosts } from './slack-posts.ts';
import { escaped, fromSlackText } from './slack-text.ts';

/** So many of the latest messages are known again when Slack delivers them once more. */
const REMEMBERED = 200;

/** What a person wrote: no bot's message, and no edit, join or the like. */
const written = z.object({
  type: z.enum(['message', 'app_mention']),
  channel: z.string(),
  channel_type: z.string().optional(),
  user: z.string(),
  text: z.string().default(''),
  ts: z.string(),
  thread_ts: z.string().optional(),
  bot_id: z.null().optional(),
  subtype: z.enum(['file_share', 'me_message', 'thread_broadcast']).nullish(),
  files: z.array(z.object({ name: z.string().nullish() })).default([]),
});
/**
 * The shape after parsing: `text` and `files` are there even when Slack left them out.
 */
type Written = z.output<typeof written>;

const messageEvent = z.object({ event: written });

const buttonPress = z.object({
  type: z.literal('block_actions'),
  user: z.object({ id: z.string() }),
  actions: z.array(z.object({ action_id: z.string(), value: z.string().default('') })),
});

/** What the owner can ask of Kelvo from Slack. */
export interface OwnerActions {
  conversations: { send(vorlId: string, text: string, channel: string): unknown };
  /**
   * False means that the words weren't taken as an answer, and `#onDirectMessage` then passes them
   * on as chat.
   */
  waitingCalls: { answerQuestion(questionId: string, answer: string, vorlId: string): boolean };
  approvals: { decide(approvalId: string, decision: 'approve' | 'deny' | 'done' | 'skip'): unknown };
  suggestions: { accept(messageId: string): unknown; dismiss(messageId: string): unknown };
  inbox: { choices: Pick<OwnerChoices, 'reply' | 'decide'> };
}

type Button = (runtime: OwnerActions, press: { id: string; answer: string; vorlId: string }) => unknown;

/**
 * No key may end in an underscore and digits, since `onInteraction` cuts such an ending off before
 * it looks here.
 */
const BUTTONS = new Map<string, Button>([
  ['kelvo_approve', (runtime, { id }) => runtime.approvals.decide(id, 'approve')],
  ['kelvo_deny', (runtime, { id }) => runtime.approvals.decide(id, 'deny')],
  ['kelvo_done', (runtime, { id }) => runtime.approvals.decide(id, 'done')],
  ['kelvo_skip', (runtime, { id }) => runtime.approvals.decide(id, 'skip')],
  [
    'kelvo_answer',
    (runtime, { id, answer, vorlId }) => runtime.waitingCalls.answerQuestion(id, answer, vorlId),
  ],
  ['kelvo_accept', (runtime, { id }) => runtime.suggestions.accept(id)],
  ['kelvo_dismiss', (runtime, { id }) => runtime.suggestions.dismiss(id)],
  ['kelvo_flag_reply', ({ inbox }, { id, vorlId }) => inbox.choices.reply(vorlId, id)],
  ['kelvo_flag_skip', ({ inbox }, { id, vorlId }) => inbox.choices.decide(vorlId, id, 'not_important')],
]);

export interface SlackRequestsOptions {
  runtime: OwnerActions;
  api: SlackApi;
  store: Store;
  link: SlackLink;
  posts: SlackPosts;
  log: Logger;
}

/** What people write and press in Slack. Only the owner's reaches the vorl. */
export class SlackRequests {
  readonly #needs: SlackRequestsOptions;

  constructor(options: SlackRequestsOptions) {
    this.#needs = options;
  }

  async onEvent(vorl: Vorl, payload: unknown, botUserId: string | null): Promise<void> {
    const event = messageEvent.safeParse(payload).data?.event;
    // A mention can come as a channel's message too, which mustn't pass for its first delivery.
    const isForTheVorl = event?.type === 'app_mention' || event?.channel_type === 'im';
    // `#isNew` also records the message, so it has to come after the test of where the message
    // belongs. The record is made before any handling: a message whose handling fails isn't tried
    // again when Slack repeats it.
    if (!isForTheVorl || !this.#isNew(event)) return;
    const message = { ...event, text: fromSlackText(event.text, botUserId) };
    if (event.type === 'app_mention') this.#onMention(vorl, message);
    else await this.#onDirectMessage(vorl, message);
  }

  async onInteraction(vorl: Vorl, payload: unknown): Promise<void> {
    const { runtime, link, log } = this.#needs;
    const press = buttonPress.safeParse(payload).data;
    // Without an owner the right side is undefined, which no user id equals, so nobody's press
    // counts.
    if (!press || press.user.id !== link.owner()?.id) return;
    for (const { action_id: action, value } of press.actions) {
      const { id, answer = '' } = recordIn(value);
      if (typeof id !== 'string') continue;
      // Caught for each action by itself, so that one that fails doesn't keep the rest of the same
      // press from running.
      try {
        // Several buttons of a kind can stand in one message under numbered ids: "kelvo_answer_2"
        // finds "kelvo_answer". An unknown action finds nothing and does nothing.
        const button = BUTTONS.get(action.replace(/_\d+$/, ''));
        await button?.(runtime, { id, answer: String(answer), vorlId: vorl.id });
      } catch (error) {
        log.info('slack action skipped', { action, error: errorMessage(error) });
      }
    }
  }

  async #onDirectMessage(vorl: Vorl, message: Written): Promise<void> {
    const { runtime, link, posts } = this.#needs;
    const { channel, user, text, thread_ts: thread } = message;
    const owner = link.owner();
    // While nobody is linked, each direct message counts as an attempt to pair, and none reaches
    // the runtime.
    if (!owner) return this.#pair(vorl, message);
    if (user !== owner.id) {
      const refusal = `Hi! I'm ${vorl.name}, ${owner.name}'s assistant. I can only take requests from them.`;
      return posts.say(vorl, { channel, thread }, escaped(refusal));
    }

    // Kept before the message is handled, so that later cards go to this conversation without
    // asking Slack to open one.
    link.keepConversation(user, channel);
    const questionId = posts.questionOf({ channel, thread });
    // A longer answer may be what somebody else wrote.
    const answer = areShort([text]) ? text : quotingPasted(text, [[0, text.length]]);
    // The call comes last because it has an effect: it is made only for a reply in a question's
    // thread that has words. If it returns false, the message goes on below as ordinary chat.
    if (questionId && answer && runtime.waitingCalls.answerQuestion(questionId, answer, vorl.id))
      return this.#tellOfFiles(vorl, message, { channel, thread });
    // The thread is left out on purpose: what is written in any thread here joins the one chat of
    // this conversation, and its answer appears outside the thread.
    this.#passOn(vorl, message, { channel });
  }

  #onMention(vorl: Vorl, message: Written): void {
    const { link, posts } = this.#needs;
    // A mention outside a thread takes its own `ts` as the thread, so the answer starts one below
    // it; a mention inside a thread stays there.
    const { channel, user, ts, thread_ts: thread = ts } = message;
    const owner = link.owner();
    if (user === owner?.id) {
      this.#passOn(vorl, message, { channel, thread });
      return;
    }
    const refusal = `I'm ${vorl.name}, ${owner?.name ?? 'someone'}'s assistant — I can only take requests from them.`;
    posts.say(vorl, { channel, thread }, escaped(refusal));
  }

  #passOn(vorl: Vorl, message: Written, place: SlackPlace): void {
    // Queued before the runtime gets the message, so this notice stands in Slack ahead of any
    // answer.
    this.#tellOfFiles(vorl, message, place);
    // Without the files' names: somebody else may have chosen them, and these are the owner's words.
    const note = message.files.length > 0 ? "\n\n[With files in Slack, which you can't open]" : '';
    // Files without words send nothing to the vorl, as the notice above has already answered them.
    if (message.text || !note)
      this.#needs.runtime.conversations.send(vorl.id, message.text + note, chatChannelOf(place));
  }

  #tellOfFiles(vorl: Vorl, { files }: Written, place: SlackPlace): void {
    if (files.length === 0) return;
    const names = files.map(({ name }) => (name ? `“${truncate(name, 80)}”` : 'a file')).join(', ');
    const words = `I can't open files that are sent in Slack, so I haven't seen ${names}. Send them to me in Kelvo.`;
    this.#needs.posts.say(vorl, place, escaped(words));
  }

  async #pair(vorl: Vorl, { channel, user, text, thread_ts: thread }: Written): Promise<void> {
    const { link, posts } = this.#needs;
    const say = (words: string) => posts.say(vorl, { channel, thread }, escaped(words));
    // Asking has an effect: a wrong text of six digits is counted, and the fifth closes the code.
    // So ask once for each message.
    if (!link.isPairingCode(text)) {
      return say(
        `Hi! I'm ${vorl.name}. To connect, open Kelvo → Settings → Slack and send me the code shown there.`,
      );
    }

    // The code is spent before Slack is asked for the name: meanwhile nobody else can use it.
    link.pair({ id: user, name: user }, channel);
    const name = await this.#nameOf(user);
    // While Slack was asked for the name, the owner may have been unpaired or replaced. Pairing
    // again would undo that.
    if (link.owner()?.id !== user) return;
    link.pair({ id: user, name }, channel);
    say(
      `Hi ${name}! We're connected. Message me here anytime — I'll send you approvals and updates here too.`,
    );
  }

  async #nameOf(userId: string): Promise<string> {
    type Person = { name?: string; profile?: { display_name?: string; real_name?: string } };
    try {
      const { user } = await this.#needs.api.call<{ user: Person }>('users.info', { user: userId });
      // Slack gives an empty string for a display name that isn't set, so `||` is needed here:
      // `??` would stop at the empty one.
      return user?.profile?.display_name || user?.profile?.real_name || user?.name || userId;
    } catch {
      // The name is only for show, so a failed lookup falls back to the id and pairing still
      // completes.
      return userId;
    }
  }

  /** Slack delivers again what it saw no receipt for, also after Kelvo's next start. */
  #isNew({ channel, ts }: Written): boolean {
    const { store } = this.#needs;
    const known = store.getKv('slack.heard')?.split(' ') ?? [];
    const id = `${channel}:${ts}`;
    if (known.includes(id)) return false;
    // Ids are joined by spaces, as neither a channel nor a `ts` holds one: "C1:1.2 C1:1.3". With
    // 200 known, a new one pushes out the oldest, which would then pass for new.
    store.setKv('slack.heard', [...known, id].slice(-REMEMBERED).join(' '));
    return true;
  }
}
