import type { Schedule } from '../../../../core/foundation/vocabulary/records.ts';
import { fromLocalInput } from '../../../kit/words/times.ts';

export interface ScheduleForm {
  repeat: 'once' | 'daily' | 'weekdays' | 'weekly' | 'custom';
  /** "09:00" */
  time: string;
  /** "2026-09-29" */
  date: string;
  /** 0 is Sunday. */
  weekday: number;
  custom: string;
}

/** What the fields mean; null while one that counts is empty or no date. A single time is read on the device's clock. */
export function scheduleFromForm({ repeat, time, date, weekday, custom }: ScheduleForm): Schedule | null {
  if (repeat === 'custom') return custom.trim() ? { kind: 'cron', expr: custom.trim() } : null;
  if (repeat === 'once') {
    const at = fromLocalInput(`${date}T${time}`);
    return at ? { kind: 'once', at } : null;
  }
  if (!time) return null;
  const [hour, minute] = time.split(':').map(Number);
  const days = { daily: '*', weekdays: '1-5', weekly: weekday }[repeat];
  return { kind: 'cron', expr: `${minute} ${hour} * * ${days}` };
}
