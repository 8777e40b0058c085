import type { ChatSummary, EventView, GroupSummary } from '../../../api/views.ts';
import { GROUP_ID } from '../../../core/foundation/vocabulary/group-names.ts';
import type { Message, Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { isPhone } from '../../kit/device/platform.ts';
import { type EventStream, onChanges } from '../events/event-stream.ts';
import { api } from '../requests/api.ts';
import { groupsApi } from '../requests/groups.ts';
import { transport } from '../transport.ts';
import { isArrival, withMessage } from './chat-rows.ts';

export interface ChatLists {
  /** Null until they are loaded. */
  chats: ChatSummary[] | null;
  groups: GroupSummary[];
  /** False while the core can't be heard. */
  connected: boolean;
  /** Why the chats couldn't be loaded. */
  problem: Error | null;
}

export const NO_LISTS: ChatLists = { chats: null, groups: [], connected: true, problem: null };

/** A message that the owner isn't looking at. */
export interface Arrival {
  vorl: Vorl;
  message: Message;
  /** The group that it was said in. */
  group?: GroupSummary;
}

interface ChatFeedOptions {
  changed(lists: ChatLists): void;
  arrived(arrival: Arrival): void;
  /** Whether the owner is looking at a chat. */
  isRead(chatId: string): boolean;
}

const EVENTS: EventView['type'][] = [
  'message.created',
  'message.updated',
  'vorl.updated',
  'vorl.deleted',
  'group.updated',
  'group.deleted',
  'chat.read',
  'approval.created',
  'approval.updated',
];

/** Keeps the rows of the chat list in step with the core. */
export class ChatFeed {
  readonly #options: ChatFeedOptions;
  readonly #stream: EventStream;
  readonly #chats = new ListLoader(() => this.#loadChats());
  readonly #groups = new ListLoader(() => this.#loadGroups());
  #lists = NO_LISTS;

  constructor(options: ChatFeedOptions) {
    this.#options = options;
    this.#stream = transport().events(api.eventsUrl());
    this.#stream.addEventListener('ready', () => {
      this.#set({ connected: true });
      this.refresh();
    });
    this.#stream.onerror = () => this.#set({ connected: false });
    onChanges(this.#stream, EVENTS, (event) => this.#take(event));
    this.refresh();
  }

  close(): void {
    this.#stream.close();
  }

  refresh(): void {
    this.#chats.load();
    this.#groups.load();
  }

  /** The owner has read a vorl's chat. */
  seen(vorlId: string): void {
    this.#change(vorlId, (row) => ({ ...row, unread: 0 }));
    api.markRead(vorlId).catch(showsLater);
  }

  seenGroup(groupId: string): void {
    groupsApi.read(groupId).then(() => this.#groups.load(), showsLater);
  }

  /** Shows a vorl that was just made, so that its chat can open at once. */
  added(vorl: Vorl): void {
    const { chats } = this.#lists;
    this.#chats.changed();
    if (!chats || this.#row(vorl.id)) return;
    this.#set({ chats: [...chats, { vorl, last: null, unread: 0, needsYou: 0, thinking: false }] });
  }

  #take(event: EventView): void {
    switch (event.type) {
      case 'message.created':
        this.#takeMessage(event.vorlId, event.message);
        break;
      case 'message.updated':
        this.#takeChangedMessage(event.vorlId, event.message);
        break;
      case 'vorl.updated':
        this.#change(event.vorlId, (row) => ({ ...row, vorl: event.vorl }));
        this.#groups.load();
        break;
      case 'vorl.deleted':
        this.#chats.changed();
        this.#set({ chats: this.#lists.chats?.filter(({ vorl }) => vorl.id !== event.vorlId) ?? null });
        this.#groups.load();
        break;
      case 'group.updated':
      case 'group.deleted':
        this.#groups.load();
        break;
      case 'chat.read':
        this.#takeRead(event.vorlId);
        break;
      case 'approval.created':
      case 'approval.updated':
        void this.#countNeeds(event.vorlId);
    }
  }

  #takeMessage(chatId: string, message: Message): void {
    const isRead = this.#options.isRead(chatId);
    const group = this.#lists.groups.find(({ group }) => group.id === chatId);
    if (isGroup(chatId)) this.#groups.load();
    else this.#change(chatId, (row) => withMessage(row, message, isRead));
    if (message.kind === 'question') void this.#countNeeds(chatId);

    const vorl = group ? group.members.find(({ id }) => id === message.authorId) : this.#row(chatId)?.vorl;
    if (vorl && isArrival(message) && !isRead) this.#options.arrived({ vorl, message, group });
  }

  #takeChangedMessage(chatId: string, { role, kind, data }: Message): void {
    const isAnswered = role === 'owner' && !data.pending;
    if (isGroup(chatId)) this.#groups.load();
    else if (isAnswered) this.#change(chatId, (row) => ({ ...row, thinking: false }));
    if (kind === 'question') void this.#countNeeds(chatId);
  }

  /** Read in another window or on another device: what came since is counted by the core. */
  #takeRead(chatId: string): void {
    if (isGroup(chatId)) this.#groups.load();
    else if (this.#row(chatId)?.unread) this.#chats.load();
  }

  /** Changes a vorl's row; a vorl without one is new, so all are loaded again. */
  #change(vorlId: string, change: (row: ChatSummary) => ChatSummary): void {
    const old = this.#row(vorlId);
    if (old) this.#chats.changed();
    else this.#chats.load();
    this.#set({ chats: this.#lists.chats?.map((row) => (row === old ? change(row) : row)) ?? null });
  }

  #row = (vorlId: string) => this.#lists.chats?.find(({ vorl }) => vorl.id === vorlId);

  /** Questions and approvals are counted by the core. */
  async #countNeeds(vorlId: string): Promise<void> {
    const chats = await api.chats().catch(() => []);
    const fresh = chats.find(({ vorl }) => vorl.id === vorlId);
    if (fresh) this.#change(vorlId, (row) => ({ ...row, needsYou: fresh.needsYou }));
  }

  async #loadChats(): Promise<void> {
    try {
      const chats = await api.chats();
      const isNews = JSON.stringify(chats) !== JSON.stringify(this.#lists.chats);
      // Unchanged rows are drawn only once.
      this.#set({ ...(isNews && { chats }), problem: null });
    } catch (error) {
      this.#set({ problem: error as Error });
    }
  }

  async #loadGroups(): Promise<void> {
    if (isPhone()) return;
    const groups = await groupsApi.list().catch(() => null);
    if (groups) this.#set({ groups });
  }

  #set(change: Partial<ChatLists>): void {
    this.#lists = { ...this.#lists, ...change };
    this.#options.changed(this.#lists);
  }
}

const isGroup = (chatId: string) => chatId.startsWith(`${GROUP_ID}_`);

/** What failed here shows again as unread, and is tried again when the chat is opened. */
const showsLater = () => {};

/** Loads a list. When it changes on the way, or somebody asks again, it is loaded once more. */
class ListLoader {
  readonly #load: () => Promise<void>;
  #isLoading = false;
  #isStale = false;

  constructor(load: () => Promise<void>) {
    this.#load = load;
  }

  load(): void {
    this.#isStale = true;
    if (!this.#isLoading) void this.#loadUntilFresh();
  }

  changed(): void {
    if (this.#isLoading) this.#isStale = true;
  }

  async #loadUntilFresh(): Promise<void> {
    this.#isLoading = true;
    while (this.#isStale) {
      this.#isStale = false;
      await this.#load();
    }
    this.#isLoading = false;
  }
}
