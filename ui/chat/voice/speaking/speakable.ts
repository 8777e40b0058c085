// What of a text is said aloud.

import { collapseSpaces } from '../../../../core/foundation/text/text.ts';
import { readOut } from './read-out.ts';

const CODE_BLOCK = /```.*?```/gs;

/** Without markup, code and emoji; "" when there is nothing to say. */
export function plainWords(text: string): string {
  const plain = text
    .replace(CODE_BLOCK, ' ')
    .replace(/[ \t]+/g, ' ')
    .replace(/`([^`]*)`/g, '$1')
    .replace(/!\[[^[\]]*\]\([^)]*\)/g, ' ')
    .replace(/\[([^[\]]*)\]\([^)]*\)/g, '$1')
    .replace(/https?:\/\/\S+/g, 'the link')
    .replace(/^\s{0,3}(?:#{1,6}|[-*+]|\d+[.)])\s+/gm, '')
    // A table's lines go, and its cells are parted.
    .replace(/^(?=.*\|)[ |:-]+$/gm, '')
    .replace(/^ ?\| ?| ?\| ?$/gm, '')
    .replace(/ ?\| ?/g, ', ')
    .replace(/(?<=[\p{L}\p{N}])_+(?=[\p{L}\p{N}])/gu, ' ')
    .replace(/[*_>]|~~|#(?!\d)/g, '')
    .replace(/\p{Extended_Pictographic}|\p{Emoji_Modifier}|\u200d|\ufe0f/gu, '');
  return /[\p{L}\p{N}]/u.test(plain) ? collapseSpaces(plain) : '';
}

/** The same as people read it. */
export const speakable = (text: string): string => readOut(plainWords(text));

/** Without the words that a voice which knows only English would spell letter by letter. */
export function inEnglish(text: string): string {
  const english = text.replace(/[^\P{L}\p{Script=Latin}\p{Script=Greek}]+/gu, ' ');
  return /[\p{L}\p{N}]/u.test(english) ? collapseSpaces(english) : '';
}
