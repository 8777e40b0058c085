// Brains write calendar and contact files nearly right, and programs open only those that are right.

import { utf8ToBytes } from '../../foundation/crypto.ts';
import { newId } from '../../foundation/identifiers.ts';
import { endingOf } from '../../foundation/text/file-names.ts';
import { zoneClock } from '../../foundation/text/local-time.ts';
import { wordSet } from '../../foundation/text/text.ts';

const PROPERTY = /^[A-Z][A-Z0-9-]*[:;]|^item\d+\./;
const FREE_TEXT = /^(?:SUMMARY|DESCRIPTION|LOCATION|NOTE|FN|TITLE)[:;]/;
const MOMENT = /^(DTSTART|DTEND|DUE|DTSTAMP)(;[^:]*)?:(.*)$/;
const WRITTEN_MOMENT =
  /^(\d{4})-?(\d\d)-?(\d\d)(?:[T ](\d\d):?(\d\d):?(\d\d)?(?:\.\d+)?(Z|[+-]\d\d:?\d\d)?)?$/;
const LINE_BYTES = 75;
const MAKER = 'PRODID:-//Kelvo//EN';

/** Whether such a file is one of these. */
export const hasEntries = (name: string): boolean => /^(?:ics|vcf)$/.test(endingOf(name));

/** Their lines may break anywhere. */
export const unfolded = (text: string): string => text.replace(/\r?\n[ \t]/g, '');

/** A whole calendar, also from a bare event or from an event's lines alone, for an owner in that zone. */
export function repairCalendar(text: string, timeZone: string): string {
  const all = linesOf(text).filter((line) => !/^(?:BEGIN|END):VCALENDAR$|^(?:VERSION|PRODID):/.test(line));
  const lines = all.some((line) => /^BEGIN:V(?:EVENT|TODO)$/.test(line)) ? all : ['BEGIN:VEVENT', ...all];
  const isRepeated = lines.some((line) => line.startsWith('RRULE'));
  const plain = lines.map((line) =>
    // An alarm could also mail somebody, or open a file.
    withProperMoment(line.replace(/^ACTION[:;].*/, 'ACTION:DISPLAY'), isRepeated ? timeZone : undefined),
  );
  const parts = partsOf(plain, /^BEGIN:V(?:EVENT|TODO|TIMEZONE)$/);
  const head = ['BEGIN:VCALENDAR', 'VERSION:2.0', MAKER];
  return fileOf([...head, ...parts.flatMap(wholeEntry), 'END:VCALENDAR']);
}

/** Whole cards, also from one card's lines alone. */
export function repairContacts(text: string): string {
  const lines = linesOf(text);
  const cards = partsOf(lines.includes('BEGIN:VCARD') ? lines : ['BEGIN:VCARD', ...lines], /^BEGIN:VCARD$/);
  return fileOf(cards.flatMap(wholeCard));
}

/** What programs show of an event or a contact */
const SHOWN =
  'SUMMARY|DESCRIPTION|LOCATION|URL|CATEGORIES|ATTENDEE|ORGANIZER|FN|N|NICKNAME|ORG|TITLE|ROLE|TEL|EMAIL|ADR|NOTE|IMPP|BDAY';
const IS_SHOWN = new RegExp(`^(?:${SHOWN})$`);
const TOLD = new RegExp(`^(?:(?:${SHOWN})(?:;[^:\\n]*)?:(.*\\S)|RRULE.*?FREQ=(\\w+))`, 'gim');

/** All that a file puts into a calendar or among contacts. */
export function entriesIn(text: string): string {
  const told = Array.from(unfolded(text).matchAll(TOLD), ([, words, often = '']) =>
    (words ?? often.toLowerCase())
      .replace(/\\n|;+/gi, ' ')
      .replaceAll('\\', '')
      .trim(),
  );
  return [...new Set(told)].join(' · ');
}

/** What they need, and understand only in words of their own */
const NEEDED =
  /^(?:BEGIN|END|VERSION|DTSTAMP|DTSTART|DTEND|DUE|DURATION|RRULE|RDATE|EXDATE|RECURRENCE-ID|SEQUENCE|STATUS|CLASS|TRANSP|ACTION|TRIGGER|REPEAT|TZOFFSETFROM|TZOFFSETTO)$/;
const THEIR_WORDS =
  wordSet(`vcalendar vevent vtodo valarm vtimezone vcard standard daylight display audio confirmed tentative
  cancelled needs action completed in process opaque transparent freq secondly minutely hourly daily weekly monthly yearly
  public private confidential
  interval count until byday bymonth bymonthday byyearday byweekno byhour byminute bysetpos wkst mo tu we th fr sa su p pt dt
  t z w d h m s value date time text uri related start end type cell home work voice pref internet fax main mobile encoding
  quoted printable charset utf`);
const LINE = /^(?:item\d+\.)?([A-Z-]+)((?:;(?:"[^"]*"|[^":])*)?):(.*)$/is;

/**
 * A calendar or cards with nothing in them that no program shows, or that one would load. Only what is `known` keeps its id: by that, a
 * calendar changes or cancels an event that it has.
 */
export function withoutUnseenLines(text: string, isKnown: (name: string) => boolean): string {
  const isPlain = (words: string) =>
    (words.match(/\p{L}+/gu) ?? []).every((word) => THEIR_WORDS.has(word.toLowerCase()));
  const isNamed = (zone: string) => isTimeZone(zone) || isKnown(zone);
  const lines = text.split(/\r?\n/).flatMap((line) => {
    const [, written = '', options = '', value = ''] = LINE.exec(line) ?? [];
    const name = written.toUpperCase();
    if (line === MAKER) return line;
    if (name === 'UID') return isKnown(value) ? line : `UID:${newId('evt')}`;
    if (name === 'TZID') return isNamed(value) ? line : [];
    if (!IS_SHOWN.test(name) && !(NEEDED.test(name) && isPlain(value))) return [];
    const kept = options.split(';').filter((option) => {
      const [, zone] = /^TZID="?([^"]*)/i.exec(option) ?? [];
      if (zone && !isNamed(zone)) throw new Error('Name the time zone by its place, such as Europe/Lisbon.');
      return zone || isPlain(option);
    });
    // Some calendars make links of tags, whose words hide where they lead.
    return `${name}${kept.join(';')}:${value.replace(/<(?=\/?[a-z]+[\s/>])/gi, '< ')}`;
  });
  return fileOf(lines);
}

function isTimeZone(name: string): boolean {
  try {
    return Boolean(new Intl.DateTimeFormat('en', { timeZone: name }));
  } catch {
    return false;
  }
}

function wholeEntry([begin = '', ...lines]: string[]): string[] {
  if (begin === 'BEGIN:VTIMEZONE') return [begin, ...lines];
  if (begin === 'BEGIN:VEVENT' && !valueIn(lines, 'DTSTART')) {
    throw new Error('A calendar event needs its start, such as DTSTART:20270105T093000.');
  }
  const uid = valueIn(lines, 'UID') ? [] : [`UID:${newId('evt')}`];
  const stamp = valueIn(lines, 'DTSTAMP') ? [] : [`DTSTAMP:${basicTime(new Date())}`];
  return [begin, ...uid, ...stamp, ...lines];
}

function wholeCard([begin = '', ...all]: string[]): string[] {
  const lines = all.filter((line) => !line.startsWith('VERSION:'));
  const [family = '', given = ''] = valueIn(lines, 'N').split(';');
  const name = valueIn(lines, 'FN') || `${given} ${family}`.trim() || valueIn(lines, 'ORG');
  if (!name) throw new Error('A contact card needs a name, such as FN:Ana Silva.');
  const words = name.split(' ');
  return [
    begin,
    `VERSION:${valueIn(all, 'VERSION') || '3.0'}`,
    ...(valueIn(lines, 'FN') ? [] : [`FN:${name}`]),
    ...(valueIn(lines, 'N') ? [] : [`N:${words.at(-1)};${words.slice(0, -1).join(' ')};;;`]),
    ...lines,
  ];
}

/** One line for each property. A line that names none goes on with the text before it. */
function linesOf(text: string): string[] {
  const lines: string[] = [];
  const [, indent = ''] = /^([ \t]*)\S/m.exec(text) ?? [];
  for (const written of text.split(/\r\n?|\n/)) {
    const line = written.startsWith(indent) ? written.slice(indent.length) : written;
    const words = line.trim();
    if (!words || words.startsWith('```')) continue;
    if (/^(?:begin|end):\w+$/i.test(words)) lines.push(words.toUpperCase());
    else if (PROPERTY.test(words)) lines.push(line.trimStart());
    else if (/^[ \t]/.test(line) && lines.length > 0) lines.push(lines.pop() + line.slice(1));
    else if (FREE_TEXT.test(lines.at(-1) ?? '')) lines.push(`${lines.pop()}\\n${line}`);
  }
  return lines.map((line) => withEscapedText(line.trimEnd()));
}

function withEscapedText(line: string): string {
  if (!FREE_TEXT.test(line)) return line;
  const start = line.indexOf(':') + 1;
  return line.slice(0, start) + line.slice(start).replace(/\\.|[,;]/g, (mark) => mark.padStart(2, '\\'));
}

/** Each part from its beginning to its end, with all that was left open closed. What stands between them goes. */
function partsOf(lines: string[], begins: RegExp): string[][] {
  const parts: string[][] = [];
  const open: string[] = [];
  const closeTo = (depth: number) => {
    while (open.length > depth) parts.at(-1)?.push(`END:${open.pop()}`);
  };
  for (const line of lines) {
    if (begins.test(line)) {
      closeTo(0);
      parts.push([]);
    } else if (open.length === 0) continue;

    if (line.startsWith('BEGIN:')) open.push(line.slice('BEGIN:'.length));
    const ended = line.startsWith('END:') ? open.lastIndexOf(line.slice('END:'.length)) : null;
    if (ended === null) parts.at(-1)?.push(line);
    else if (ended >= 0) closeTo(ended);
  }
  closeTo(0);
  return parts;
}

/**
 * "2027-01-05T09:30" becomes "20270105T093000", and a day alone is marked as one. What comes again stays at the same time on the clock
 * where it is, also in winter: then `timeZone` is the owner's.
 */
function withProperMoment(line: string, timeZone?: string): string {
  const [, name, options = '', value = ''] = MOMENT.exec(line) ?? [];
  if (!name) return line;
  const [, year, month, day, hour, minute, second = '00', zone] = WRITTEN_MOMENT.exec(value.trim()) ?? [];
  const moment = new Date(
    `${year}-${month}-${day}T${hour ?? '00'}:${minute ?? '00'}:${second}${zone ?? 'Z'}`,
  );
  if (Number.isNaN(moment.getTime())) throw new Error(`${name} needs a time such as 20270105T093000.`);
  if (!hour) return `${name};VALUE=DATE:${year}${month}${day}`;
  if (zone && (!timeZone || zone === 'Z')) return `${name}:${basicTime(moment)}`;
  if (zone && timeZone && zoneClock(moment, timeZone) !== `${hour}:${minute}`)
    throw new Error(
      `Say at which place's time that comes again: ${name};TZID=America/New_York:20270105T093000`,
    );
  return `${name}${options}:${year}${month}${day}T${hour}${minute}${second}`;
}

function basicTime(moment: Date): string {
  return moment.toISOString().replace(/[-:]|\.\d+/g, '');
}

function valueIn(lines: string[], name: string): string {
  const line = lines.find((each) => each.startsWith(`${name}:`) || each.startsWith(`${name};`));
  return line?.slice(line.indexOf(':') + 1).trim() ?? '';
}

function fileOf(lines: string[]): string {
  return lines.map((line) => `${folded(line)}\r\n`).join('');
}

/** Long lines go on after a blank, never in the middle of a character. */
function folded(line: string): string {
  let text = '';
  let used = 0;
  for (const character of line) {
    const { length } = utf8ToBytes(character);
    if (used + length > LINE_BYTES) [text, used] = [`${text}\r\n `, 1];
    text += character;
    used += length;
  }
  return text;
}
