/*
 * Feeds malformed message data to the readers and pins what they drop, what they repair and how
 * they word the result. An entry without a usable id or path is dropped, while a bad name, type or
 * size gets a default.
 */
import { expect, test } from 'vitest';
import {
  attachmentPreview,
  attachmentsOf,
  cleanPeaks,
  documentRef,
  readFiles,
  voiceClock,
  voiceNoteOf,
} from './message-data.ts';

const file = (name: string, type = 'text/plain') => ({ id: 'att_0123abcd', name, type, bytes: 5 });

test('attachments are read as far as they make sense', () => {
  // Null and the upper-case id are dropped; the blank name and the negative size are only
  // replaced.
  const attachments = [
    null,
    { id: 'att_ABCDEFGH' },
    { id: 'att_0123abcd', name: '  ', bytes: -5 },
    file('b'),
  ];
  expect(attachmentsOf({ attachments })).toEqual([
    { id: 'att_0123abcd', name: 'file', type: 'application/octet-stream', bytes: 0 },
    file('b'),
  ]);
  expect(attachmentsOf({ attachments: Array(12).fill(file('a')) })).toHaveLength(10);
  expect(attachmentsOf({ attachments: 'a' })).toEqual([]);
});

// An SVG counts as a file, not a photo, and one file that is no picture turns the whole line into
// "Files".
test.each([
  [[], null],
  [[file('a', 'image/png')], 'Photo'],
  [[file('a', 'image/png'), file('b', 'image/gif')], '2 photos'],
  [[file('a', 'image/svg+xml')], 'File: a'],
  [[file('a'), file('b', 'image/png')], 'Files: a and b'],
  [[file('a'), file('b'), file('c')], 'Files: a and 2 more'],
])('attachments %j read as %s', (attachments, preview) => {
  expect(attachmentPreview({ attachments })).toBe(preview);
});

test('a voice note has a length that can be, and peaks only when all are numbers', () => {
  expect(
    voiceNoteOf({ voiceNote: { seconds: 125, transcript: 'hi', audio: '../x', peaks: [130, -3, 7.6] } }),
  ).toEqual({ seconds: 125, transcript: 'hi', audio: '', peaks: [100, 0, 8] });
  // 125 seconds is the limit, so 125.5 is out, and NaN fails the range comparison.
  for (const seconds of [0, 125.5, Number.NaN, '7'])
    expect(voiceNoteOf({ voiceNote: { seconds } })).toBeNull();
  expect(cleanPeaks([1, 2, 'x'])).toEqual([]);
  // The list is cut to 64 before the check, so the bad 65th entry does no harm.
  expect(cleanPeaks([...Array(64).fill(1), 'x'])).toHaveLength(64);
  // 0.2 rounds to 0 and is raised to 1, so no note shows 0:00.
  expect([0.2, 61.4, 125].map(voiceClock)).toEqual(['0:01', '1:01', '2:05']);
});

test('a handed-in document and shared files are read from their messages', () => {
  const document = { id: 'doc_1', title: ' Plan ', words: 0 };
  expect(documentRef({ data: { document } })).toEqual({ id: 'doc_1', title: 'Plan', summary: '' });
  expect(documentRef({ data: { document: { id: 'doc_1', title: ' ' } } })).toBeNull();

  // Without a name, the last part of the path serves, with either kind of slash. An unknown size
  // is null rather than 0, and a path with a NUL character is dropped.
  const files = [
    { path: 'C:\\Docs\\a.txt' },
    { path: '/b/', name: 'B', bytes: 3, type: 'x' },
    { path: 'a\0b' },
  ];
  expect(readFiles({ data: { files } })).toEqual([
    { path: 'C:\\Docs\\a.txt', name: 'a.txt', bytes: null, type: '' },
    { path: '/b/', name: 'B', bytes: 3, type: 'x' },
  ]);
});
