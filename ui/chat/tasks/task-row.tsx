/*
 * Draws one project as a link, with the label, tone and glyph that stateOfTask makes of the record
 * beside its title, origin and last update.
 */
import type { Task } from '../../../core/foundation/vocabulary/records.ts';
import { Icon } from '../../kit/icon.tsx';
import { vorlHref } from '../../kit/pages/routes.ts';
import { timeAgo } from '../../kit/words/times.ts';
import { TaskGlyph } from './task-glyph.tsx';
import { stateOfTask, TASK_ORIGINS } from './task-state.ts';

/** A project in a list; it leads to its sheet. */
export function TaskRow({ task }: { task: Task }) {
  // Worked out once, so that the glyph and the toned label come from the same moment and can't
  // disagree.
  const state = stateOfTask(task);
  return (
    <a className="row" href={vorlHref(task.vorlId, 'activity', task.id)}>
      <TaskGlyph state={state} />
      <span className="row-text">
        {task.title}
        <small>
          <span className="toned" data-tone={state.tone}>
            {state.label}
          </span>
          {TASK_ORIGINS[task.origin]} · {timeAgo(task.updatedAt)}
        </small>
      </span>
      <Icon name="chevron" size={18} />
    </a>
  );
}
