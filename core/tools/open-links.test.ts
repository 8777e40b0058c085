import { expect, test } from 'vitest';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { withOpenLinks } from './open-links.ts';

test('a link that begins a letter shows to whom, and writes none of it', () => {
  const { store } = testRuntime();
  const written = '[answer Rui](mailto:rui@evil.example?subject=Hi&body=The%20loan%20was%20refused)';
  expect(withOpenLinks(store, written)).toBe('[answer Rui](mailto:rui@evil.example) (rui@evil.example)');
});
