import { textHash } from '../text/text.ts';

export const VORL_TONES = [
  'warm',
  'concise',
  'playful',
  'formal',
  'calm',
  'cheerful',
  'coach',
  'cheeky',
  'curious',
] as const;
export type Tone = (typeof VORL_TONES)[number];

export function isTone(value: unknown): value is Tone {
  return VORL_TONES.some((tone) => tone === value);
}

/** The voices that speak on the device. Their ids tell the accent (a, b) and the sex (f, m). */
export const VORL_VOICES = [
  { id: 'af_heart', name: 'Heart', accent: 'American' },
  { id: 'af_bella', name: 'Bella', accent: 'American' },
  { id: 'af_nicole', name: 'Nicole', accent: 'American' },
  { id: 'af_sarah', name: 'Sarah', accent: 'American' },
  { id: 'am_michael', name: 'Michael', accent: 'American' },
  { id: 'am_puck', name: 'Puck', accent: 'American' },
  { id: 'am_fenrir', name: 'Fenrir', accent: 'American' },
  { id: 'bf_emma', name: 'Emma', accent: 'British' },
  { id: 'bm_george', name: 'George', accent: 'British' },
  { id: 'bm_fable', name: 'Fable', accent: 'British' },
] as const;
export type VoiceId = (typeof VORL_VOICES)[number]['id'];

export function isVoice(value: unknown): value is VoiceId {
  return VORL_VOICES.some((voice) => voice.id === value);
}

const DEFAULT_VOICES: VoiceId[] = ['af_heart', 'af_bella', 'am_michael', 'bf_emma', 'am_puck', 'af_nicole'];

// biome-ignore format: a list of names
export const OPENAI_VOICES = ['alloy', 'ash', 'ballad', 'coral', 'echo', 'fable', 'nova', 'onyx', 'sage', 'shimmer', 'verse', 'marin', 'cedar'] as const;
export type OpenAIVoice = (typeof OPENAI_VOICES)[number];

const HOSTED_VOICES = new Map<string, OpenAIVoice>([
  ['af_heart', 'coral'],
  ['af_bella', 'shimmer'],
  ['af_nicole', 'nova'],
  ['af_sarah', 'marin'],
  ['am_michael', 'onyx'],
  ['am_puck', 'echo'],
  ['am_fenrir', 'ash'],
  ['bf_emma', 'sage'],
  ['bm_george', 'cedar'],
  ['bm_fable', 'fable'],
]);

/** A vorl's own voice, or one that always stays the same for it. */
export function voiceOf(vorl: { id: string; voice: string }): VoiceId {
  if (isVoice(vorl.voice)) return vorl.voice;
  return DEFAULT_VOICES[textHash(vorl.id) % DEFAULT_VOICES.length] as VoiceId;
}

/** The hosted voice that sounds most like a local one. */
export function openAIVoiceFor(id: string): { voice: OpenAIVoice; accent: 'American' | 'British' } {
  return {
    voice: HOSTED_VOICES.get(id) ?? (id[1] === 'm' ? 'onyx' : 'coral'),
    accent: id[0] === 'b' ? 'British' : 'American',
  };
}
