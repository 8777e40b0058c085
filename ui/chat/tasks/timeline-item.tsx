/*
 * Renders one activity record as an entry of the timeline. Its type picks the icon and, together
 * with its data, the tone, while a reason or an output is shown only where the data holds text for
 * it. The one piece of state is whether this entry's output is unfolded.
 */
import { useState } from 'react';
import type { ActivityType } from '../../../core/foundation/vocabulary/activity.ts';
import type { Activity } from '../../../core/foundation/vocabulary/records.ts';
import { nonBlankText } from '../../client/messages/values.ts';
import { Icon, type IconName } from '../../kit/icon.tsx';
import { clockTime } from '../../kit/words/times.ts';
import { Verbatim } from '../cards/verbatim.tsx';
import { toolActivity } from './tool-activity.ts';

/**
 * satisfies checks the keys against ActivityType, while the wider type lets any string be looked
 * up. A type without an entry gets the "activity" icon.
 */
const ICONS: Record<string, IconName> = {
  task_created: 'sparkle',
  progress: 'activity',
  tool: 'bolt',
  review: 'shield',
  blocked: 'x',
  approval_requested: 'hand',
  approved: 'check',
  denied: 'x',
  done_by_owner: 'check',
  skipped: 'chevron',
  waiting: 'clock',
  compacted: 'doc',
  task_finished: 'check',
  feedback: 'thumbsUp',
} satisfies Partial<Record<ActivityType, IconName>>;

/** One thing that happened in a project. */
export function TimelineItem({ record }: { record: Activity }) {
  const { type, summary, data, createdAt } = record;
  const [isOpen, setIsOpen] = useState(false);
  // Only the icon is used, not the label. For a tool that toolActivity doesn't list this is null,
  // and the bolt from ICONS is shown.
  const tool = type === 'tool' ? toolActivity(String(data.tool)) : null;
  const reason = type === 'review' && nonBlankText(data.reason);
  const output = nonBlankText(data.output);
  return (
    <li data-tone={toneOf(record)}>
      <Icon name={tool?.icon ?? ICONS[type] ?? 'activity'} size={16} />
      <div>
        <p>
          {type === 'progress' ? <strong>{summary}</strong> : summary}
          {reason && <small> — {reason}</small>}
        </p>
        <small>
          {clockTime(createdAt)}
          {output && (
            <button type="button" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
              {isOpen ? 'Hide output' : 'Show output'}
            </button>
          )}
        </small>
        {isOpen && output && (
          <Verbatim label="Output" isCode>
            {output}
          </Verbatim>
        )}
      </div>
    </li>
  );
}

function toneOf({ type, data }: Activity): string | undefined {
  // Tested first, so a held review whose data also has isError is red, not orange.
  if (type === 'blocked' || type === 'denied' || data.isError === true) return 'red';
  // Anything but "proceed" counts as held, also a verdict that is missing.
  const isHeld = type === 'review' && data.verdict !== 'proceed';
  return type === 'approval_requested' || isHeld ? 'orange' : undefined;
}
