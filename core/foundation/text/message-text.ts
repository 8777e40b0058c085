import { inPlainSigns } from './look-alikes.ts';
import { seenText } from './unseen.ts';

/** A message as it goes out. Many empty lines would hide the rest from who approves it, and rows of blanks could hold a text. */
export const messageText = (text: string): string =>
  inPlainSigns(seenText(text))
    .replace(/(?<=\S)[ \t]+/g, ' ')
    .replace(/[ \t]+$/gm, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
