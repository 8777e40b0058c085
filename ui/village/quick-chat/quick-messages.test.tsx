/*
 * Renders the list to plain markup, with no browser, and looks for a notice's full text in it.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { aMessage } from '../../../tests/fixtures/records.ts';
import type { LiveVorl } from '../../client/live/use-vorl.ts';
import { QuickMessages } from './quick-messages.tsx';

test('a warning below an answer shows in the quick chat, too', () => {
  const warning = 'PT50 0035: from rui@new.example.';
  const messages = [aMessage({ text: 'Pay it to PT50 0035.' }), aMessage({ kind: 'notice', text: warning })];
  // Holds only the fields that this render reads, hence the cast by way of unknown.
  const state = { vorl: { name: 'Pip' }, phase: null, thinking: false, messages } as unknown as LiveVorl;
  expect(renderToStaticMarkup(<QuickMessages state={state} />)).toContain(warning);
});
