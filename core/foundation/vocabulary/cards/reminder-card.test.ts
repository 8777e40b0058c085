/*
 * Checks that the prefix naming the sender comes off a reminder and nothing else does.
 */
import { expect, test } from 'vitest';
import { readReminder, writeReminder } from './reminder-card.ts';

test('a reminder gives back its words, as do stored ones', () => {
  // The prefix ends at the first colon, so the one after Teeth survives.
  expect(readReminder(writeReminder('Mum', 'Teeth: 2 minutes'))).toBe('Teeth: 2 minutes');
  // Written out by hand to pin the form of reminders that are already stored.
  expect(readReminder('Reminder from Mum: Teeth')).toBe('Teeth');
});
