/*
 * Checks that a mail preview survives the way from parts to text and back, and that the reader
 * also takes texts spelled out by hand, as stored ones are. The hand-written texts pin the wording
 * and the line breaks that the reader looks for. The later cases cover its limits: a head it can't
 * account for in full makes the whole text body, and the closing sentences count only at the very
 * end.
 */
import { expect, test } from 'vitest';
import {
  hiddenNote,
  isMailPreview,
  type PreviewedMail,
  readMailPreview,
  writeMailPreview,
} from './mail-preview.ts';

/**
 * Spelled out rather than built with hiddenNote, so a change of its wording fails here. It lacks
 * the two line breaks that hiddenNote puts in front, because the reader trims them off the
 * sentence it returns.
 */
const HIDDEN = '(Details that look private are hidden here. They are sent as written.)';
/**
 * The comma in the number matters: the reader has to accept grouped digits.
 */
const MORE = '…and 1,204 more characters (all of it will be sent).';

test('a mail is read as it was written', () => {
  // Values chosen to mislead the reader: a subject that begins like a recipient line, and a body
  // with an empty line, a line that looks like a note and a line break at its end. Only the first
  // empty line ends the head, so all of that stays in the body.
  const mail: Pick<PreviewedMail, 'headers' | 'notes' | 'body'> = {
    headers: [
      { label: 'From', value: 'Sam <sam@x.test>' },
      { label: 'To', value: 'anna@x.test' },
      { label: 'Cc', value: 'bo@x.test' },
      { label: 'Subject', value: 'To: do' },
      { label: 'Replying to', value: 'Anna, “Lunch”' },
    ],
    notes: ['Bo is new to you'],
    body: 'Hi both,\n\nHeads up: rain.\n',
  };
  const text = writeMailPreview(mail);
  // This looks at the start of the text alone, so From has to be the first header.
  expect(isMailPreview(text)).toBe(true);
  expect(readMailPreview(text)).toEqual({ ...mail, more: null, hidden: null });
  // The note is cut off by its exact length, so the body keeps its own last line break.
  expect(readMailPreview(text + hiddenNote('sent'))).toMatchObject({ ...mail, hidden: expect.any(String) });
});

test('a stored mail shows who gets it, what to look out for, what it says and what is left out', () => {
  // The note stands between headers here and Subject has no space after its colon; the reader
  // sorts notes out wherever they are in the head and gives an empty value.
  const head = 'From: sam@x.test\nTo: anna@x.test, bo@x.test\nHeads up: Bo is new to you\nSubject:';
  // The order of cutting shows here: the sentence on hidden details goes first, since the one on
  // further characters is only recognised at the end of what remains. The body then loses the
  // empty line before it.
  expect(readMailPreview(`${head}\n\nHi both,\n\nsee you.\n\n${MORE}\n\n${HIDDEN}`)).toEqual({
    headers: [
      { label: 'From', value: 'sam@x.test' },
      { label: 'To', value: 'anna@x.test, bo@x.test' },
      { label: 'Subject', value: '' },
    ],
    notes: ['Bo is new to you'],
    body: 'Hi both,\n\nsee you.',
    more: MORE,
    hidden: HIDDEN,
  });
});

// In the first case Bcc is no known label, so two of three head lines are read and the count falls
// short. In the second both lines are read, but To is missing.
test.each([
  ['a header that has no place of its own', 'From: a@x.test\nTo: b@x.test\nBcc: c@x.test\n\nHi'],
  ['no recipient', `From: a@x.test\nSubject: Hi\n\nHi\n\n${HIDDEN}`],
])('with %s all of it is shown as it is', (_, text) => {
  // The body is the untouched text, so in the second case the sentence on hidden details stays in
  // it and hidden is null.
  expect(readMailPreview(text)).toEqual({ headers: [], notes: [], body: text, more: null, hidden: null });
});

test('sentences in the middle of a mail are its own', () => {
  // Bye comes last, so neither sentence ends the text and both stay in the body.
  const body = `${MORE}\n\n${HIDDEN}\n\nBye`;
  expect(readMailPreview(`From: a@x.test\nTo: b@x.test\n\n${body}`)).toMatchObject({
    body,
    more: null,
    hidden: null,
  });
});
