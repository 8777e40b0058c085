import { whyNoAnswer } from '../../brains/chat/brain-trouble.ts';
import type { RuntimeContext } from '../../brains/context.ts';
import { type GroupTurnResult, runGroupTurn } from '../../brains/groups/group-turn.ts';
import { rosterOf, type Seat, seatOf } from '../../brains/groups/roster.ts';
import { followUps, turnCap } from '../../brains/groups/turn-plan.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import {
  spokenTo,
  type TurnHistoryEntry,
  type TurnState,
  turnsOf,
} from '../../foundation/vocabulary/group-names.ts';
import type { DataOfKind } from '../../foundation/vocabulary/message-kinds.ts';
import type { Group, Message } from '../../foundation/vocabulary/records.ts';
import type { Writing } from '../../foundation/writing.ts';
import type { RuntimeState } from '../ground/state.ts';
import { quoteOf } from '../talk/quotes.ts';

const NOBODY_ANSWERED = 'Nobody had an answer to that. Say it in other words, or ask one of them by name.';

export interface GroupRoundOptions {
  store: Store;
  log: Logger;
  state: RuntimeState;
  writing: Writing;
  context: RuntimeContext;
}

/**
 * Lets the members of a group answer their owner, one after the other, and then those whom another member spoke to.
 * Each step is stored with the owner's newest message, so that a round that was cut off goes on where it stopped.
 */
export class GroupRound {
  readonly #needs: GroupRoundOptions;
  readonly #state: RuntimeState;
  readonly #writing: Writing;
  readonly #groupId: string;
  /** What the owner wrote, oldest first. */
  readonly #messages: Message[];
  #turns: Record<string, TurnState>;
  readonly #history: TurnHistoryEntry[];
  #round: 1 | 2;
  /** What came of each turn that left no words. */
  readonly #wordless: GroupTurnResult[] = [];

  constructor(options: GroupRoundOptions, groupId: string, asked: Message[]) {
    // As they are stored by now: an earlier round may have been cut off.
    const messages = asked.map((message) => options.store.getMessage(message.id) ?? message);
    const data = messages.at(-1)?.data ?? {};
    this.#needs = options;
    this.#state = options.state;
    this.#writing = options.writing;
    this.#groupId = groupId;
    this.#messages = messages;
    this.#turns = { ...turnsStillOwed(messages.slice(0, -1)), ...turnsOf(data) };
    this.#history = Array.isArray(data.history) ? [...data.history] : [];
    this.#round = data.round === 2 ? 2 : 1;
  }

  /** Answers whether the round is over. One whose brain has gone isn't, when it will be asked again. */
  async run(signal: AbortSignal, willAskAgain: () => Promise<boolean>): Promise<boolean> {
    try {
      for (let next = this.#next(signal); next; next = this.#next(signal)) await this.#giveTurn(next, signal);
      this.#tellIfNobodyAnswered(signal);
    } catch (error) {
      const comesAgain = !signal.aborted && (await willAskAgain());
      if (comesAgain && !signal.aborted) return false;
      if (!signal.aborted) this.#cantThink(error);
    }
    // What a stop cut off stays pending, so that the next start goes on with it.
    if (!this.#state.stopping.signal.aborted) this.#end();
    return true;
  }

  /** The member whose turn it is; null when the round is over, also because the owner wrote again. */
  #next(signal: AbortSignal): string | null {
    const group = this.#needs.store.getGroup(this.#groupId);
    if (!group || signal.aborted || this.#state.pendingOwner.has(this.#groupId)) return null;
    const room = turnCap(group.members.length) - this.#history.length;
    if (room <= 0) return null;
    return this.#waiting() ?? (this.#round === 1 ? this.#beginSecond(group, room) : null);
  }

  #waiting(): string | null {
    return Object.keys(this.#turns).find((vorlId) => isOpen(this.#turns[vorlId])) ?? null;
  }

  /** Gives a turn to those whom another member spoke to; there is no third round. */
  #beginSecond(group: Group, room: number): string | null {
    const active = rosterOf(this.#needs.store, group).filter(({ vorl }) => vorl.status === 'active');
    const asked = followUps(
      this.#history,
      active.map(({ vorlId }) => vorlId),
      room,
    );
    if (asked.length === 0) return null;
    this.#round = 2;
    this.#save(Object.fromEntries(asked.map(({ vorlId }) => [vorlId, 'queued'])));
    return this.#waiting();
  }

  async #giveTurn(vorlId: string, signal: AbortSignal): Promise<void> {
    const seat = this.#seatOf(vorlId);
    const isHere = seat?.vorl.status === 'active' && !this.#state.removing.has(vorlId);
    const messages = this.#messages.filter(({ createdAt }) => seat && createdAt >= seat.joinedAt);
    const question = this.#round === 2 ? this.#questionTo(vorlId) : null;
    if (!isHere || (this.#round === 1 ? messages.length === 0 : !question)) {
      return this.#save({ [vorlId]: 'passed' });
    }

    this.#save({ [vorlId]: 'typing' });
    const result = await this.#untilItLeaves(seat, signal, (signal) =>
      runGroupTurn(this.#needs.context, {
        seat,
        messages,
        followUp: question && {
          from: seat.roster.find((member) => member.vorlId === question.authorId)?.label ?? 'Someone',
          text: question.text,
        },
        signal,
        say: (text, data) => this.#say(vorlId, question, text, data),
      }),
    );
    if (result === 'said') return;
    this.#wordless.push(result);
    this.#history.push({ by: vorlId, said: false, to: [] });
    this.#save({ [vorlId]: 'passed' });
  }

  /** Runs a turn that ends early, without a word, when its member is removed. */
  async #untilItLeaves(
    { group, vorl }: Seat,
    signal: AbortSignal,
    turn: (signal: AbortSignal) => Promise<GroupTurnResult>,
  ): Promise<GroupTurnResult> {
    const key = `${group.id}:${vorl.id}`;
    const leaving = new AbortController();
    this.#state.groupTurns.set(key, leaving);
    try {
      return await turn(AbortSignal.any([signal, leaving.signal]));
    } catch (error) {
      if (leaving.signal.aborted) return 'quiet';
      throw error;
    } finally {
      this.#state.groupTurns.delete(key);
    }
  }

  #seatOf(vorlId: string): Seat | null {
    const { store } = this.#needs;
    const group = store.getGroup(this.#groupId);
    return group && seatOf(store, group, vorlId);
  }

  /** What another member said to this one and it hasn't answered yet. */
  #questionTo(vorlId: string): Message | null {
    const [asked] = followUps(this.#history, [vorlId], 1);
    const messageId = asked && this.#history[asked.at]?.msg;
    return messageId ? this.#needs.store.getMessage(messageId) : null;
  }

  /** Nobody ever sees the reply without its turn being done, or the other way round. */
  #say(vorlId: string, question: Message | null, text: string, data: DataOfKind['text']): Message | null {
    const { store } = this.#needs;
    const seat = this.#seatOf(vorlId);
    if (!seat) return null;
    const { label, roster } = seat;
    return store.transaction(() => {
      const message = this.#writing.postMessage({
        vorlId: this.#groupId,
        authorId: vorlId,
        text,
        data: { ...data, authorName: label, replyTo: question ? quoteOf(question) : undefined },
      });
      this.#history.push({ by: vorlId, said: true, msg: message.id, to: spokenTo(text, roster) });
      this.#save({ [vorlId]: 'done' });
      return message;
    });
  }

  #save(turns: Record<string, TurnState>): void {
    this.#turns = { ...this.#turns, ...turns };
    const latest = this.#messages.at(-1);
    if (!latest) return;
    const progress = { turns: this.#turns, history: this.#history, round: this.#round };
    this.#writing.mergeMessageData(latest, progress);
  }

  /** Silence that every member chose is an answer too, but not to a question. */
  #tellIfNobodyAnswered(signal: AbortSignal): void {
    const isCutShort = signal.aborted || this.#state.pendingOwner.has(this.#groupId);
    if (isCutShort || this.#wordless.length === 0 || this.#history.some(({ said }) => said)) return;
    const wasAsked = this.#messages.some(({ text }) => text.includes('?'));
    if (!wasAsked && !this.#wordless.includes('nothing')) return;
    this.#writing.postMessage({ vorlId: this.#groupId, kind: 'notice', text: NOBODY_ANSWERED });
  }

  #cantThink(error: unknown): void {
    const { store, log } = this.#needs;
    log.error('group turn failed', { groupId: this.#groupId, error: errorMessage(error) });
    if (!store.getGroup(this.#groupId)) return;
    const text = `The group can't think right now: ${whyNoAnswer(error)}`;
    this.#writing.postMessage({ vorlId: this.#groupId, kind: 'notice', text });
  }

  /** Members that still waited have passed, unless they had spoken before. */
  #end(): void {
    const spoke = new Set(this.#history.filter(({ said }) => said).map(({ by }) => by));
    for (const { id } of this.#messages) {
      const message = this.#needs.store.getMessage(id);
      if (message?.data.pending !== true) continue;
      const turns = Object.entries(turnsOf(message.data)).map(([vorlId, state]) => [
        vorlId,
        isOpen(state) ? (spoke.has(vorlId) ? 'done' : 'passed') : state,
      ]);
      this.#writing.mergeMessageData(message, { pending: false, turns: Object.fromEntries(turns) });
    }
  }
}

function isOpen(state: TurnState | undefined): boolean {
  return state === 'queued' || state === 'typing';
}

/** Whom earlier messages ask by name: a newer message to somebody else doesn't take their turn away. */
function turnsStillOwed(messages: Message[]): Record<string, TurnState> {
  const asked = messages.flatMap(({ data }) => {
    const turns = turnsOf(data);
    const mentions: string[] = Array.isArray(data.mentions) ? data.mentions : [];
    return mentions.filter((vorlId) => isOpen(turns[vorlId]));
  });
  return Object.fromEntries(asked.map((vorlId) => [vorlId, 'queued']));
}
