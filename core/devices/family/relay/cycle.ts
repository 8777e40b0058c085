import type { Logger } from '../../../foundation/logger.ts';
import { errorMessage } from '../../../foundation/text/text.ts';
import type { FamilyContext } from '../context.ts';
import { isInvitationOpen, isWaitingForHello } from '../links/links.ts';
import { runDueReminders } from '../reminders/child-reminders.ts';
import { childRoad, isStatusDue } from './child-road.ts';
import { isRelayTrouble } from './client.ts';
import { guardianRoad, isPushDue } from './guardian-road.ts';

export interface CycleResult {
  /** The last trouble with the relay, as a sentence for the owner. */
  problem: string | null;
}

/** A cycle says the reminders that are due and takes each link to the relay if it is time. One runs at a time. */
export class Cycles {
  readonly #context: FamilyContext;
  readonly #log: Logger;
  #running: Promise<CycleResult> | null = null;
  #queued: Promise<CycleResult> | null = null;

  constructor(context: FamilyContext, log: Logger) {
    this.#context = context;
    this.#log = log;
  }

  /** Forced, it asks the relay whatever the time, in a cycle that begins after this call. */
  async run(force: boolean): Promise<CycleResult> {
    if (!this.#running) {
      this.#running = this.#cycle(force).finally(() => (this.#running = null));
      return this.#running;
    }
    if (!force) return { problem: null };
    this.#queued ??= Promise.allSettled([this.#running]).then(() => {
      this.#queued = null;
      return this.run(true);
    });
    return this.#queued;
  }

  async #cycle(force: boolean): Promise<CycleResult> {
    const context = this.#context;
    const linkIds = context.isStopped ? [] : context.links.ids();
    if (linkIds.length > 0) runDueReminders(context);
    let problem: string | null = null;
    for (const linkId of linkIds) {
      if (context.isStopped) break;
      try {
        await pollLink(context, linkId, force);
      } catch (error) {
        if (isRelayTrouble(error)) problem = error.message;
        else this.#log.error('family link problem', { linkId, error: errorMessage(error) });
      }
    }
    return { problem };
  }
}

async function pollLink(context: FamilyContext, linkId: string, force: boolean): Promise<void> {
  const { links, pace, clock } = context;
  const link = links.get(linkId);
  if (!link || (!force && pace.waitsAfterFailure(linkId))) return;
  const isInvitation = isWaitingForHello(link);
  if (isInvitation && !isInvitationOpen(link, clock.now())) return;

  const isChild = link.role === 'child';
  const hasNews = () => (isChild ? isStatusDue(context, link, force) : isPushDue(context, link));
  if (force || pace.isPollDue(linkId, isInvitation) || hasNews())
    await pace.poll(linkId, () =>
      isChild ? childRoad(context, linkId, force) : guardianRoad(context, linkId),
    );
}
