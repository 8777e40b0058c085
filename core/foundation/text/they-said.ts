// How a note quotes what its owner said, with the days.

import { localDay } from './local-time.ts';

/** A note of what its owner said: 'They said on 2026-09-29: "Leo takes 5 ml", then: "Sorry, 15"' */
export function theySaid(said: { text: string; createdAt: string }[], timezone: string): string {
  const days = said.map(({ createdAt }) => ` on ${localDay(new Date(createdAt), timezone)}`);
  const quotes = said.map(({ text }, at) => `${days[at] === days[at - 1] ? '' : days[at]}: "${text}"`);
  return `They said${quotes.join(', then')}`;
}

/** Such a note without the days. */
export const undated = (note: string): string =>
  note.replace(/(?<=^They said|", then) on \d{4}-\d\d-\d\d(?=: ")/g, '');
