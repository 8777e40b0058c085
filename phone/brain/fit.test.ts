/*
 * Checks which brain and how much chat memory a phone starts with, first from its memory alone,
 * then with the limits that a journal draws from earlier rounds. The journals share one set of
 * marks, which carries the history from one round to the next.
 */
import { expect, test } from 'vitest';
import { marksInMemory } from '../host/marks.fixture.ts';
import { availableEstimate, startingBrain } from './catalogue.ts';
import { BrainJournal } from './journal.ts';

test.each([
  ['android', 4, { model: 'qwen3:0.6b', contextLength: 8192, fits: true }],
  ['ios', 6, { model: 'qwen3:1.7b', contextLength: 4096, fits: true }],
  ['android', 16, { model: 'qwen3:1.7b', contextLength: 8192, fits: true }],
  ['ios', 2, { model: 'qwen3:0.6b', contextLength: 1024, fits: false }],
] as const)('%s with %i GB starts with what fits', (platform, memoryGB, fit) => {
  expect(startingBrain(memoryGB, availableEstimate(platform, memoryGB))).toEqual(fit);
});

test('an app that keeps being closed while it thinks asks for less each time, until an update', () => {
  const marks = marksInMemory();
  const steps = Array.from({ length: 8 }, () => {
    const journal = new BrainJournal(marks, '1', true);
    // With 5e9 bytes both brains fit at 8192 tokens, so each step down below comes from the
    // journal's limits.
    const { model, contextLength } = startingBrain(8, 5e9, journal.limits.skip, journal.limits.contexts);
    journal.setBrain('loading', model, contextLength);
    journal.setBrain('thinking');
    return `${journal.strike?.action} ${model} ${contextLength}`;
  });
  expect(steps).toEqual([
    'undefined qwen3:1.7b 8192',
    'smaller-memory qwen3:1.7b 4096',
    'smaller-memory qwen3:1.7b 2048',
    'lighter-brain qwen3:0.6b 8192',
    'smaller-memory qwen3:0.6b 4096',
    'smaller-memory qwen3:0.6b 2048',
    'lighter-brain qwen3:0.6b 2048',
    'nothing-left qwen3:0.6b 2048',
  ]);

  const last = new BrainJournal(marks, '1', true);
  last.setBrain('ready', 'qwen3:0.6b', 2048);
  last.setFront(false);
  expect(new BrainJournal(marks, '2', true)).toMatchObject({
    strike: null,
    limits: { skip: [], strikes: 0 },
  });
});
