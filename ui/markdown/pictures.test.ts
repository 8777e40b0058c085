/*
 * Checks that without a picture route in the transport only an address marked `found` is loaded,
 * while one from a brain becomes the empty picture.
 */
import { expect, test } from 'vitest';
import { setTransport, transport } from '../client/transport.ts';
import { pictureSrc } from './pictures.ts';

test('a phone asks no site for a picture whose address a brain wrote', () => {
  const address = 'https://evil.example/a.png?q=445566';
  expect(pictureSrc(address)).toMatch(/^\/api\/img\?/);
  setTransport({ ...transport(), pictures: undefined });
  expect(pictureSrc(address)).toBe('data:,');
  expect(pictureSrc(address, { found: true })).toBe(address);
});
