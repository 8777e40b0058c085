// The brains that run on a phone, and what fits into its memory: a phone closes, without warning, an app that takes too much.

import type { ModelChoice } from '../../core/models/local/local-models.ts';
import { MODEL_HUB } from '../app-settings.ts';
import type { BrainSource, Platform } from '../messages.ts';

export interface PhoneModel extends BrainSource {
  bytes: number;
  /** What one token of chat memory takes. */
  kvBytesPerToken: number;
}

export interface BrainFit {
  model: string;
  contextLength: number;
  fits: boolean;
}

export const SMALLEST_BRAIN = qwen3('0.6B', 397_000_000, 114_688);

/** The smallest first. */
export const PHONE_MODELS = [
  SMALLEST_BRAIN,
  qwen3('1.7B', 1_107_000_000, 114_688),
  qwen3('4B', 2_497_000_000, 147_456),
];

export const PHONE_BRAIN_CHOICES: [ModelChoice, ...ModelChoice[]] = [
  {
    model: 'qwen3:0.6b',
    label: 'Tiny',
    sizeGB: 0.4,
    memoryGB: 3,
    description: 'The quickest, and the simplest. Works on almost any phone.',
  },
  {
    model: 'qwen3:1.7b',
    label: 'Small',
    sizeGB: 1.1,
    memoryGB: 6,
    description: 'Quick, and smarter than Tiny. Good for phones from the last few years.',
  },
  {
    model: 'qwen3:4b',
    label: 'Light',
    sizeGB: 2.5,
    memoryGB: 8,
    description: 'The smartest a phone can run. Made for phones with 8 GB of memory or more.',
  },
];

const OVERHEAD_BYTES = 450_000_000;
const USABLE_SHARE = 0.85;
const CONTEXT_LADDER = [8192, 4096, 2048, 1024];

function qwen3(size: string, bytes: number, kvBytesPerToken: number): PhoneModel {
  const file = `Qwen3-${size}-Q4_K_M.gguf`;
  const url = `${MODEL_HUB}/unsloth/Qwen3-${size}-GGUF/resolve/main/${file}`;
  return { model: `qwen3:${size.toLowerCase()}`, file, url, bytes, kvBytesPerToken };
}

export const findPhoneModel = (model: string) => PHONE_MODELS.find((entry) => entry.model === model);

export const findBrainChoice = (model: string) =>
  PHONE_BRAIN_CHOICES.find((choice) => choice.model === model);

/** Never the largest. */
export const defaultBrainFor = (memoryGB: number): string => (memoryGB >= 6 ? 'qwen3:1.7b' : 'qwen3:0.6b');

/** The chat memory of a brain whose needs aren't known. */
export const contextFor = (memoryGB: number): number => (memoryGB >= 12 ? 16_384 : 8192);

export const memoryGBFromBytes = (bytes: number): number => Math.max(1, Math.round(bytes / 1e9));

/** The bytes that the app may take, where the phone doesn't say. */
export const availableEstimate = (platform: Platform, memoryGB: number): number =>
  Math.round(memoryGB * 1e9 * (platform === 'ios' ? 0.45 : 0.6));

const brainFootprint = ({ bytes, kvBytesPerToken }: PhoneModel, tokens: number) =>
  Math.round(bytes * 1.1 + kvBytesPerToken * tokens + OVERHEAD_BYTES);

/** The longest chat memory that fits, or else the shortest there is. */
export function fitContext(entry: PhoneModel, availableBytes: number, maxContext = Infinity): BrainFit {
  const fitting = CONTEXT_LADDER.find(
    (tokens) => tokens <= maxContext && brainFootprint(entry, tokens) <= availableBytes * USABLE_SHARE,
  );
  return {
    model: entry.model,
    contextLength: fitting ?? Math.min(...CONTEXT_LADDER),
    fits: fitting !== undefined,
  };
}

/** For an owner who has chosen none: the phone's default, or the next smaller one that fits and isn't to be skipped. */
export function startingBrain(
  memoryGB: number,
  availableBytes: number,
  skip: string[] = [],
  contexts: Record<string, number> = {},
): BrainFit {
  const fitOf = (entry: PhoneModel) => fitContext(entry, availableBytes, contexts[entry.model]);
  const largest = PHONE_MODELS.findIndex(({ model }) => model === defaultBrainFor(memoryGB));
  const candidates = PHONE_MODELS.slice(0, largest + 1).map(fitOf);
  return candidates.findLast(({ model, fits }) => fits && !skip.includes(model)) ?? fitOf(SMALLEST_BRAIN);
}
