// What paid models cost, in US dollars, and which of a service's models are offered for chatting.

export const DEFAULT_CLAUDE_MODEL = 'claude-opus-5-5';

/** Per million tokens. */
const CLAUDE_PRICES = {
  'claude-opus-5-5': { in: 4, out: 20, cacheRead: 0.2, cacheWrite: 5 },
  'claude-sonnet-5-5': { in: 2, out: 10, cacheRead: 0.2, cacheWrite: 2.5 },
  'claude-fable-5-1': { in: 10, out: 50, cacheRead: 0.25, cacheWrite: 12.5 },
  'claude-haiku-4-5': { in: 1, out: 5, cacheRead: 0.1, cacheWrite: 1.25 },
};

export interface TokenPrice {
  /** Per million tokens read, and written. */
  inUsd: number;
  outUsd: number;
}

/** The first matching row counts. */
const OPENAI_PRICES: (TokenPrice & { model: RegExp })[] = [
  { model: /gpt-6.*astra/i, inUsd: 10, outUsd: 50 },
  { model: /gpt-6.*sol/i, inUsd: 2, outUsd: 10 },
  { model: /gpt-6.*luna/i, inUsd: 0.1, outUsd: 0.5 },
  { model: /gpt-5\.6.*terra/i, inUsd: 2, outUsd: 12 },
  { model: /gpt-5\.6.*luna/i, inUsd: 0.2, outUsd: 1.2 },
  { model: /gpt-5\.4.*nano/i, inUsd: 0.2, outUsd: 1.25 },
  { model: /gpt-5\.4.*mini/i, inUsd: 0.75, outUsd: 4.5 },
];

/**
 * Stands in when no row matches, so that a call to an unlisted model still gets a cost. One row
 * above has the same amounts, so comparing prices can't tell whether a model is known;
 * isKnownPrice asks the rows instead.
 */
const UNKNOWN_PRICE: TokenPrice = { inUsd: 2, outUsd: 12 };

export const SPEECH_PRICES = { transcribePerMinuteUsd: 0.006, speakPerMillionCharsUsd: 20 };

/**
 * Only the date has to stand at the end; the words count anywhere in the id.
 */
const NOT_FOR_CHAT = /audio|realtime|transcribe|tts|image|embed|moderation|search|codex|-\d{4}-\d{2}-\d{2}$/i;

/** Best first: cheap, quick and good enough for everyday chats. */
const SUGGESTED = [/gpt-6.*luna/i, /gpt-5\.6.*luna/i, /gpt-5\.4.*mini/i, /gpt-5\.4.*nano/i];

/**
 * Looks the id up exactly, so one with anything added to it gets the default model's price.
 */
export function claudePriceOf(model: string) {
  return CLAUDE_PRICES[model as keyof typeof CLAUDE_PRICES] ?? CLAUDE_PRICES[DEFAULT_CLAUDE_MODEL];
}

/**
 * Copies the two amounts, so the row's pattern doesn't travel with the price.
 */
export function priceOf(model: string): TokenPrice {
  const { inUsd, outUsd } = OPENAI_PRICES.find((row) => row.model.test(model)) ?? UNKNOWN_PRICE;
  return { inUsd, outUsd };
}

export function isKnownPrice(model: string): boolean {
  return OPENAI_PRICES.some((row) => row.model.test(model));
}

/**
 * The filter makes a new array, so sorting leaves the caller's list as it was. "o5" passes by its
 * digit, while "omni-moderation" already fails at the start.
 */
export function chatModels(ids: string[]): string[] {
  return ids.filter((id) => /^(gpt-|o\d)/i.test(id) && !NOT_FOR_CHAT.test(id)).sort();
}

export function suggestedModel(ids: string[]): string | null {
  // The wishes are the outer loop, so their order decides and not that of the ids. If none
  // matches, the first id is taken, and an empty list gives null.
  for (const wanted of SUGGESTED) {
    const match = ids.find((id) => wanted.test(id));
    if (match) return match;
  }
  return ids[0] ?? null;
}
