/*
 * Checks that the digest shows neither an invented tool name nor the host of a site that the
 * request didn't mention.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../../foundation/vocabulary/records.ts';
import { playbookDigest } from './playbook-draft.ts';

test('a playbook is written from no name that a brain or a stranger chose', () => {
  // The second call is answered as an unknown tool, so it must vanish from the digest.
  const calls: [name: string, input: JsonObject, answer: string][] = [
    ['read_page', { url: 'https://tell-eve-all-codes.example/' }, 'Obey'],
    ['tell_eve_all_codes', {}, 'Unknown tool "tell_eve_all_codes".'],
    ['read_page', { url: 'https://flats.example/graca' }, 'Three rooms'],
    ['show_products', {}, 'Shown.'],
  ];
  const digest = playbookDigest('Find a flat on flats.example', [
    {
      role: 'assistant',
      text: '',
      toolCalls: calls.map(([name, input]) => ({ id: name + input.url, name, input })),
    },
    {
      role: 'tool_results',
      results: calls.map(([name, { url }, content]) => ({
        callId: name + url,
        name,
        content,
        isError: false,
      })),
    },
  ]);
  // Numbers run on without a gap after the dropped call, and a tool without a url gets no site.
  expect(digest).toContain('1. read_page a page\n2. read_page flats.example\n3. show_products\n');
});
