/*
 * Turns the wired services into the list of steps that a tick goes through. Building the list runs
 * nothing: the lifecycle later calls the steps one after the other, with the same `now` for all of
 * them, and catches what each one throws.
 */
import type { Devices } from '../wiring/devices.ts';
import type { Ground } from '../wiring/ground.ts';
import type { Standing } from '../wiring/standing.ts';
import type { Talk } from '../wiring/talk.ts';
import type { Thinking } from '../wiring/thinking.ts';
import type { Work } from '../wiring/work.ts';
import type { World } from '../wiring/world.ts';

/** A step reads a few rows and starts its work, but never waits for it. */
export type TickStep = (now: Date) => void;

/** What happens every second, in this order. */
export function everySecond(
  { background, brainWait }: Ground,
  { family }: Devices,
  { mailUpkeep, computers }: World,
  { learning }: Thinking,
  { waitingCalls, approvals, projects }: Work,
  { checkIns, sweepAttachments, upkeep, calls }: Talk,
  { routines, research, inboxWatch }: Standing,
): TickStep[] {
  // `background` is read once, when the list is built. Where it is false, the steps that begin
  // with it stay in the list but do nothing, so a later change of the setting needs a new list.
  return [
    () => brainWait.look(),
    (now) => background && routines.runDue(now),
    (now) => waitingCalls.wakeTimers(now),
    (now) => approvals.expire(now),
    () => family.startTick(),
    (now) => background && research.startDue(now),
    (now) => checkIns.run(now),
    () => projects.schedule(),
    (now) => sweepAttachments(now),
    (now) => upkeep.compactChats(now),
    (now) => upkeep.compactGroupChats(now),
    (now) => background && inboxWatch.run(now),
    (now) => background && mailUpkeep.checkWatches(now),
    (now) => calls.watch(now),
    (now) => computers.clearOutLeftBehind(now),
    (now) => background && learning.learnFromFeedback(now),
    (now) => background && learning.reflect(now),
  ];
}
