// How a project comes to its end.

import type { Task } from '../../foundation/vocabulary/records.ts';
import type { RuntimeContext } from '../context.ts';

/** The project can't go on; the message tells its owner why. */
export class ProjectFailed extends Error {}

/** Stores how the project ended together with all that follows from it. */
export function finishTask(context: RuntimeContext, task: Task): Task {
  return context.store.transaction(() => {
    const completedAt = context.clock.now().toISOString();
    const finished = context.projects.save({ ...task, waiting: null, completedAt });
    context.projects.onFinished(finished);
    return finished;
  });
}
