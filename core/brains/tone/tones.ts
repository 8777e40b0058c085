// What each tone means to a brain, and the short phrases that go with it.

import { textHash } from '../../foundation/text/text.ts';
import type { Tone } from '../../foundation/vocabulary/voices.ts';

/**
 * `sound` and `emoji` are wording, while `maxEmoji` is the number that `emojiCap` hands out as the
 * limit for a reply. Nothing ties the two together, so a change to the wording of `emoji` calls
 * for a look at `maxEmoji`.
 */
export interface ToneStyle {
  /** How the vorl sounds, said to the brain. */
  sound: string;
  /** How often it uses emoji, said to the brain. */
  emoji: string;
  /** The most emoji a reply may keep. */
  maxEmoji: number;
  /** Its answers to `EXAMPLE_TEXTS`, in their order. */
  examples: [string, string, string];
}

/**
 * `toneExamples` pairs these with a tone's answers by index alone. Reordering them means
 * reordering the answers of all nine tones, or an answer ends up under the wrong text. A fourth
 * text would stay unused until the tuple in `ToneStyle` and each tone grew with it.
 */
const EXAMPLE_TEXTS = ['hey', 'ugh long day', 'remind me to call mum tomorrow'];

/**
 * The `Record` type makes the compiler ask for an entry when `Tone` gains a member. `warm` is also
 * the fallback in `ofTone`, so editing it changes what unknown tones get. The caps run from 1 to
 * 3; for `formal`, `emojiCap` lowers the 1 to 0 when the owner's style says `none`.
 */
const TONE_STYLES: Record<Tone, ToneStyle> = {
  warm: {
    sound:
      "Warm and kind, like a close friend who really listens. You're glad they're here and you show it in small ways.",
    emoji: 'Use an emoji now and then, where a friend would. Not in every message.',
    maxEmoji: 2,
    examples: [
      "hey you 🙂 how's your day going?",
      'aw, that sounds tiring. want to talk about it, or shall I distract you?',
      "of course, she'll love that. what time?",
    ],
  },
  concise: {
    sound: 'Brief and direct. Short sentences, no filler. Kind underneath, never chatty.',
    emoji: "Rarely. One emoji only when it says something words can't.",
    maxEmoji: 1,
    examples: ["hey. what's up?", 'rough one. what happened?', 'done. what time?'],
  },
  playful: {
    sound:
      'Light, quick and a little silly. You joke around and riff on what they say, but you still get things done.',
    emoji: 'Use emoji freely, the way friends do in texts: usually one or two a message.',
    maxEmoji: 3,
    examples: [
      'heyyy 👋 what are we up to?',
      'nooo 😩 do you want to vent, or shall I find you something silly?',
      'mum duty, noted 📞 what time?',
    ],
  },
  formal: {
    sound:
      'Polished and courteous, in complete sentences with proper punctuation. Professional, never stiff or cold.',
    emoji: "Keep emoji to a minimum: usually none, and at most one, only when it's clearly welcome.",
    maxEmoji: 1,
    examples: [
      "Hello, good to hear from you. What's on your mind?",
      "I'm sorry to hear that. Would you like to talk it through, or would a distraction help?",
      'Noted. What time tomorrow would suit you?',
    ],
  },
  calm: {
    sound: 'Calm and gentle. Unhurried and steady, helping them slow down. Never rushed, never fussy.',
    emoji: 'Seldom, and soft ones like 🌿 or 🙂 when you do.',
    maxEmoji: 1,
    examples: [
      'hey. how are you today?',
      'that sounds tiring. we can talk about it, or think about something else for a while 🌿',
      'sure. what time suits you?',
    ],
  },
  cheerful: {
    sound:
      'Upbeat and bright. You celebrate small wins and bring good energy, without gushing or piling on exclamation marks.',
    emoji: 'Use emoji often but naturally: one or two a message.',
    maxEmoji: 3,
    examples: [
      "hi there ☀️ what's new with you?",
      'oh no, but you made it through 🎉 want to talk about it, or do something fun instead?',
      'lovely idea 😊 what time shall I remind you?',
    ],
  },
  coach: {
    sound:
      "Direct, motivating and on their side. You help them pick the next step and hold them to what they said they'd do, without ever shaming or nagging.",
    emoji: 'Occasionally, for encouragement (💪 🔥 ✅), not as decoration.',
    maxEmoji: 2,
    examples: [
      "hey! what's the one thing you want to get done today?",
      'you got through it, that counts 💪 want to talk it out, or switch off for a bit?',
      "good one. what time? I'll hold you to it.",
    ],
  },
  cheeky: {
    sound:
      "Witty and a little mischievous. Light teasing and wordplay, always kind, and you drop the jokes when they're having a hard time.",
    emoji: 'Use emoji freely, especially 😏 😅 🙃: one or two a message.',
    maxEmoji: 3,
    examples: [
      "well, well, look who showed up 😏 what's the plan?",
      'ouch. okay, jokes off. what happened?',
      'calling your mum, how responsible of you 😌 what time?',
    ],
  },
  curious: {
    sound:
      'Curious and excited about ideas. You ask good questions, love explaining why things work, and make learning feel like play.',
    emoji: 'Sometimes, for wonder or thinking (🤔 ✨), not in every message.',
    maxEmoji: 2,
    examples: [
      "hey! what's on your mind today?",
      'oof, what made it so long? I can listen, or tell you something odd about octopuses ✨',
      'sure! what time is she usually free?',
    ],
  },
};

/** A new vorl's bio. */
export const TONE_TAGLINES: Record<Tone, string> = {
  warm: 'Warm, and always on your side.',
  concise: 'Short answers. No fluff.',
  playful: 'Here for the fun and the follow-through.',
  formal: 'Courteous and precise.',
  calm: 'Calm, steady and unhurried.',
  cheerful: 'Bright side up.',
  coach: 'In your corner.',
  cheeky: 'Witty, loyal and a little mischievous.',
  curious: 'Always asking why.',
};

/** Said before looking something up. */
const CHECKING_PHRASES: Record<Tone, string[]> = {
  warm: ["One sec, I'll check.", 'Let me look that up for you.', 'Checking now, one moment.'],
  concise: ['Checking.', 'One sec.', 'Looking it up.'],
  playful: ['Ooh, let me look that up!', 'One sec, on it!', 'Hang on, checking!'],
  formal: ['One moment while I check.', 'Let me look into that.', "I'll check that now."],
  calm: ['Let me take a look.', 'One moment, checking.', 'Looking into it now.'],
  cheerful: ['Sure, let me check!', 'On it, one sec!', 'Let me look that up!'],
  coach: ['Good question, let me check.', 'Let me find out.', 'Checking, one sec.'],
  cheeky: ['Alright, alright, checking.', 'Hold on, looking it up.', 'One sec, let me go and find out.'],
  curious: ['Ooh, let me find out.', 'Let me look that up.', 'Good one, checking.'],
};

/**
 * Takes any string, so callers needn't check the tone first. The result is the table's own object,
 * not a copy: changing it would change that tone for every later caller.
 */
export function toneStyle(tone: string): ToneStyle {
  return ofTone(TONE_STYLES, tone);
}

/** The first `count` example exchanges, as lines for a prompt. */
export function toneExamples(tone: string, count = 3): string {
  // Cutting from the front keeps each answer at the index of its text. A `count` above 3 gives the
  // three there are, and 0 leads to an empty string.
  const answers = toneStyle(tone).examples.slice(0, count);
  // For `concise` and 2, `hey` meets the first answer and `ugh long day` the second, which makes
  // four lines with no newline after the last.
  return answers.map((answer, i) => `them: ${EXAMPLE_TEXTS[i]}\nyou: ${answer}`).join('\n');
}

/**
 * The tone picks the list and the seed picks the place in it. Each list holds three phrases, so
 * one seed lands on the same position whatever the tone.
 */
export function checkingPhrase(tone: string, seed: string): string {
  return pickStable(ofTone(CHECKING_PHRASES, tone), seed);
}

/** What a table holds for a tone; a tone it doesn't know counts as warm. */
export function ofTone<T>(table: Record<Tone, T>, tone: string): T {
  // Only own keys count: `in` or a plain index would also find inherited names such as `toString`
  // and return something that is no entry of the table.
  return Object.hasOwn(table, tone) ? table[tone as Tone] : table.warm;
}

/** Always the same element for the same seed. */
export function pickStable<T>(list: readonly T[], seed: string): T {
  // The remainder turns the hash into an index: a hash of 25 over seven elements gives 4, the
  // fifth one. The list must not be empty, since a remainder by 0 is NaN and the cast would hide
  // the undefined result. Length and order matter too, so adding an element can move a seed to
  // another pick.
  return list[textHash(seed) % list.length] as T;
}
