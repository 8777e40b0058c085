// What a guardian reminds a child of. The chat and its list tell it whole; the card names who sent it above the words.

export type ReminderCardData = {
  reminderId: string;
  fromName: string;
  doneAt?: string;
};

export const writeReminder = (fromName: string, words: string): string =>
  `Reminder from ${fromName}: ${words}`;

export const readReminder = (text: string): string => text.replace(/^Reminder from [^:]*:\s*/, '');
