/*
 * Builds the first bytes of pictures by hand and checks that `isTooLarge` finds their size in each
 * format, without any real picture.
 */
import { deflateSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { isTooLarge } from './picture-size.ts';

/**
 * Latin-1 keeps one byte per character; in UTF-8, `\x89` would become two. The deflated tail is
 * only filler.
 */
const bytes = (...parts: (string | number[])[]) =>
  new Uint8Array(
    Buffer.concat([...parts.map((part) => Buffer.from(part as string, 'latin1')), deflateSync('x')]),
  );
/**
 * A six-byte part comes first and must be skipped. 78, 32 is 0x4E20, or 20,000; the height stands
 * before the width.
 */
const jpeg = (height: number[]) =>
  bytes([255, 216, 255, 224, 0, 6, 1, 2, 3, 4, 255, 194, 0, 17, 8, ...height, 78, 32], 'x'.repeat(20));

test.each([
  ['PNG', bytes('\x89PNG\r\n\x1a\n\0\0\0\rIHDR', [0, 0, 78, 32, 0, 0, 78, 32])],
  ['GIF', bytes('GIF89a', [32, 78, 32, 78], 'x'.repeat(20))],
  ['JPEG', jpeg([78, 32])],
  ['WebP', bytes('RIFF\0\0\0\0WEBPVP8X\0\0\0\0\0\0\0\0', [32, 78, 0, 32, 78, 0], '\0\0\0')],
  ['lossless WebP', bytes('RIFF\0\0\0\0WEBPVP8L\0\0\0\0/', [255, 255, 255, 15], '\0\0\0')],
  ['AVIF', bytes('\0\0\0\x1cftypavif', 'x'.repeat(20), 'ispe\0\0\0\0', [0, 0, 78, 32, 0, 0, 78, 32])],
])('a small %s file with 20,000 dots each way is known by its first bytes', (_, picture) => {
  expect(isTooLarge(picture)).toBe(true);
});

test('other pictures are small enough, also cut off ones', () => {
  expect([jpeg([0, 32]), jpeg([78, 32]).subarray(0, 12), new Uint8Array()].map(isTooLarge)).toEqual([
    false,
    false,
    false,
  ]);
});
