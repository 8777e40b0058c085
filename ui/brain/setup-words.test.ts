/*
 * Checks the wording and the choices that are derived from a setup view, without drawing any
 * screen. One builder makes a complete view of a computer with Ollama running and no brain yet,
 * and the cases override only the fields they are about. The expected texts are matched in whole
 * or in part, so a change of wording or of a threshold in the advice can break them.
 */
import { expect, test } from 'vitest';
import type { ManagedSetup } from '../../api/views.ts';
import { MODEL_CHOICES } from '../../core/models/local/local-models.ts';
import { bestBrainChoice, downloadLine, shouldAutoDownload } from './setup-texts.ts';
import { speedAdvice } from './speed-advice.ts';

const computer = { platform: 'win32', arch: 'x64', memoryGB: 16, appleSilicon: false };

/**
 * The given fields are spread last and win. They replace whole values, so a case that changes one
 * part of `computer` must spread the rest itself.
 */
const view = (fields: Partial<ManagedSetup>): ManagedSetup => ({
  managed: true,
  ollama: { running: true, version: '0.30.0' },
  model: 'qwen3.5',
  ready: false,
  installed: [],
  computer,
  recommended: 'qwen3.5',
  choices: MODEL_CHOICES.map((choice) => ({ ...choice, fits: true, needsNewerOllama: false })),
  download: null,
  processor: null,
  shortMode: false,
  speed: [],
  ...fields,
});

/**
 * The 2000 prompt tokens are above the 1500 that cacheAdvice asks for, so giving cachedTokens is
 * enough to make a reply count there; null leaves it out.
 */
const reply = (firstTokenMs: number, more: Partial<ManagedSetup['speed'][number]> = {}) => ({
  ...{ firstTokenMs, totalMs: 0, promptTokens: 2000, cachedTokens: null, outputTokens: 1, thinking: false },
  ...more,
});

const cpu = { where: 'cpu', gpuShare: 0, contextLength: null } as const;

// Only the keys named are compared, but an array must match in length, so `warnings: []` demands
// that there are none. Four waits of 2, 3, 5 and 7 seconds give the upper middle one, 5.0 s. On
// the processor with Small in use, 9 seconds stay under the 15-second limit and 16 go over it,
// which brings up Tiny.
test.each<[Partial<ManagedSetup>, object]>([
  [{ speed: [2000, 3000, 5000, 7000].map((ms) => reply(ms)) }, { line: 'Replies start in about 5.0 s' }],
  [{ speed: [reply(900), reply(60_000, { thinking: true })] }, { line: 'Replies start in under a second' }],
  [{ speed: [reply(12_000, { thoughtMs: 9000 })] }, { notes: [expect.stringMatching('9.0 s of 12 s')] }],
  [
    { processor: cpu, model: 'my-own' },
    { line: 'On the processor', action: { model: 'qwen3.5:2b' } },
  ],
  [
    { processor: cpu, model: 'qwen3.5:2b', speed: [reply(9000)] },
    { warnings: [], action: null },
  ],
  [{ processor: cpu, model: 'qwen3.5:2b', speed: [reply(16_000)] }, { action: { label: 'Switch to Tiny' } }],
  [
    { processor: { where: 'mixed', gpuShare: 0.6, contextLength: 8192 } },
    { warnings: [expect.stringMatching('8K tokens'), expect.stringMatching('Part of the brain')] },
  ],
  [
    { speed: [1800, 200].map((cachedTokens) => reply(500, { cachedTokens })) },
    { warnings: [expect.stringMatching('re-reading')] },
  ],
])('speed advice %#', (fields, advice) => {
  expect(speedAdvice(view(fields))).toMatchObject(advice);
});

// The times sit at the edges: 59 seconds is still under a minute, and 3590 rounds up to a full
// hour. The last case shows that the status outranks both size and time.
test.each([
  ['pulling', 59, '1.2 of 4.0 GB · less than a minute left'],
  ['pulling', 80, '1.2 of 4.0 GB · about 1 minute left'],
  ['pulling', 3590, '1.2 of 4.0 GB · about 1 hour left'],
  ['Verifying sha256', 0, 'Checking the download…'],
])('%s with %i seconds to go', (status, seconds, line) => {
  const download = { model: '', status, completedBytes: 1.23e9, totalBytes: 4e9, done: false, error: null };
  expect(downloadLine(download, seconds)).toBe(line);
});

test('a brain that is here goes before a download, and a phone never downloads unasked', () => {
  // The recommended brain isn't installed here, so the later of the two installed ones in the list
  // is expected.
  expect(bestBrainChoice(view({ installed: ['qwen3.5:0.8b', 'qwen3.5:4b'] })).label).toBe('Light');
  // Apart from the platform this view meets every condition for an automatic start, so the phone
  // alone makes it false.
  expect(shouldAutoDownload(view({ computer: { ...computer, platform: 'ios' } }))).toBe(false);
});
