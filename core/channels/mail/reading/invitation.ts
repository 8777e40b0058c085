// What a calendar file in a mail says, for those who see no calendar.

import { collapseSpaces, firstChars } from '../../../foundation/text/text.ts';

const LONGEST_CALENDAR = 100_000;

/**
 * Any other method, or none, is headed "Invitation".
 */
const HEADINGS: Record<string, string> = {
  CANCEL: 'Cancelled',
  REPLY: 'Answer to an invitation',
  COUNTER: 'Another time is proposed for',
};

interface Property {
  value: string;
  /**
   * Kept raw with the leading semicolon, as in ";TZID=Europe/Berlin", which `parameter` looks for.
   */
  parameters: string;
}

/** The first event, with its time as the sender wrote it; "" without one. */
export function invitationText(calendar: string): string {
  // A line break followed by a space or tab only folds a long line. It has to go before the split,
  // or values would be cut in the middle.
  const lines = firstChars(calendar, LONGEST_CALENDAR)
    .replace(/\r?\n[ \t]/g, '')
    .split(/\r?\n/);
  const start = lines.findIndex((line) => /^BEGIN:VEVENT\s*$/i.test(line));
  if (start === -1) return '';
  // An alarm inside the event has a description of its own.
  const end = lines.findIndex((line, at) => at > start && /^(?:END:VEVENT|BEGIN:)/i.test(line));
  // An event whose end is missing runs to the end of the text.
  const event = lines.slice(start + 1, end === -1 ? undefined : end);

  // The method belongs to the whole calendar, so it is sought only in the lines before the event.
  const method = property(lines.slice(0, start), 'METHOD')?.value.toUpperCase() ?? '';
  // In a reply the attendee is the one who answers, so that person is shown as the sender.
  // Otherwise, or if none is named, the organizer is.
  const answers = method === 'REPLY' && property(event, 'ATTENDEE');
  const from = answers || property(event, 'ORGANIZER');
  const told = [
    `${HEADINGS[method] ?? 'Invitation'}: ${wordsIn(event, 'SUMMARY') || '(no title)'}`,
    ['When', timeText(event)],
    ['Repeats', property(event, 'RRULE')?.value],
    ['Where', wordsIn(event, 'LOCATION')],
    ['From', from && personText(from)],
    ['Answer', answers && parameter(answers, 'PARTSTAT').toLowerCase()],
  ].flatMap((line) => (typeof line === 'string' ? line : line[1] ? `${line[0]}: ${line[1]}` : []));
  const description = unescaped(property(event, 'DESCRIPTION')?.value ?? '').trim();
  return [told.join('\n'), description].filter(Boolean).join('\n\n');
}

function property(lines: string[], name: string): Property | undefined {
  const pattern = new RegExp(`^${name}((?:;(?:"[^"]*"|[^":])*)?):(.*)$`, 'i');
  for (const line of lines) {
    const [, parameters = '', value] = pattern.exec(line) ?? [];
    if (value !== undefined) return { value: value.trim(), parameters };
  }
  return undefined;
}

function parameter({ parameters }: Property, name: string): string {
  // Only one of the two groups matches, and `join` turns the undefined one into nothing.
  return new RegExp(`;${name}=(?:"([^"]*)"|([^;]*))`, 'i').exec(parameters)?.slice(1).join('') ?? '';
}

function wordsIn(event: string[], name: string): string {
  return collapseSpaces(unescaped(property(event, name)?.value ?? ''));
}

function unescaped(text: string): string {
  // One pass over the text, so an escaped backslash followed by "n" stays a backslash and an "n"
  // and doesn't become a line break.
  return text.replace(/\\([\\;,nN])/g, (_, character) => (/n/i.test(character) ? '\n' : character));
}

function personText(person: Property): string {
  const address = person.value.replace(/^mailto:/i, '');
  const name = collapseSpaces(parameter(person, 'CN'));
  return name && name !== address ? `${name} <${address}>` : address;
}

/** "2027-03-04 12:00 to 13:00 (Europe/Berlin)" */
function timeText(event: string[]): string {
  const start = property(event, 'DTSTART');
  if (!start) return '';
  const [from, until] = [readableTime(start.value), readableTime(property(event, 'DTEND')?.value ?? '')];
  const zone = start.value.endsWith('Z') ? 'UTC' : parameter(start, 'TZID');
  // Used to drop the day from an end on the same day; an end on another day keeps its date.
  const [day = ''] = from.split(' ');
  // The end of an event that fills whole days is the day after it.
  const end = from.includes(' ') && until ? ` to ${until.replace(`${day} `, '')}` : '';
  return `${from}${end}${zone && ` (${zone})`}`;
}

/**
 * Turns "20270304T120000" into "2027-03-04 12:00", and a bare date into the date alone. Anything
 * else is returned as written.
 */
function readableTime(value: string): string {
  const [, year, month, day, hour, minute] = /^(\d{4})(\d\d)(\d\d)(?:T(\d\d)(\d\d))?/.exec(value) ?? [];
  if (!year) return value;
  return `${year}-${month}-${day}${hour ? ` ${hour}:${minute}` : ''}`;
}
