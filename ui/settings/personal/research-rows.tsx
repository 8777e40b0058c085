/*
 * Lets the owner turn a vorl's background research on, and choose how often it runs and when it
 * stays quiet. What is shown comes from `vorl.proactive`, and a change goes out through `patch` as
 * a small piece that names just the field it touches. The rows for the interval and the quiet
 * hours are drawn only while research is enabled.
 */
import type { QuietHours } from '../../../core/foundation/vocabulary/records.ts';
import { SelectRow, SwitchRow } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';
import { NIGHT, QuietHoursRows } from '../controls/quiet-hours-rows.tsx';
import type { SectionProps } from '../section-props.ts';

/**
 * The values are minutes, so 180 is three hours and 1440 a whole day.
 */
const RESEARCH_INTERVALS = [
  { value: 60, label: 'Every hour' },
  { value: 180, label: 'Every 3 hours' },
  { value: 360, label: 'Every 6 hours' },
  { value: 720, label: 'Twice a day' },
  { value: 1440, label: 'Once a day' },
];

export function ResearchSection({ vorl, patch }: SectionProps) {
  const { enabled, intervalMinutes, quietHours } = vorl.proactive;
  // The function form builds on the `proactive` that `patch` passes in, not on the one this render
  // read. The changed time is spread last, so it wins over the saved one; with no quiet hours
  // saved, `NIGHT` supplies the time that wasn't touched.
  const saveTime = (time: Partial<QuietHours>) =>
    patch(({ proactive }) => ({
      proactive: { quietHours: { ...(proactive.quietHours ?? NIGHT), ...time } },
    }));

  return (
    <Section title="Background research">
      <SwitchRow
        icon="bulb"
        tint="orange"
        title="Look for ways to help"
        detail={`When you're away, ${vorl.name} can think over what you've told it and suggest one idea now and then, at most one a day. It never acts on its own.`}
        label="Background research"
        checked={enabled}
        onChange={(on) => patch({ proactive: { enabled: on } })}
      />
      {enabled && (
        <>
          <SelectRow
            icon="clock"
            tint="teal"
            title="How often"
            value={intervalMinutes}
            options={intervalsWith(intervalMinutes)}
            onChange={(minutes) => patch({ proactive: { intervalMinutes: minutes } })}
          />
          <QuietHoursRows
            detail="No background work or nudges during this time."
            hours={quietHours}
            onSwitch={(hours) => patch({ proactive: { quietHours: hours } })}
            onTime={saveTime}
          />
        </>
      )}
    </Section>
  );
}

/** An interval that was set in another way is shown as it is, and not as the first of the list. */
function intervalsWith(minutes: number) {
  if (RESEARCH_INTERVALS.some(({ value }) => value === minutes)) return RESEARCH_INTERVALS;
  // With 90 saved, the select gets "Every 90 minutes" first and then the usual choices, so its
  // value is among its options. A new array is made, and the shared list stays as it is.
  return [{ value: minutes, label: `Every ${minutes} minutes` }, ...RESEARCH_INTERVALS];
}
