// Projects, and what they wait for.

import type { Task } from '../../foundation/vocabulary/records.ts';
import { Approvals } from '../work/approvals.ts';
import { ApprovedActions } from '../work/approved-actions.ts';
import { Documents } from '../work/documents.ts';
import { Projects } from '../work/projects.ts';
import { WaitingCalls } from '../work/waiting-calls.ts';
import type { Devices } from './devices.ts';
import type { Ground } from './ground.ts';
import type { Thinking } from './thinking.ts';
import type { World } from './world.ts';

export type Work = ReturnType<typeof buildWork>;

/**
 * Each service is handed the one before it: actions go to approvals, approvals to waiting calls,
 * and all three to projects. Approvals also need projects, and get them through the context's
 * getter, which must not be read until projects exist.
 */
export function buildWork(
  ground: Ground,
  { play }: Devices,
  { browser, computers }: World,
  { registry, learning, context }: Thinking,
) {
  const actions = new ApprovedActions({ ...ground, registry, context, computers });
  const approvals = new Approvals({ ...ground, registry, learning, browser, context, actions });
  const waitingCalls = new WaitingCalls({ ...ground, approvals, context });
  // Passes the end of a project on to the shared services, so Projects needs no knowledge of who
  // listens there.
  const onEnded = (task: Task) => ground.services.projectEnded(task);
  const projects = new Projects({ ...ground, context, approvals, actions, play, waitingCalls, onEnded });
  const documents = new Documents(ground);

  // Approvals, waiting calls and documents don't join; callers reach them through what is
  // returned.
  ground.services.join(projects);
  return { approvals, waitingCalls, projects, documents };
}
