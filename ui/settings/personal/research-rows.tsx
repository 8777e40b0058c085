import { useState } from 'react';
import type { QuietHours } from '../../../core/foundation/vocabulary/records.ts';
import { Row, Section, SelectRow, SwitchRow } from '../../kit/rows.tsx';
import type { SectionProps } from '../section-props.ts';
import './personal.css';

const RESEARCH_INTERVALS = [
  { value: 60, label: 'Every hour' },
  { value: 180, label: 'Every 3 hours' },
  { value: 360, label: 'Every 6 hours' },
  { value: 720, label: 'Twice a day' },
  { value: 1440, label: 'Once a day' },
];

const NIGHT: QuietHours = { start: '21:00', end: '08:00' };

export function ResearchSection({ vorl, patch }: SectionProps) {
  const { enabled, intervalMinutes, quietHours } = vorl.proactive;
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
          <SwitchRow
            icon="moon"
            tint="indigo"
            title="Quiet hours"
            detail="No background work or nudges during this time."
            checked={quietHours !== null}
            onChange={(on) => patch({ proactive: { quietHours: on ? NIGHT : null } })}
          />
          {quietHours && (
            <Row title="From">
              <TimeField
                label="Quiet from"
                time={quietHours.start}
                onChange={(start) => saveTime({ start })}
              />
              to
              <TimeField label="Quiet until" time={quietHours.end} onChange={(end) => saveTime({ end })} />
            </Row>
          )}
        </>
      )}
    </Section>
  );
}

/** An interval that was set in another way is shown as it is, and not as the first of the list. */
function intervalsWith(minutes: number) {
  if (RESEARCH_INTERVALS.some(({ value }) => value === minutes)) return RESEARCH_INTERVALS;
  return [{ value: minutes, label: `Every ${minutes} minutes` }, ...RESEARCH_INTERVALS];
}

interface TimeFieldProps {
  label: string;
  time: string;
  onChange(time: string): void;
}

/** Shows what is typed until the owner leaves it, so that no answer of the core gets between two digits. */
function TimeField({ label, time, onChange }: TimeFieldProps) {
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <input
      type="time"
      className="quiet-time"
      aria-label={label}
      value={typed ?? time}
      onChange={({ target: { value } }) => {
        setTyped(value);
        if (value) onChange(value);
      }}
      onBlur={() => setTyped(null)}
    />
  );
}
