/*
 * Builds the ordered list of jobs that the runtime does on each tick. `everySecond` only wraps the
 * services in functions; nothing runs until a caller goes through the list with the current time.
 * Steps return nothing to wait for, so a later step can't count on work that an earlier one has
 * merely started.
 */
import type { FamilyService } from '../devices/family/service.ts';
import type { LearningHub } from './learning/hub.ts';
import type { MailRoom } from './mail-room.ts';
import type { InboxWatch } from './standing/inbox-watch.ts';
import type { Research } from './standing/research.ts';
import type { Routines } from './standing/routines.ts';
import type { Calls } from './talk/calls.ts';
import type { ChatUpkeep } from './talk/chat-upkeep.ts';
import type { CheckIns } from './talk/check-ins.ts';
import type { Approvals } from './work/approvals.ts';
import type { Projects } from './work/projects.ts';
import type { WaitingCalls } from './work/waiting-calls.ts';

/** A step reads a few rows and starts its work, but never waits for it. */
export type TickStep = (now: Date) => void;

export interface Ticking {
  /** Whether routines, research and learning run on this device. */
  background: boolean;
  routines: Routines;
  waitingCalls: WaitingCalls;
  approvals: Approvals;
  family: FamilyService;
  research: Research;
  checkIns: CheckIns;
  projects: Projects;
  /**
   * Taken from the object once, when the list is built; the services are looked up again at each
   * run.
   */
  sweepAttachments: TickStep;
  upkeep: ChatUpkeep;
  inboxWatch: InboxWatch;
  mailRoom: MailRoom;
  calls: Calls;
  learned: LearningHub;
}

/** What happens every second, in this order. */
export function everySecond(has: Ticking): TickStep[] {
  // `background` is read inside the steps, so a change takes effect at the next tick without a new
  // list. It also holds back the inbox and mail watches.
  return [
    (now) => has.background && has.routines.runDue(now),
    (now) => has.waitingCalls.wakeTimers(now),
    (now) => has.approvals.expire(now),
    () => has.family.startTick(),
    (now) => has.background && has.research.startDue(now),
    (now) => has.checkIns.run(now),
    () => has.projects.schedule(),
    has.sweepAttachments,
    (now) => has.upkeep.compactChats(now),
    (now) => has.background && has.inboxWatch.run(now),
    (now) => has.background && has.mailRoom.checkWatches(now),
    (now) => has.calls.watch(now),
    (now) => has.background && has.learned.tick(now),
  ];
}
