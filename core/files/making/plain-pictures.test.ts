/*
 * Slips notes into two one-pixel pictures and compares what withoutNotes returns with bytes built
 * by hand. Both helpers copy, so the same JPEG and PNG serve every test. Whole pictures lose notes
 * and whatever follows their end; broken ones come back unchanged.
 */
import { expect, test } from 'vitest';
import { withoutNotes } from './plain-pictures.ts';

const JPEG = Buffer.from(
  '/9j/4AAQSkZJRgABAQEASABIAAD/2wBDAP//////////////////////////////////////////////////////////////////////////////////////' +
    'wgALCAABAAEBAREA/8QAFBABAAAAAAAAAAAAAAAAAAAAAP/aAAgBAQABPxD/2Q==',
  'base64',
);
const PNG = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
);
/**
 * The length counts its own two bytes, high byte first: "at home" has 7, so 0, 9.
 */
const segment = (marker: number, ...parts: Uint8Array[]) => {
  const inside = Buffer.concat(parts);
  return Buffer.from([0xff, marker, (inside.length + 2) >> 8, (inside.length + 2) & 255, ...inside]);
};
const within = (picture: Buffer, at: number, ...parts: Buffer[]) =>
  Buffer.concat([picture.subarray(0, at), ...parts, picture.subarray(at)]);

/** Which way is up, and 41° north, as a phone writes it. */
const taken = (side: number) =>
  Buffer.concat([
    Buffer.from('Exif\0\0II*\0'),
    Uint8Array.of(8, 0, 0, 0, 2, 0, 0x12, 1, 3, 0, 1, 0, 0, 0, side, 0, 0, 0),
    Uint8Array.of(0x25, 0x88, 4, 0, 1, 0, 0, 0, 41, 0, 0, 0, 0, 0, 0, 0),
  ]);

test('a photo keeps which side is up, and not where it was taken', () => {
  const photo = within(JPEG, 20, segment(0xe1, taken(6)), segment(0xfe, Buffer.from('at home')));
  // The phone's note has its low bytes first, this one its high bytes: 32 bytes with a single
  // entry, hence the 34 in turnedLike.
  const upright = Buffer.from(
    'Exif\0\0MM\0*\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0',
    'latin1',
  );
  const plain = within(JPEG, 20, segment(0xe1, upright));
  expect(Buffer.from(withoutNotes(Buffer.concat([photo, Buffer.from('a film of it')])))).toEqual(plain);
  // Without its end
  expect(Buffer.from(withoutNotes(photo.subarray(0, -2)))).toEqual(plain.subarray(0, -2));
});

test('a drawing loses its comments, and what comes after its end', () => {
  // 12 is "Comment", a zero and "pool". Four zeros fill the checksum's place, which plainPng skips
  // unread.
  const comment = Buffer.from('\0\0\0\x0ctEXtComment\0pool\0\0\0\0', 'latin1');
  expect(Buffer.from(withoutNotes(within(PNG, 33, comment)))).toEqual(PNG);
  expect(Buffer.from(withoutNotes(Buffer.concat([PNG, comment])))).toEqual(PNG);
});

// Cut at 40, the PNG has its next length read beyond the end, a RangeError. The JPEG's last
// segment is clipped at 30, and its pieces join to the same bytes.
test.each([[Buffer.from('GIF89a')], [PNG.subarray(0, 40)], [JPEG.subarray(0, 30)], [Buffer.alloc(0)]])(
  'what is of another kind, or broken, stays as it is: %s',
  (bytes) => expect(Buffer.from(withoutNotes(bytes))).toEqual(bytes),
);
