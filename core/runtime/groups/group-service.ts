/*
 * Keeps group chats between one owner and several vorls, from membership and settings to starting
 * the rounds in which the members answer. A message taken by `send` is stored, handed to the
 * shared `RuntimeState`, and picked up by `#answer`, which starts a `GroupRound` when none runs
 * for that group; `recover` brings stored pending messages into the same path. `pendingOwner` and
 * `conversations` in that state, both keyed by group id, decide whether a round may begin. Changes
 * to a group are written first and announced on the bus afterwards, with the group's id in the
 * field `vorlId`.
 */
import type { RuntimeContext } from '../../brains/context.ts';
import { compactGroupSession, groupCompactionDue } from '../../brains/groups/group-session.ts';
import { rosterOf, seatOf } from '../../brains/groups/roster.ts';
import { whoAnswers, whoIsPaused } from '../../brains/groups/who-answers.ts';
import type { CompactionOutcome } from '../../brains/sessions/compaction.ts';
import { RuntimeError } from '../../foundation/errors.ts';
import type { EventBus } from '../../foundation/events.ts';
import { newId } from '../../foundation/identifiers.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { Service } from '../../foundation/service.ts';
import { deleteForGood, isBeingDeleted } from '../../foundation/storage/delete-in-slices.ts';
import type { Store } from '../../foundation/storage/store.ts';
import type { Vault } from '../../foundation/storage/vault.ts';
import { trimmed } from '../../foundation/text/pasted.ts';
import { looksLikePassword, PASSWORD_WARNING } from '../../foundation/text/sensitive-data.ts';
import { collapseSpaces, errorMessage, truncate } from '../../foundation/text/text.ts';
import {
  GROUP_ID,
  GROUP_REPLY_MODES,
  MAX_GROUP_MEMBERS,
  MIN_GROUP_MEMBERS,
} from '../../foundation/vocabulary/group-names.ts';
import { LONGEST_MESSAGE, type Span } from '../../foundation/vocabulary/message-data.ts';
import type { DataOfKind } from '../../foundation/vocabulary/message-kinds.ts';
import type { Group, Message, Vorl } from '../../foundation/vocabulary/records.ts';
import type { Writing } from '../../foundation/writing.ts';
import type { BrainWait } from '../ground/brain-wait.ts';
import type { RuntimeState } from '../ground/state.ts';
import { quoteFrom } from '../talk/quotes.ts';
import { GroupRound } from './group-round.ts';
import type { GroupSummary } from './group-summary.ts';
import { groupSummary } from './group-summary.ts';

/**
 * Counted per owner before a new group is inserted: with 29 groups the next one is made, with 30
 * it is refused.
 */
const MAX_GROUPS = 30;

export interface GroupServiceOptions {
  store: Store;
  bus: EventBus;
  log: Logger;
  state: RuntimeState;
  brainWait: BrainWait;
  writing: Writing;
  vault: Vault;
  context: RuntimeContext;
  /**
   * Runs synchronously inside the transaction of `send`, after the message is stored and before
   * any notice is posted.
   */
  play: { onOwnerMessage(message: Message): void };
}

/** Chats in which the owner talks with several of their vorls at once. */
export class GroupService implements Service {
  /**
   * Kept whole besides the fields below, because `#answer` passes the full set of options on to
   * `GroupRound`.
   */
  readonly #needs: GroupServiceOptions;
  readonly #store: Store;
  readonly #state: RuntimeState;
  readonly #writing: Writing;

  constructor(options: GroupServiceOptions) {
    this.#needs = options;
    this.#store = options.store;
    this.#state = options.state;
    this.#writing = options.writing;
  }

  summaries(ownerId: string): GroupSummary[] {
    return this.#store.listGroups(ownerId).map((group) => this.#summaryOf(group));
  }

  /**
   * An unknown id gives null here, while the methods that go through `#require` throw a 404.
   */
  summary(groupId: string): GroupSummary | null {
    const group = this.#store.getGroup(groupId);
    return group && this.#summaryOf(group);
  }

  markRead(groupId: string): GroupSummary {
    const group = this.#require(groupId);
    // Has to come before the summary, which counts the unread messages from the read position in
    // the store at that moment.
    this.#writing.markRead(groupId);
    return this.#summaryOf(group);
  }

  create(ownerId: string, vorlIds: string[], name = ''): Group {
    if (!this.#store.getOwner(ownerId)) throw new RuntimeError('Owner not found.', 404);
    // Duplicates go before the members are counted, so one vorl given twice counts once. The first
    // mention sets the order: ['b', 'a', 'b'] puts b at position 0 and a at 1.
    const members = [...new Set(vorlIds)];
    if (members.length < MIN_GROUP_MEMBERS || members.length > MAX_GROUP_MEMBERS) {
      throw new RuntimeError('A group needs 2 to 5 vorls.');
    }
    for (const vorlId of members) this.#requireVorlOf(ownerId, vorlId);
    if (this.#store.listGroups(ownerId).length >= MAX_GROUPS) {
      throw new RuntimeError("That's plenty of groups!", 409);
    }

    const now = this.#writing.now();
    const group: Group = {
      id: newId(GROUP_ID),
      ownerId,
      name: cleanGroupName(name),
      replyMode: 'all',
      members: members.map((vorlId, position) => ({ vorlId, position, joinedAt: now })),
      createdAt: now,
      updatedAt: now,
    };
    this.#store.insertGroup(group);
    return this.#announced(group.id);
  }

  /**
   * An argument left undefined keeps the stored value. Both are settled before the store is
   * written, so an unknown reply mode leaves the name as it was too.
   */
  update(groupId: string, name?: string, replyMode?: string): Group {
    const group = this.#require(groupId);
    const mode = GROUP_REPLY_MODES.find((known) => known === (replyMode ?? group.replyMode));
    if (!mode) throw new RuntimeError('Unknown way of answering.');
    this.#store.updateGroup({
      ...group,
      name: name === undefined ? group.name : cleanGroupName(name),
      replyMode: mode,
      updatedAt: this.#writing.now(),
    });
    return this.#announced(groupId);
  }

  addMember(groupId: string, vorlId: string): Group {
    const group = this.#require(groupId);
    const { name } = this.#requireVorlOf(group.ownerId, vorlId);
    // Asked before the size, so that a vorl already sitting in a full group is reported as a
    // member and not as one too many.
    if (group.members.some((member) => member.vorlId === vorlId)) {
      throw new RuntimeError(`${name} is already in this group.`, 409);
    }
    if (group.members.length >= MAX_GROUP_MEMBERS) {
      throw new RuntimeError('A group holds up to 5 vorls.', 409);
    }
    // One past the highest position, not the number of members: after a removal that leaves
    // positions 0 and 2, the count would give 2 a second time, while this gives 3. The -1 makes an
    // empty list start at 0.
    const position = Math.max(-1, ...group.members.map((member) => member.position)) + 1;
    this.#store.transaction(() => {
      this.#store.addGroupMember(groupId, { vorlId, position, joinedAt: this.#writing.nowIn(groupId) });
      this.#store.updateGroup({ ...group, updatedAt: this.#writing.now() });
      this.#notice(groupId, `${name} joined the group.`, { event: 'joined', vorlId });
    });
    return this.#announced(groupId);
  }

  removeMember(groupId: string, vorlId: string): Group {
    const group = this.#require(groupId);
    if (!group.members.some((member) => member.vorlId === vorlId)) {
      throw new RuntimeError("That vorl isn't in this group.", 404);
    }
    // A group already at the minimum can't shrink, hence `<=`: the check looks at the size before
    // the removal.
    if (group.members.length <= MIN_GROUP_MEMBERS) {
      throw new RuntimeError('A group needs at least 2 vorls. Delete the group instead.', 409);
    }
    // Comes after the checks, so a refused removal stops nothing, and before the member is taken
    // out of the store.
    this.#state.stopInGroups(vorlId, groupId);
    const vorl = this.#store.getVorl(vorlId);
    this.#store.transaction(() => {
      this.#store.removeGroupMember(groupId, vorlId);
      this.#store.updateGroup({ ...group, updatedAt: this.#writing.now() });
      // The member is removed even if its vorl no longer exists; then there is no name to put into
      // a notice, and none is posted.
      if (vorl) this.#notice(groupId, `${vorl.name} left the group.`, { event: 'left', vorlId });
    });
    return this.#announced(groupId);
  }

  /** Deletes the group with all that was said in it. */
  async delete(groupId: string): Promise<void> {
    this.#require(groupId);
    await deleteForGood(this.#store, groupId, {
      endWork: () => this.forget(groupId),
      deleteRest: () => this.#store.deleteGroupCascade(groupId),
    });
    // Sent only once the deletion has been awaited; if that fails, the error reaches the caller
    // and no event goes out.
    this.#needs.bus.emit({ type: 'group.deleted', vorlId: groupId });
  }

  /** Ends the group's round, and what still waits for one. */
  async forget(groupId: string): Promise<void> {
    const { pendingOwner, conversations } = this.#state;
    pendingOwner.delete(groupId);
    this.#stopSideJobs(groupId);
    // The owner may have written while the round came to its end, and so begun another.
    for (let round = conversations.get(groupId); round; round = conversations.get(groupId)) {
      round.controller.abort();
      await round.done;
      // An unfinished round puts its messages back into `pendingOwner`, as `#answer` shows, so
      // clearing the queue once before the loop isn't enough.
      pendingOwner.delete(groupId);
    }
    this.#state.settled();
  }

  /** Takes what the owner wrote and lets the members answer it. */
  send(groupId: string, text: string, replyTo: string | null = null, pasted: Span[] = []): Message {
    const group = this.#require(groupId);
    const { text: words, pasted: parts } = trimmed(text, pasted);
    if (!words) throw new RuntimeError('Message is empty.');
    const quote = replyTo ? quoteFrom(this.#store, groupId, replyTo) : null;

    const roster = rosterOf(this.#store, group);
    const { addressed, planned } = whoAnswers(this.#store, group, roster, words, quote);
    const { play, vault } = this.#needs;
    // Gathers the saved values of the whole roster, not just of those addressed, so the password
    // check covers a secret kept with any member.
    const saved = roster.flatMap(({ vorlId }) => vault.values(vorlId));
    const paused = whoIsPaused(roster, addressed);
    // Message and notices are written in one transaction, the message first, so that the notices
    // follow what they are about. The password check reads the full words, even where the stored
    // text is cut. With a and b planned, `turns` starts as { a: 'queued', b: 'queued' }.
    const message = this.#store.transaction(() => {
      const stored = this.#writing.postMessage({
        vorlId: groupId,
        role: 'owner',
        text: truncate(words, LONGEST_MESSAGE),
        data: {
          pending: true,
          mentions: addressed,
          turns: Object.fromEntries(planned.map((vorlId) => [vorlId, 'queued'])),
          replyTo: quote ?? undefined,
          pasted: parts.length > 0 ? parts : undefined,
        },
      });
      play.onOwnerMessage(stored);
      if (looksLikePassword(words, saved)) this.#notice(groupId, PASSWORD_WARNING);
      if (paused) this.#notice(groupId, paused);
      return stored;
    });
    // Waits for the transaction to end, so no round starts on a message that wasn't stored, and
    // precedes `#answer`, which does nothing for a group without pending messages.
    this.#state.ownerWrote(message);
    this.#answer(groupId);
    return message;
  }

  recover(): void {
    for (const { id } of this.#store.listGroups()) {
      if (isBeingDeleted(this.#store, id)) {
        // Not awaited, so a long deletion doesn't hold up the other groups; a failure is logged
        // here because no caller would see it. The group then gets no round, whatever is still
        // pending in it.
        this.delete(id).catch((error) =>
          this.#needs.log.warn("couldn't delete a group", { groupId: id, error: errorMessage(error) }),
        );
        continue;
      }
      const unanswered = this.#store.pendingMessages(id);
      if (unanswered.length === 0) continue;
      this.#state.pendingOwner.set(id, unanswered);
      this.#answer(id);
    }
  }

  compactionDue(groupId: string, vorlId: string): boolean {
    return groupCompactionDue(this.#needs.context, groupId, vorlId);
  }

  async compact(groupId: string, vorlId: string, signal: AbortSignal): Promise<CompactionOutcome> {
    const group = this.#store.getGroup(groupId);
    const seat = group && seatOf(this.#store, group, vorlId);
    // A group that is gone, or a vorl without a seat in it, gives false instead of an error.
    return seat ? compactGroupSession(this.#needs.context, seat, signal) : false;
  }

  /** Begins a round for all that waits, unless one runs: then this happens again afterwards. */
  #answer(groupId: string): void {
    const { pendingOwner, conversations, stopping } = this.#state;
    const messages = pendingOwner.get(groupId);
    const { brainWait } = this.#needs;
    // Each of these early returns leaves the messages in `pendingOwner`, so a later call still
    // finds them.
    if (!messages || conversations.has(groupId) || stopping.signal.aborted) return;
    if (brainWait.isWaiting(groupId)) return;
    // Taken off the queue before the round begins, so that whatever the owner writes meanwhile
    // gathers in an entry of its own.
    pendingOwner.delete(groupId);
    this.#stopSideJobs(groupId);
    const goOn = () => this.#answer(groupId);
    const willAskAgain = () => brainWait.willAskAgain(groupId, messages, goOn);
    const answer = async (signal: AbortSignal) => {
      const isOver =
        (await brainWait.canAnswer(groupId, goOn)) &&
        (await new GroupRound(this.#needs, groupId, messages).run(signal, willAskAgain));
      // Unanswered messages go back in front of newer ones: if m1 was being answered and m2
      // arrived meanwhile, the queue becomes [m1, m2]. The same happens when `canAnswer` says no
      // and the round isn't run at all.
      if (!isOver) pendingOwner.set(groupId, [...messages, ...(pendingOwner.get(groupId) ?? [])]);
    };
    this.#state.converse(groupId, 'group round failed', answer, goOn);
  }

  /** A member's memory is not written up while a turn adds to it. */
  #stopSideJobs(groupId: string): void {
    for (const [key, { controller }] of this.#state.sideJobs) {
      // The colon belongs to the match: without it, stopping the jobs of g1 would also stop those
      // of g10.
      if (key.startsWith(`${groupId}:`)) controller.abort();
    }
  }

  #summaryOf(group: Group): GroupSummary {
    return groupSummary(this.#store, group, this.#state.conversations.has(group.id));
  }

  #notice(groupId: string, text: string, data: DataOfKind['notice'] = {}): void {
    this.#writing.postMessage({ vorlId: groupId, kind: 'notice', text, data });
  }

  #announced(groupId: string): Group {
    // Read again after the write, so that the event and the caller get the members as they are
    // now, not the copy loaded before the change.
    const group = this.#require(groupId);
    this.#needs.bus.emit({ type: 'group.updated', vorlId: groupId, group });
    return group;
  }

  #require(groupId: string): Group {
    const group = this.#store.getGroup(groupId);
    if (!group) throw new RuntimeError('Group not found.', 404);
    return group;
  }

  #requireVorlOf(ownerId: string, vorlId: string): Vorl {
    const vorl = this.#store.getVorl(vorlId);
    // A missing vorl and one of another owner give the same 404, so the answer doesn't reveal that
    // a foreign id exists.
    if (vorl?.ownerId !== ownerId) throw new RuntimeError('Vorl not found.', 404);
    return vorl;
  }
}

function cleanGroupName(name: string): string {
  // Spaces are collapsed before the cut, so that runs of them don't use up the 60 characters.
  return truncate(collapseSpaces(name), 60);
}
