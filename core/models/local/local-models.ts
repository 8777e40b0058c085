// The brains offered for this computer, and the rules that tell which of them suits it.

import type { ComputerInfo } from './computer-info.ts';

/** Where a loaded model does its work. */
export interface ProcessorShare {
  where: 'gpu' | 'mixed' | 'cpu';
  /** From 0 to 1. */
  gpuShare: number;
  contextLength: number | null;
}

export interface ModelChoice {
  /** Its name at Ollama. */
  model: string;
  label: string;
  sizeGB: number;
  /** What the computer should have. */
  memoryGB: number;
  /** The lowest version that runs it. */
  needsOllama?: string;
  description: string;
}

/** A community build on a public model hub. Its publisher isn't known yet: no account there can have this name. */
const SHARP_MODEL = 'hf.co/publisher--unknown/Spark-X2.5-4B-GGUF:Q4_K_M';

const TINY: ModelChoice = {
  model: 'qwen3.5:0.8b',
  label: 'Tiny',
  sizeGB: 1,
  memoryGB: 4,
  description: 'The quickest, and the simplest. For older computers without a graphics chip.',
};
const SMALL: ModelChoice = {
  model: 'qwen3.5:2b',
  label: 'Small',
  sizeGB: 2.7,
  memoryGB: 6,
  description: 'Quick on computers without a graphics chip, and smarter than Tiny.',
};
const LIGHT: ModelChoice = {
  model: 'qwen3.5:4b',
  label: 'Light',
  sizeGB: 3.4,
  memoryGB: 8,
  description: 'Quick and small. Good for everyday help on most computers.',
};
const SHARP: ModelChoice = {
  model: SHARP_MODEL,
  label: 'Sharp',
  sizeGB: 2.4,
  memoryGB: 8,
  needsOllama: '0.34.2',
  description:
    'Good at following detailed instructions and using tools, at the size of Light. New, so how it chats is for you to try.',
};
const BALANCED: ModelChoice = {
  model: 'qwen3.5',
  label: 'Balanced',
  sizeGB: 6.6,
  memoryGB: 16,
  description: 'Smarter at planning and writing. Best for computers with 16 GB or more.',
};
const NATURAL: ModelChoice = {
  model: 'gemma4:12b',
  label: 'Natural',
  sizeGB: 8,
  memoryGB: 16,
  needsOllama: '0.20.0',
  description:
    'Chats more like a person: shorter, warmer replies. Best on a Mac with Apple silicon or a computer with a graphics chip, and slower on a processor alone.',
};
const POWERFUL: ModelChoice = {
  model: 'qwen3.5:27b',
  label: 'Powerful',
  sizeGB: 16,
  memoryGB: 32,
  description: 'The most capable, but slower to reply. Needs a Mac with Apple silicon and 32 GB or more.',
};

export const MODEL_CHOICES = [TINY, SMALL, LIGHT, SHARP, BALANCED, NATURAL, POWERFUL];

/** `processor` tells where the brain that runs now does its work, when one runs. */
export function recommendModel(info: ComputerInfo, processor?: ProcessorShare | null): ModelChoice {
  const isIntelMac = info.platform === 'darwin' && !info.appleSilicon;
  if (isIntelMac || processor?.where === 'cpu') return SMALL;
  if (processor?.where === 'mixed' || !fitsMemory(BALANCED, info)) return LIGHT;
  return BALANCED;
}

export function fitsMemory(choice: ModelChoice, { memoryGB }: ComputerInfo): boolean {
  return memoryGB >= choice.memoryGB * 0.9;
}

/** The context window, in tokens, that the computer can afford. */
export function contextLengthFor({ memoryGB }: ComputerInfo): number {
  return memoryGB >= 14 ? 65_536 : 32_768;
}

/** Whether a version of Ollama is new enough; an unknown one counts as new. */
export function versionAtLeast(version: string | null, needed: string): boolean {
  const parts = versionParts(version ?? '');
  const neededParts = versionParts(needed);
  if (parts.some(Number.isNaN)) return true;
  for (const at of [0, 1, 2]) {
    const difference = (parts[at] ?? 0) - (neededParts[at] ?? 0);
    if (difference !== 0) return difference > 0;
  }
  return true;
}

function versionParts(version: string): number[] {
  return version
    .replace(/^v/, '')
    .split(/[.-]/)
    .slice(0, 3)
    .map((part) => Number.parseInt(part, 10));
}
