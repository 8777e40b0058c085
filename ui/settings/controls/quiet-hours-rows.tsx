/*
 * Draws a switch for quiet hours and, while they are on, two time inputs for their start and end.
 * The hours themselves belong to the parent: the switch hands it whole hours or null, and an edit
 * hands it just the end that changed, which the parent must merge with the other.
 */
import { useState } from 'react';
import type { QuietHours } from '../../../core/foundation/vocabulary/records.ts';
import { Row, SwitchRow } from '../../kit/rows/rows.tsx';
import './quiet-hours-rows.css';

export const NIGHT: QuietHours = { start: '21:00', end: '08:00' };

interface QuietHoursRowsProps {
  /** What rests during them. */
  detail: string;
  hours: QuietHours | null;
  onSwitch(hours: QuietHours | null): void;
  onTime(changed: Partial<QuietHours>): void;
}

export function QuietHoursRows({ detail, hours, onSwitch, onTime }: QuietHoursRowsProps) {
  return (
    <>
      <SwitchRow
        icon="moon"
        tint="indigo"
        title="Quiet hours"
        detail={detail}
        checked={hours !== null}
        onChange={(on) => onSwitch(on ? NIGHT : null)}
      />
      {hours && (
        <Row title="From">
          <TimeField label="Quiet from" time={hours.start} onChange={(start) => onTime({ start })} />
          to
          <TimeField label="Quiet until" time={hours.end} onChange={(end) => onTime({ end })} />
        </Row>
      )}
    </>
  );
}

interface TimeFieldProps {
  label: string;
  time: string;
  onChange(time: string): void;
}

/** Shows what is typed until the owner leaves it, so that no answer of the core gets between two digits. */
function TimeField({ label, time, onChange }: TimeFieldProps) {
  // Null means no edit is under way and `time` shows. Leaving the field returns to null, so a
  // value the parent didn't take up disappears then.
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <input
      type="time"
      className="quiet-time"
      aria-label={label}
      value={typed ?? time}
      onChange={({ target: { value } }) => {
        setTyped(value);
        // A time input reports an empty value while part of it is blank. The field shows that, but
        // the parent keeps its last complete time.
        if (value) onChange(value);
      }}
      onBlur={() => setTyped(null)}
    />
  );
}
