/*
 * Checks the price lookup by model id, and how a service's list is narrowed to the offered models
 * and the suggested one. The gpt-5x4-mini row shows that the dot in the patterns is literal: it
 * gets the fallback price and counts as unknown.
 */
import { expect, test } from 'vitest';
import { chatModels, isKnownPrice, priceOf, suggestedModel } from './prices.ts';

test.each([
  ['GPT-6-Sol', { inUsd: 2, outUsd: 10 }, true],
  ['gpt-5.4-mini', { inUsd: 0.75, outUsd: 4.5 }, true],
  ['gpt-5x4-mini', { inUsd: 2, outUsd: 12 }, false],
])('%s has its price', (model, price, known) => {
  expect(priceOf(model)).toEqual(price);
  expect(isKnownPrice(model)).toBe(known);
});

test('of what a service lists, only its chat models are offered, the everyday one first', () => {
  const listed = [
    'o5',
    'gpt-6-sol',
    'gpt-6-luna',
    'gpt-6-luna-2026-05-01',
    'gpt-6-tts',
    'omni-moderation',
    'whisper-1',
  ];
  expect(chatModels(listed)).toEqual(['gpt-6-luna', 'gpt-6-sol', 'o5']);
  expect(suggestedModel(chatModels(listed))).toBe('gpt-6-luna');
  expect(suggestedModel(['o5'])).toBe('o5');
  expect(suggestedModel([])).toBeNull();
});
