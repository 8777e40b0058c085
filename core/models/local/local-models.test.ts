/*
 * Checks the rules that pick a brain for a computer, and how names and versions of models are
 * compared. The cases sit close to the limits, where a small change in a rule would show.
 */
import { expect, test } from 'vitest';
import type { ComputerInfo } from './computer-info.ts';
import { recommendModel, versionAtLeast } from './local-models.ts';
import { hasModel } from './ollama.ts';

const mac: ComputerInfo = { platform: 'darwin', arch: 'arm64', memoryGB: 16, appleSilicon: true };
const working = (where: 'gpu' | 'mixed' | 'cpu') => ({ where, gpuShare: 0, contextLength: null });

// Balanced asks for 16 GB and accepts 90% of it, 14.4, so 14 GB falls to Light.
test.each([
  ['a Mac with 16 GB', mac, null, 'Balanced'],
  ['a Mac with 14 GB', { ...mac, memoryGB: 14 }, null, 'Light'],
  ['an Intel Mac, however large', { ...mac, appleSilicon: false, memoryGB: 64 }, null, 'Small'],
  [
    'a computer that works on its processor',
    { ...mac, platform: 'linux', appleSilicon: false },
    working('cpu'),
    'Small',
  ],
  ['a computer whose graphics chip is too small', mac, working('mixed'), 'Light'],
])('%s is recommended a brain that suits it', (_, info, processor, label) => {
  expect(recommendModel(info, processor).label).toBe(label);
});

// Three parts count: "0.35" is decided by 35 against 34, and "rc1" is a fourth part that is
// dropped.
test.each([
  ['0.34.1', false],
  ['v0.34.2', true],
  ['0.35', true],
  ['0.34.2-rc1', true],
  [null, true],
  ['unknown', true],
])('version %s is at least 0.34.2: %s', (version, isNewEnough) => {
  expect(versionAtLeast(version, '0.34.2')).toBe(isNewEnough);
});

test('a model without a tag is its latest one', () => {
  expect(hasModel(['qwen3.5:latest'], 'Qwen3.5')).toBe(true);
  expect(hasModel(['qwen3.5:latest'], 'qwen3.5:4b')).toBe(false);
});
