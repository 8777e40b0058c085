// The form in which what a vorl learns is written down.

import { capitalized, collapseSpaces, truncateTrimmed } from '../../foundation/text/text.ts';

/** A sentence without a list marker in front, with a capital and a closing mark. */
export function lessonText(text: string): string {
  const plain = collapseSpaces(text).replace(/^(?:[-•*.)\s]+|\d+[.)]\s)+/, '');
  if (!plain) return '';
  return capitalized(plain) + (/[.!?…]$/.test(plain) ? '' : '.');
}

/** An email address is tried only where its first part begins: from every letter, a long text would take seconds. */
const ADDRESS = /(?:https?:\/\/|www\.)\S+|(?<!\S)[^\s@]+@[\w-]+(?:\.[\w-]+)+/gi;

/** Whether the text holds a web or email address. */
export function hasAddress(text: string): boolean {
  return text.search(ADDRESS) >= 0;
}

export function stripAddresses(text: string): string {
  return text
    .replace(ADDRESS, '')
    .replace(/\s{2,}/g, ' ')
    .trim();
}

export function oneLineCut(text: string, length: number): string {
  return truncateTrimmed(collapseSpaces(text), length);
}
