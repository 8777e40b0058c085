// WhatsApp restricts numbers that write like machines, so a vorl sends little and never in a burst.

import { DAY_MS, HOUR_MS } from '../../foundation/clock.ts';
import { WhatsAppError } from './whatsapp-types.ts';

export const WHATSAPP_LIMITS = { perHour: 10, perDay: 40, minGapMs: 20_000 };
export type SendLimits = typeof WHATSAPP_LIMITS;

/** Those of the last day, oldest first. What a clock that was set back left in the future doesn't count. */
export function recentSends(times: number[], now: number): number[] {
  return times.filter((time) => time > now - DAY_MS && time <= now + 60_000).sort((a, b) => a - b);
}

/** How long the next message has to wait after those sent at `times`. Fails when no more may go for now. */
export function sendWait(times: number[], now: number, { perHour, perDay, minGapMs }: SendLimits): number {
  const sends = recentSends(times, now);
  const limits = [
    { most: perHour, span: HOUR_MS, when: 'in the last hour', within: '' },
    { most: perDay, span: DAY_MS, when: 'today', within: ' in a day' },
  ];
  for (const { most, span, when, within } of limits) {
    const freeInMs = (sends.at(-most) ?? -Infinity) + span - now;
    if (freeInMs <= 0) continue;
    throw new WhatsAppError(
      'limit',
      `I've already sent ${most} WhatsApp messages ${when}, which is as many as I'm allowed to send${within}, to keep your number safe. I can send another in ${describeWait(freeInMs)}.`,
    );
  }
  return Math.max(0, (sends.at(-1) ?? -Infinity) + minGapMs - now);
}

function describeWait(ms: number): string {
  const seconds = Math.ceil(ms / 1000);
  if (seconds < 60) return seconds <= 1 ? 'a second' : `${seconds} seconds`;
  const minutes = Math.ceil(seconds / 60);
  if (minutes < 90) return minutes === 1 ? 'a minute' : `${minutes} minutes`;
  return `about ${Math.ceil(minutes / 60)} hours`;
}
