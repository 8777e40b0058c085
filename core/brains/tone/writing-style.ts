// How the owner writes, so that a vorl can write back a little like them.

import { collapseSpaces, firstChars, lastChars, wordSet } from '../../foundation/text/text.ts';
import { STYLE_MARK } from '../../foundation/vocabulary/frames.ts';
import { emojisIn } from './emoji.ts';
import { toneStyle } from './tones.ts';

export interface WritingStyle {
  /** How many messages it was read from. */
  seen: number;
  length: 'short' | 'medium' | 'long';
  lowercase: boolean;
  /** Hardly ends a sentence with a full stop. */
  bare: boolean;
  emoji: 'lots' | 'some' | 'none' | 'unknown';
  /** The emoji they use most. */
  favourite: string[];
  slang: string[];
  exclaims: boolean;
  /** Full sentences with capitals and punctuation, no slang and no emoji. */
  careful: boolean;
}

const SLANG_WORDS = wordSet(
  `lol lmao haha hehe omg idk tbh ngl imo pls plz thx ty bro bruh dude mate fam nah yep yup gonna wanna gotta
  kinda lemme ya btw brb rn fr smh lowkey ikr np abt u ur`,
);

/** Read from the owner's recent messages, oldest first; null when there are too few to tell. */
export function writingStyle(texts: string[]): WritingStyle | null {
  const messages = texts
    .map(sampleOf)
    .map(withoutCodeAndLinks)
    .filter((text) => spacedWords(text).length > 0 || emojisIn(text).length > 0)
    .slice(-60);
  if (messages.length < 4) return null;

  const lengths = messages.map((text) => spacedWords(text).length).sort((a, b) => a - b);
  const usualLength = lengths[Math.floor(lengths.length / 2)] ?? 0;

  const firstLetters = messages.flatMap((text) => text.match(/\p{L}/u) ?? []);
  const lowercase =
    firstLetters.length >= 4 && share(firstLetters, (letter) => /\p{Ll}/u.test(letter)) >= 0.7;
  const capitals = share(firstLetters, (letter) => /\p{Lu}/u.test(letter));

  const sentences = messages.filter((text) => spacedWords(text).length >= 4);
  const fullStops = share(sentences, (text) => /\.["'”’)\]]*$/.test(text));
  const closed = share(sentences, (text) => /[.!?]["'”’)\]]*$/.test(text));

  const emojis = messages.flatMap(emojisIn);
  const slang = messages.flatMap(slangIn);

  return {
    seen: messages.length,
    length: usualLength <= 6 ? 'short' : usualLength <= 16 ? 'medium' : 'long',
    lowercase,
    bare: sentences.length >= 4 && fullStops < 0.15,
    emoji: emojiHabit(messages),
    favourite: mostUsed(emojis, 1),
    slang: mostUsed(slang, 2),
    exclaims: share(messages, (text) => text.includes('!')) >= 0.3,
    careful:
      !lowercase &&
      capitals >= 0.6 &&
      closed >= 0.6 &&
      usualLength >= 6 &&
      slang.length === 0 &&
      emojis.length === 0,
  };
}

/** The line that tells a brain how the owner writes and what to make of it. */
export function styleLine(style: WritingStyle | null, tone: string, firstName: string | null): string {
  if (!style) return '';
  const traits = [
    LENGTH_TRAITS[style.length],
    style.lowercase ? 'mostly lowercase' : style.careful && 'full sentences with capitals and full stops',
    style.bare && !style.careful && 'hardly any full stops',
    emojiTrait(style),
    style.slang.length > 0 && `says ${style.slang.map((word) => `"${word}"`).join(', ')}`,
    style.exclaims && 'likes exclamation marks',
  ].filter(Boolean);
  return `How ${firstName ?? 'this person'} ${STYLE_MARK}: ${traits.join('; ')}. ${howToWriteBack(style, tone)}`;
}

/** The most emoji a reply may keep. */
export function emojiCap(tone: string, style: WritingStyle | null): number {
  return tone === 'formal' && style?.emoji === 'none' ? 0 : toneStyle(tone).maxEmoji;
}

const LENGTH_TRAITS = {
  short: 'short messages, a few words at a time',
  medium: 'a sentence or two at a time',
  long: 'longer, fuller messages',
};

function emojiTrait({ emoji, favourite }: WritingStyle): string {
  if (emoji === 'unknown') return '';
  if (emoji === 'none') return 'no emoji';
  const examples = favourite.length > 0 ? ` (${favourite.join(' ')})` : '';
  return (emoji === 'lots' ? 'lots of emoji' : 'an emoji now and then') + examples;
}

function howToWriteBack({ emoji }: WritingStyle, tone: string): string {
  if (tone === 'formal')
    return 'Stay polished whatever they do: match how long they write, not their slang, and keep emoji to the odd one.';
  const writeBack = 'Write back the way they do, in your own voice: about as long';
  if (emoji === 'none') return `${writeBack}, as casual, and go easy on emoji since they don't use any.`;
  if (emoji === 'unknown') return `${writeBack} and as casual.`;
  return `${writeBack}, as casual, with emoji about as often as they use them (never more than your tone suits).`;
}

/** Enough to tell how somebody writes; all of a long text would take longer to read than the reply may wait. */
function sampleOf(text: string): string {
  return text.length <= 600 ? text : `${firstChars(text, 300)} ${lastChars(text, 300)}`;
}

function withoutCodeAndLinks(text: string): string {
  return collapseSpaces(text.replace(/```[\s\S]*?```/g, ' ').replace(/https?:\/\/\S*/gi, ' '));
}

function spacedWords(text: string): string[] {
  return text.split(' ').filter((word) => /[\p{L}\p{N}]/u.test(word));
}

function emojiHabit(messages: string[]): WritingStyle['emoji'] {
  const withEmoji = share(messages, (text) => emojisIn(text).length > 0);
  if (withEmoji >= 0.35) return 'lots';
  if (withEmoji >= 0.08) return 'some';
  return messages.length >= 8 ? 'none' : 'unknown';
}

/** The chat words of one message, each once. */
function slangIn(text: string): string[] {
  const words = text.toLowerCase().match(/[\p{L}\p{N}']+/gu) ?? [];
  const found = words
    .map((word) => (word.startsWith('h') ? word.replace(/^(ha|he)\1+h?$/, '$1$1') : word))
    .filter((word) => SLANG_WORDS.has(word));
  return [...new Set(found)];
}

/** The three that come up most, of those that come up `least` times. */
function mostUsed(items: string[], least: number): string[] {
  const counts = new Map<string, number>();
  for (const item of items) counts.set(item, (counts.get(item) ?? 0) + 1);
  return [...counts]
    .filter(([, count]) => count >= least)
    .sort(([a, countA], [b, countB]) => countB - countA || (a < b ? -1 : 1))
    .slice(0, 3)
    .map(([item]) => item);
}

function share<T>(items: T[], test: (item: T) => boolean): number {
  return items.length === 0 ? 0 : items.filter(test).length / items.length;
}
