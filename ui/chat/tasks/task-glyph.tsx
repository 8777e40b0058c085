import { Icon, type IconName } from '../../kit/icon.tsx';
import { Spinner } from '../../kit/states/loading.tsx';
import type { TaskState } from './task-state.ts';

const ICONS: Record<Exclude<TaskState['glyph'], 'spinner'>, IconName> = {
  clock: 'clock',
  hand: 'hand',
  check: 'check',
  bang: 'warning',
  cross: 'x',
};

/** How a project stands, as a sign beside its name. The words for it stand nearby. */
export function TaskGlyph({ state: { glyph, tone } }: { state: TaskState }) {
  return (
    <span className="sign" data-tone={tone} aria-hidden="true">
      {glyph === 'spinner' ? <Spinner /> : <Icon name={ICONS[glyph]} size={18} strokeWidth={2.2} />}
    </span>
  );
}
