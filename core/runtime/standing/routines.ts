import { ACCOUNT_ORIGIN } from '../../devices/account/sync-pass.ts';
import type { SyncJournal } from '../../devices/sync/journal.ts';
import { type Clock, timeAfter } from '../../foundation/clock.ts';
import { RuntimeError } from '../../foundation/errors.ts';
import type { EventBus } from '../../foundation/events.ts';
import { newId } from '../../foundation/identifiers.ts';
import { ROW_KEYS } from '../../foundation/storage/row-keys.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { timeOfDay } from '../../foundation/text/local-time.ts';
import { errorMessage, firstChars, truncate } from '../../foundation/text/text.ts';
import { withTimeLimit } from '../../foundation/time-limits.ts';
import { alarmLabel, isAlarm } from '../../foundation/vocabulary/alarm.ts';
import type { Message, Routine, Schedule } from '../../foundation/vocabulary/records.ts';
import type { Writing } from '../../foundation/writing.ts';
import { isHere } from '../devices/runs-here.ts';
import { timezoneOrUtc } from '../people/owners.ts';
import type { Projects } from '../work/projects.ts';
import type { LookFirstOptions } from './look-first.ts';
import { LookFirst } from './look-first.ts';
import { nextRunAfter, validateSchedule } from './schedules.ts';
import { changedSchedule, spokenSchedule } from './spoken-times.ts';

export interface NewRoutine {
  vorlId: string;
  title: string;
  instructions: string;
  schedule: Schedule;
  ownerRequest: string | null;
  notify?: boolean;
  timezone?: string;
}

/** An alarm that rings later than this says when it was meant to. */
const LATE_MS = 10 * 60_000;

/** How long the owner's other devices leave a routine to the one that ran it last. */
const HEAD_START_MS = 60_000;
/** Then it runs unseen: the network may be down. */
const LOOK_MS = 5000;

export interface RoutineChange {
  title?: string;
  instructions?: string;
  notify?: boolean;
  schedule?: Schedule;
  status?: 'active' | 'paused';
}

export interface RoutinesOptions extends LookFirstOptions {
  store: Store;
  bus: EventBus;
  clock: Clock;
  writing: Writing;
  sync: Pick<SyncJournal, 'originOf'>;
  projects: Pick<Projects, 'begin'>;
}

/** Keeps the vorls' scheduled work and alarms, and starts each at its time. */
export class Routines {
  readonly #needs: RoutinesOptions;
  readonly #lookFirst: LookFirst;

  constructor(options: RoutinesOptions) {
    this.#needs = options;
    this.#lookFirst = new LookFirst(options);
  }

  /** Those that are left to another computer have no next run here. */
  list(vorlId: string): Routine[] {
    const routines = this.#needs.store.listRoutines(vorlId);
    return routines.map((each) => (this.#isLeftToOthers(each) ? { ...each, nextRunAt: null } : each));
  }

  create({ vorlId, schedule, ownerRequest, notify = true, ...input }: NewRoutine): Routine {
    const { store, writing } = this.#needs;
    const { ownerId } = writing.requireVorl(vorlId);
    const timezone = timezoneOrUtc(input.timezone || store.getOwner(ownerId)?.timezone);
    const routine: Routine = {
      id: newId('rtn'),
      vorlId,
      title: truncate(input.title.trim() || 'Routine', 80),
      instructions: firstChars(input.instructions.trim(), 8000),
      ownerRequest,
      schedule,
      timezone,
      status: 'active',
      notify,
      nextRunAt: this.#nextRunOf({ schedule, timezone, lastRunAt: null }),
      lastRunAt: null,
      createdAt: writing.now(),
    };
    store.transaction(() => {
      store.insertRoutine(routine);
      this.#markRunHere(routine);
    });
    this.#show(routine);
    writing.recordActivity(vorlId, null, 'routine_created', `New routine: ${routine.title}`);
    return routine;
  }

  /**
   * When it is that the owner says, also where they only change what `was` set: "half an hour later". Null unless just one
   * time is named. "In ten minutes" begins when they wrote it.
   */
  spokenTime(vorlId: string, words: string, message: Message | null, was?: Schedule): Schedule | null {
    const { store, clock } = this.#needs;
    const now = clock.now();
    const asked = new Date(message?.createdAt ?? now);
    const timezone = timezoneOrUtc(store.ownerOfVorl(vorlId)?.timezone);
    const schedule = was
      ? changedSchedule(was, words, timezone, asked)
      : spokenSchedule(words, timezone, asked);
    // It has passed while the brain was busy.
    const isPast = schedule?.kind === 'once' && new Date(schedule.at) < now;
    return isPast ? { kind: 'once', at: timeAfter(now, 1000) } : schedule;
  }

  update(vorlId: string, routineId: string, change: RoutineChange): Routine {
    const { store } = this.#needs;
    const changed = withChange(this.#routineOf(vorlId, routineId), change);
    if (change.schedule || change.status === 'active') changed.nextRunAt = this.#nextRunOf(changed);
    store.transaction(() => {
      store.updateRoutine(changed);
      if (change.schedule) this.#markRunHere(changed);
    });
    this.#show(changed);
    return changed;
  }

  /** The owner has moved: what went by their clock does so there. */
  follow(from: string, to: string): void {
    const { store } = this.#needs;
    const routines = store.listVorls().flatMap(({ id }) => store.listRoutines(id));
    for (const routine of routines.filter(({ timezone }) => timezone === from)) {
      const moved = { ...routine, timezone: to };
      if (routine.status === 'active') moved.nextRunAt = this.#nextRunOf(moved);
      store.updateRoutine(moved);
      this.#show(moved);
    }
  }

  delete(vorlId: string, routineId: string): void {
    const { store, bus } = this.#needs;
    const { id } = this.#routineOf(vorlId, routineId);
    const rules = store.listRules(vorlId).filter(({ match }) => match?.routineId === id);
    store.transaction(() => {
      store.deleteRoutine(id);
      for (const rule of rules) store.deleteRule(rule.id);
    });
    bus.emit({ type: 'routine.deleted', vorlId, routineId });
  }

  /** Null once it is deleted. */
  setStatus(vorlId: string, routineId: string, status: 'active' | 'paused' | 'deleted'): Routine | null {
    if (status !== 'deleted') return this.update(vorlId, routineId, { status });
    this.delete(vorlId, routineId);
    return null;
  }

  /** Starts everything whose time has come. What was missed many times is made up for once. */
  runDue(now: Date): void {
    const { account, clock, state } = this.#needs;
    const due = this.#due(now);
    if (due.length === 0) return;
    if (!account.signedIn) {
      this.#runEach(due, now);
      return;
    }

    // All computers of an account see that a routine is due. The one that ran it last has a head start; after that,
    // any of them may have run it.
    const ours = () => this.#due(now).filter((one) => !isOverdue(one, now) && this.#ranHereLast(one));
    this.#runEach(ours().filter(isAlarm), now);
    // The owner may have deleted one elsewhere a minute ago.
    const heard = () => withTimeLimit(account.catchUp(), LOOK_MS, 'asking the other devices');
    const start = () => !state.stopping.signal.aborted && this.#runEach(ours(), now);
    if (ours().length > 0) void state.inBackground(heard().then(start, start));
    if (!due.some((routine) => isOverdue(routine, now))) return;
    this.#lookFirst.before(() => {
      const stillDue = this.#due(now).filter((routine) => isOverdue(routine, now));
      this.#runEach(stillDue, clock.now());
    });
  }

  #due(now: Date): Routine[] {
    const { store } = this.#needs;
    // Who pauses a vorl in the evening still wants to be woken.
    const isOn = (routine: Routine) =>
      isAlarm(routine) ||
      (store.getVorl(routine.vorlId)?.status === 'active' && !this.#isLeftToOthers(routine));
    return store.dueRoutines(now.toISOString()).filter(isOn);
  }

  /**
   * Once this computer is signed out, it hears no more of the account's routines: elsewhere they go on, or were deleted.
   * But an owner who signed out here may have no other. An alarm that rings on both does no harm.
   */
  #isLeftToOthers(routine: Routine): boolean {
    const { store, sync, account } = this.#needs;
    if (account.signedIn || isAlarm(routine)) return false;
    if (sync.originOf('routines', routine.id) === ACCOUNT_ORIGIN) return true;
    const { needsSignIn, lastSyncAt } = account.status();
    const isOlder = 'SELECT 1 FROM routines WHERE id = ? AND ifnull(decided_at, created_at) <= ?';
    return needsSignIn && !!store.db.get(isOlder, routine.id, lastSyncAt);
  }

  #runEach(routines: Routine[], now: Date): void {
    const { store } = this.#needs;
    for (const routine of routines) {
      try {
        this.#run(routine, now);
      } catch (error) {
        if (store.db.isFull) return;
        this.#giveUpOn(routine, error);
      }
    }
  }

  /** Starting it and planning its next run are one step: whenever Kelvo is killed, it runs neither twice nor never. */
  #run(routine: Routine, now: Date): void {
    const { store, projects } = this.#needs;
    const { id, vorlId, title, instructions, ownerRequest, schedule, timezone } = routine;
    const nextRunAt = nextRunAfter(schedule, timezone, now, now.toISOString())?.toISOString() ?? null;
    if (nextRunAt && this.#isStillAtIt(id)) {
      const skipped = { ...routine, nextRunAt };
      store.updateRoutine(skipped);
      this.#show(skipped);
      return;
    }
    const ran: Routine = {
      ...routine,
      status: nextRunAt ? 'active' : 'completed',
      lastRunAt: now.toISOString(),
      nextRunAt,
    };
    store.transaction(() => {
      store.updateRoutine(ran);
      this.#markRunHere(ran);
      if (isAlarm(routine)) this.#ring(routine, now);
      else {
        const task = projects.begin({
          vorlId,
          title,
          goal: instructions,
          origin: 'routine',
          originRef: id,
          // What they ordered besides was for once.
          ownerRequest: ownerRequest?.includes(instructions) ? instructions : ownerRequest,
        });
        const due = routine.nextRunAt ?? '';
        if (now.getTime() - Date.parse(due) > LATE_MS) store.setKv(ROW_KEYS.lateRun + task.id, due);
      }
    });
    this.#show(ran);
  }

  /**
   * Behind a slow brain the runs would pile up, and all tell the same. Only those of this device count: one that was lost
   * would be at it for ever.
   */
  #isStillAtIt(routineId: string): boolean {
    const { store } = this.#needs;
    return store
      .tasksWithStatus(['queued', 'running'])
      .some(
        ({ id, origin, originRef }) => origin === 'routine' && originRef === routineId && isHere(store, id),
      );
  }

  #ring(alarm: Routine, now: Date): void {
    const { id, vorlId, nextRunAt, timezone } = alarm;
    const label = alarmLabel(alarm);
    const wanted = new Date(nextRunAt ?? now);
    const missed = now.getTime() - wanted.getTime() > LATE_MS;
    const note = missed ? ` (this was set for ${timeOfDay(wanted, timezone, this.#localeOf(vorlId))})` : '';
    this.#needs.writing.postMessage({
      vorlId,
      text: `⏰ ${label}${note}`,
      data: { alarm: { label, routineId: id, missed: missed || undefined } },
    });
  }

  /** One that can't run would be due again every second. */
  #giveUpOn(routine: Routine, error: unknown): void {
    const { store, log, writing } = this.#needs;
    const { id, vorlId, title } = routine;
    log.error("couldn't run a routine, so it is paused", { routineId: id, error: errorMessage(error) });
    const paused: Routine = { ...routine, status: 'paused' };
    store.updateRoutine(paused);
    this.#show(paused);
    writing.recordActivity(vorlId, null, 'routine_paused', `Couldn't run, so it's paused: ${title}`);
  }

  #nextRunOf({ schedule, timezone, lastRunAt }: Pick<Routine, 'schedule' | 'timezone' | 'lastRunAt'>) {
    const problem = validateSchedule(schedule, timezone);
    if (problem) throw new RuntimeError(`Invalid schedule: ${problem}`);
    const { clock } = this.#needs;
    return nextRunAfter(schedule, timezone, clock.now(), lastRunAt)?.toISOString() ?? null;
  }

  #routineOf(vorlId: string, routineId: string): Routine {
    const routine = this.#needs.store.getRoutine(routineId);
    if (routine?.vorlId !== vorlId) throw new RuntimeError('Routine not found.', 404);
    return routine;
  }

  #localeOf(vorlId: string): string | null | undefined {
    const { store } = this.#needs;
    return store.ownerOfVorl(vorlId)?.locale;
  }

  #show(routine: Routine): void {
    this.#needs.bus.emit({ type: 'routine.updated', vorlId: routine.vorlId, routine });
  }

  #ranHereLast({ id, lastRunAt }: Routine): boolean {
    return this.#needs.store.getKv(markOf(id)) === (lastRunAt ?? '');
  }

  #markRunHere({ id, lastRunAt }: Routine): void {
    this.#needs.store.setKv(markOf(id), lastRunAt ?? '');
  }
}

function withChange(routine: Routine, change: RoutineChange): Routine {
  const { schedule, notify = routine.notify } = change;
  const instructions = firstChars(change.instructions?.trim() || routine.instructions, 8000);
  const status = change.status ?? routine.status;
  return {
    ...routine,
    title: truncate(change.title?.trim() || routine.title, 80),
    instructions,
    // What the owner wrote anew replaces their old words: those may name people who are out of it now.
    ownerRequest: instructions === routine.instructions ? routine.ownerRequest : instructions,
    notify,
    status: schedule && status === 'completed' ? 'active' : status,
    ...(schedule && { schedule, lastRunAt: null }),
  };
}

const isOverdue = ({ nextRunAt }: Routine, now: Date) =>
  now.getTime() - Date.parse(nextRunAt ?? '') >= HEAD_START_MS;

const markOf = (routineId: string) => ROW_KEYS.ranHere + routineId;
