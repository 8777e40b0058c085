/*
 * Checks the splitting of commands and settings through `sourceFromForm`, as the parsers
 * themselves aren't exported.
 */
import { expect, test } from 'vitest';
import { EMPTY_APP_FORM, sourceFromForm } from './app-form.ts';

test('a command line and its settings are read as a person would write them', () => {
  // Covers an empty quoted argument, which is kept, an apostrophe within a word, and a quote that
  // is never closed, which stays as typed.
  const command = ` serve '/my files' "" it's --port 8080 "open`;
  // `A` comes twice and the later line wins, with its second "=" kept in the value. `1C` is
  // dropped because a name can't begin with a digit.
  const env = 'A=1\n  B = two words  \n# note\n1C=no\nA=3=4';
  expect(sourceFromForm({ ...EMPTY_APP_FORM, way: 'command', name: 'Files', command, env })).toEqual({
    name: 'Files',
    config: {
      command: 'serve',
      args: ['/my files', '', "it's", '--port', '8080', '"open'],
      env: { A: '3=4', B: 'two words' },
    },
  });
});
