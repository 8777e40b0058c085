import type { Clock } from './clock.ts';
import { RuntimeError } from './errors.ts';
import type { EventBus } from './events.ts';
import { newId } from './identifiers.ts';
import { isBeingDeleted } from './storage/delete-in-slices.ts';
import type { Store } from './storage/store.ts';
import { truncate } from './text/text.ts';
import type { ActivityData, ActivityType } from './vocabulary/activity.ts';
import type { DataOfKind, GatheredData, MessageKind } from './vocabulary/message-kinds.ts';
import type { Activity, JsonObject, Message, NewMessage, Vorl } from './vocabulary/records.ts';

export interface WritingOptions {
  store: Store;
  bus: EventBus;
  clock: Clock;
  /** Told what a project is doing, for its cards. */
  onProjectActivity: (taskId: string, line: string) => void;
  /** Has the last word on how a vorl's text is shown. */
  shown?: (text: string, taskId?: string | null) => string;
}

/** The one way in which messages, cards and activity are written: stored first, then announced. */
export class Writing {
  readonly #store: Store;
  readonly #bus: EventBus;
  readonly #clock: Clock;
  readonly #onProjectActivity: (taskId: string, line: string) => void;
  /** A vorl's text as its owner is to see it. */
  readonly shown: (text: string, taskId?: string | null) => string;

  constructor({ store, bus, clock, onProjectActivity, shown = (text) => text }: WritingOptions) {
    this.#store = store;
    this.#bus = bus;
    this.#clock = clock;
    this.#onProjectActivity = onProjectActivity;
    this.shown = shown;
  }

  now(): string {
    return this.#clock.now().toISOString();
  }

  /** The time of the next thing in a chat: never before the last one, even after the clock was set back. */
  nowIn(chat: string): string {
    const last = Date.parse(this.#store.lastMomentIn(chat) ?? '');
    const now = this.#clock.now();
    return (now.getTime() < last ? new Date(last + 1) : now).toISOString();
  }

  /** Notes that the owner has seen all that the chat holds; by the chat's own times, whatever the clock says. */
  markRead(chat: string): void {
    if (this.#store.markRead(chat)) this.#bus.emit({ type: 'chat.read', vorlId: chat });
  }

  postMessage<Kind extends MessageKind = 'text'>(input: NewMessage<Kind>): Message<Kind>;
  postMessage(input: NewMessage<MessageKind>): Message {
    const message = this.#newMessage(input);
    this.#store.insertMessage(message);
    this.#bus.emit({ type: 'message.created', vorlId: message.vorlId, message });
    return message;
  }

  /** Shows a notice to whoever is looking, for when nothing can be stored. It is gone with the next reload. */
  showPassingNotice(chat: string, text: string): void {
    const message = this.#newMessage({ vorlId: chat, kind: 'notice', text });
    this.#bus.emit({ type: 'message.created', vorlId: chat, message });
  }

  rewrite(message: Message, text: string): void {
    this.#store.updateMessage({ ...message, text: this.shown(text, message.taskId) });
    this.mergeMessageData(message, {});
  }

  /** Lays the fields over what the message holds by now, not over what the caller read earlier. */
  mergeMessageData<Kind extends MessageKind>(
    message: Message<Kind>,
    fields: Partial<DataOfKind[Kind] & GatheredData>,
  ): Message<Kind>;
  mergeMessageData(message: Message, fields: JsonObject): Message {
    const current = this.#store.getMessage(message.id);
    if (!current) return message;

    const changed = { ...current, data: { ...current.data, ...fields } } as Message;
    this.#store.updateMessage(changed);
    this.#bus.emit({ type: 'message.updated', vorlId: changed.vorlId, message: changed });
    return changed;
  }

  recordActivity(
    vorlId: string,
    taskId: string | null,
    type: ActivityType,
    summary: string,
    data: ActivityData = {},
  ): Activity {
    const activity: Activity = {
      id: newId('act'),
      vorlId,
      taskId,
      type,
      summary: truncate(summary, 500),
      data,
      createdAt: this.now(),
    };
    this.#store.insertActivity(activity);
    this.#bus.emit({ type: 'activity.created', vorlId, activity });
    if (taskId && (type === 'tool' || type === 'progress')) this.#onProjectActivity(taskId, activity.summary);
    return activity;
  }

  /** Says that a vorl's rules, triggers, notes, apps or mail accounts are no longer what a page may show. */
  listsChanged(vorlId: string): void {
    // Its apps end while it goes, and a page would ask for what is no longer there.
    if (!this.#store.getVorl(vorlId) || isBeingDeleted(this.#store, vorlId)) return;
    this.#bus.emit({ type: 'lists.changed', vorlId });
  }

  requireVorl(vorlId: string): Vorl {
    const vorl = this.#store.getVorl(vorlId);
    if (!vorl) throw new RuntimeError('Vorl not found.', 404);
    return vorl;
  }

  #newMessage(input: NewMessage<MessageKind>): Message {
    // A card that asks for something names it as it is.
    const isAsWritten = input.role === 'owner' || input.kind === 'approval';
    const message = {
      id: input.id ?? newId('msg'),
      vorlId: input.vorlId,
      role: input.role ?? 'vorl',
      kind: input.kind ?? 'text',
      text: isAsWritten ? input.text : this.shown(input.text, input.taskId),
      data: input.data ?? {},
      channel: input.channel ?? 'web',
      taskId: input.taskId ?? null,
      createdAt: this.nowIn(input.vorlId),
      ...(input.authorId ? { authorId: input.authorId } : {}),
    };
    return message as Message;
  }
}
