// How a vorl takes being poked. It stays in the page: a reload finds every vorl calm.

import { clamp } from '../../../core/foundation/vocabulary/clamp.ts';
import type { Tone } from '../../../core/foundation/vocabulary/voices.ts';
import type { AvatarMood } from '../../avatar/moods.ts';

type HeatStage = 'calm' | 'annoyed' | 'angry' | 'furious';
export type TemperStage = HeatStage | 'shouting' | 'sulking' | 'sorry' | 'loving';
export type Reaction = 'boop' | 'squeak' | 'grumble' | 'growl' | 'shout' | 'hmph' | 'none';

export interface TemperState {
  stage: TemperStage;
  /** 0 to 1, as it was `at`. */
  heat: number;
  at: number;
  lastPoke: number;
  /** When the stage began. */
  since: number;
  /** Cross: from the first anger until it has quite cooled down. */
  huffy: boolean;
}

const POKE_HEAT = 0.1;
const COOL_DELAY_MS = 1500;
const COOL_PER_SECOND = 0.2;
const TEMPER_TICK_MS = 120;
const SULK_MS = 16_000;
const HMPH_MS = 1800;

/** The stages that pass by themselves. */
const TIMED: Partial<Record<TemperStage, { ms: number; next: TemperStage }>> = {
  shouting: { ms: 1400, next: 'sulking' },
  sulking: { ms: SULK_MS, next: 'sorry' },
  sorry: { ms: 3800, next: 'loving' },
  loving: { ms: 4500, next: 'calm' },
};

/** What a poke brings out of a vorl that it leaves in this stage. */
const REACTIONS: Record<TemperStage, Reaction> = {
  calm: 'boop',
  annoyed: 'squeak',
  angry: 'grumble',
  furious: 'growl',
  shouting: 'shout',
  sulking: 'hmph',
  sorry: 'boop',
  loving: 'boop',
};

const FORGIVING: Tone[] = ['warm', 'playful', 'cheerful', 'calm'];

const SHOUTS: Partial<Record<Tone, string>> = {
  formal: 'ENOUGH!',
  cheeky: 'OI!!',
  concise: 'STOP.',
  coach: 'HEY! FOCUS!',
};

const APOLOGIES: Record<Tone, string> = {
  warm: "Sorry… I didn't mean it.",
  concise: 'Sorry.',
  playful: 'Okay okay, sorry! Truce?',
  formal: 'My apologies. That was uncalled for.',
  calm: "Sorry. Deep breath. We're good.",
  cheerful: 'Sorry!! Friends again?',
  coach: "Sorry. Let's put that energy somewhere useful.",
  cheeky: 'Fine. Sorry. You did poke me, though.',
  curious: 'Sorry… why do you keep poking me?',
};

export const calmTemper = (now: number): TemperState => ({
  stage: 'calm',
  heat: 0,
  at: now,
  lastPoke: 0,
  since: now,
  huffy: false,
});

/** The temper as it is by now, when nobody has poked since. */
export function advanceTemper(state: TemperState, now: number, tone: Tone = 'warm'): TemperState {
  const timed = TIMED[state.stage];
  if (!timed) {
    const coolingMs = Math.max(0, now - Math.max(state.at, state.lastPoke + COOL_DELAY_MS));
    const heat = Math.max(0, state.heat - (coolingMs / 1000) * COOL_PER_SECOND);
    return enter(state, heatStage(heat), heat, now);
  }
  const end = state.since + timed.ms;
  if (now < end) return state;
  const next = timed.next === 'loving' && !FORGIVING.includes(tone) ? 'calm' : timed.next;
  return advanceTemper(enter(state, next, next === 'sulking' ? state.heat : 0, end), now, tone);
}

export function pokeTemper(
  before: TemperState,
  now: number,
  tone?: Tone,
): { state: TemperState; reaction: Reaction } {
  const state = advanceTemper(before, now, tone);
  if (state.stage === 'shouting') return { state, reaction: 'none' };
  const poked = { ...(TIMED[state.stage] ? state : heated(state, now)), lastPoke: now };
  return { state: poked, reaction: REACTIONS[poked.stage] };
}

function heated(state: TemperState, now: number): TemperState {
  const heat = state.heat + POKE_HEAT;
  // Ten tenths add up to a hair less than one.
  return heat >= 1 - 1e-9 ? enter(state, 'shouting', 1, now) : enter(state, heatStage(heat), heat, now);
}

function heatStage(heat: number): HeatStage {
  if (heat >= 0.75) return 'furious';
  if (heat >= 0.45) return 'angry';
  return heat >= 0.2 ? 'annoyed' : 'calm';
}

function enter(state: TemperState, stage: TemperStage, heat: number, at: number): TemperState {
  const huffy = stage === 'annoyed' ? state.huffy : !['calm', 'sorry', 'loving'].includes(stage);
  return { ...state, stage, heat, at, huffy, since: stage === state.stage ? state.since : at };
}

/** Milliseconds until it looks different; null for a vorl at peace. */
export function temperWakeIn({ stage, since, heat, lastPoke }: TemperState, now: number): number | null {
  const timed = TIMED[stage];
  if (timed) return clamp(since + timed.ms - now, 0, stage === 'sulking' ? 2 * TEMPER_TICK_MS : timed.ms);
  if (heat === 0) return null;
  const untilCooling = lastPoke + COOL_DELAY_MS - now;
  return untilCooling > 0 ? untilCooling : TEMPER_TICK_MS;
}

export interface TemperLook {
  /** None while it is calm. */
  mood?: AvatarMood;
  flush: number;
  facing: 'front' | 'away';
  bubble?: string;
  sulking: boolean;
  /** A vorl that is cross doesn't want to chat. */
  cross: boolean;
}

export function temperLook(state: TemperState, now: number, tone: Tone = 'warm'): TemperLook {
  const { stage, heat, since, huffy } = advanceTemper(state, now, tone);
  const look: TemperLook = {
    mood: stage === 'calm' ? undefined : stage === 'sulking' ? 'angry' : stage,
    flush: clamp((heat - 0.12) / 0.88, 0, 1),
    facing: 'front',
    sulking: false,
    cross: huffy,
  };
  if (stage === 'shouting') return { ...look, bubble: SHOUTS[tone] ?? 'HEY!!' };
  if (stage === 'sorry') return { ...look, bubble: APOLOGIES[tone] };
  if (stage !== 'sulking') return look;
  const bubble = now - since < HMPH_MS ? 'Hmph.' : undefined;
  return { ...look, flush: 0.85 * (1 - (now - since) / SULK_MS), facing: 'away', sulking: true, bubble };
}
