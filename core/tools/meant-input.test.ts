/*
 * Runs parseMeant against one strict schema, first with inputs that it can mend and then with
 * inputs that must still fail after mending.
 */
import { expect, test } from 'vitest';
import { z } from 'zod';
import { parseMeant } from './meant-input.ts';

/**
 * Strict objects report "more" and "why" as unrecognized keys, which is what lets the mending
 * delete them, also inside "place".
 */
const schema = z.strictObject({
  text: z.string(),
  count: z.number().int().min(1).optional(),
  loud: z.boolean().default(false),
  mood: z.enum(['calm', 'merry']).optional(),
  tags: z.array(z.string()).optional(),
  place: z.strictObject({ lat: z.number() }).optional(),
});

test.each([
  [
    { text: 'a', count: null, loud: null, mood: '', tags: null },
    { text: 'a', loud: false },
  ],
  [
    { text: 5, count: '3', loud: 'True', mood: 'Merry' },
    { text: '5', count: 3, loud: true, mood: 'merry' },
  ],
  [
    { text: 'a', tags: 'one' },
    { text: 'a', loud: false, tags: ['one'] },
  ],
  [
    { text: 'a', tags: '["one", 2]' },
    { text: 'a', loud: false, tags: ['one', '2'] },
  ],
  [
    { text: 'a', place: '{"lat": "1.5", "why": "x"}', more: 1 },
    { text: 'a', loud: false, place: { lat: 1.5 } },
  ],
])('%j is read as it was meant', (input, meant) => {
  expect(parseMeant(schema, input)).toMatchObject({ success: true, data: meant });
});

// "0" does become the number 0, but then breaks the minimum of 1, which no mending touches. A null
// "text" is deleted, and is then missing though required.
test.each([{ text: null }, { text: 'a', count: 'three' }, { text: 'a', count: '0' }, { text: {} }, {}])(
  '%j stays wrong',
  (input) => {
    expect(parseMeant(schema, input).success).toBe(false);
  },
);
