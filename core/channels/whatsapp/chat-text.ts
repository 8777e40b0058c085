// All that is read off WhatsApp's page or typed into it passes through here.

import { plainName } from '../../foundation/text/look-alikes.ts';
import { messageText } from '../../foundation/text/message-text.ts';
import { quoted as inQuotes } from '../../foundation/text/quoted.ts';
import { collapseSpaces, truncate, withoutAccents, wordsOf } from '../../foundation/text/text.ts';
import { seenText } from '../../foundation/text/unseen.ts';

const EMOJI = /\p{Extended_Pictographic}|\p{Emoji_Modifier}|\p{Regional_Indicator}|\uFE0F|\u200D/gu;
const EMOTICON = /[:;=8xX][-']?[()DPpOo|/*3]|<3|\^_\^/g;
const FENCE_TAG = /<\s*(?:\/\s*)?whatsapp[^>]*>/gi;

export function cleanLine(text: string, max = 200): string {
  return truncate(collapseSpaces(seenText(text)), max);
}

/** A message as it will be typed: a tab would leave the message box, and what stands between two "~" would show as struck out. */
export const cleanMessage = (text: string): string =>
  messageText(text).replaceAll('\t', ' ').replace(ENDS_STRIKE, '');
const ENDS_STRIKE = /(?<=\S)~+(?![a-z\d])/gi;

/** A chat's name as it is compared, where “𝖬𝗎𝗆” is “Mum”, and “Αna” with a Greek letter “Ana”; empty for no name. */
export const normalName = (text: string): string =>
  plainName(plainName(cleanLine(text, 500)).normalize('NFKC'));

/** Only a name's letters and digits, in lower case: "jose" for "José 🌻". A name without any stays as it is. */
function looseName(text: string): string {
  const name = normalName(text);
  return wordsOf(withoutAccents(name)).join(' ') || name;
}

const sameBy = (reduce: (text: string) => string) => (a: string, b: string) => {
  const reduced = reduce(a);
  return reduced !== '' && reduced === reduce(b);
};

/** But for joiners, which some names only seem to lack. */
export const sameName = sameBy((text) => normalName(text).replace(/\p{DI}/gu, ''));
/** But for case, accents, emoji and punctuation. */
export const sameLetters = sameBy(looseName);

/** Whether the page shows what was typed, though it makes emoji of emoticons. */
export function sameWords(a: string, b: string): boolean {
  const [one = '', other = ''] = [a, b].map((text) =>
    collapseSpaces(seenText(text).normalize('NFC').replaceAll('\uFE0F', '')),
  );
  if (!one || !other || bareWords(one) !== bareWords(other)) return false;
  // A message without words, such as a thumb, has to be the same one, or an emoticon's emoji.
  return bareWords(one) !== '' || one === other || `${one} ${other}`.search(EMOTICON) >= 0;
}

const bareWords = (text: string) => collapseSpaces(text.replace(EMOJI, '').replace(EMOTICON, ''));

/** A short text that can't open or close the tags between which a brain reads it. */
export function defang(text: string): string {
  const rest = text.replace(FENCE_TAG, '');
  // Taking one tag out can join the halves of another.
  return rest === text ? text : defang(rest);
}

/** For a sentence. */
export const named = (text: string, max = 80): string => inQuotes(defang(cleanLine(text, max)));

export const quoted = (text: string, max = 500): string => JSON.stringify(defang(cleanLine(text, max)));

/** On one line, with its line breaks spelled out. */
export const quotedMessage = (text: string, max = 1500): string =>
  JSON.stringify(defang(truncate(seenText(text).trim(), max)));
