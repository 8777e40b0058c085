// How often something repeats, in words.

const DAYS: Record<string, string> = {
  '*': 'Every day',
  '1-5': 'Weekdays',
  '0,6': 'Weekends',
  '6,0': 'Weekends',
  0: 'Every Sunday',
  1: 'Every Monday',
  2: 'Every Tuesday',
  3: 'Every Wednesday',
  4: 'Every Thursday',
  5: 'Every Friday',
  6: 'Every Saturday',
  7: 'Every Sunday',
};

/** What a cron expression means, with its time of day as `clock` shows "8:00"; null where there are no plain words. */
export function cronWords(expression: string, clock: (hoursAndMinutes: string) => string): string | null {
  const plain = expression.trim().replace(/\s+/g, ' ');
  if (plain === '* * * * *') return 'Every minute';
  const everyMinutes = /^\*\/(\d+) \* \* \* \*$/.exec(plain);
  if (everyMinutes) return `Every ${everyMinutes[1]} minutes`;
  if (/^\d+ \* \* \* \*$/.test(plain)) return 'Every hour';
  const [, minute, hour, weekdays = ''] = /^(\d+) (\d+) \* \* (\S+)$/.exec(plain) ?? [];
  const days = DAYS[weekdays];
  return days ? `${days} at ${clock(`${hour}:${minute}`)}` : null;
}
