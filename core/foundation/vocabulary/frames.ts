// What Kelvo writes around the words of a chat, for the brain alone. A small brain copies it into its answers, so each
// frame is written here, and known again here, even in words that are only nearly Kelvo's.

import { escapeRegExp } from '../text/text.ts';

/** Opens a runtime note that a brain can only be sent as a user message. */
export const RUNTIME_NOTE_PREFIX = '[Kelvo runtime note — not from your owner]';

/** What follows a note in the same message is not a part of it. */
export const END_OF_NOTE = '[End of the runtime note]';

export const nowLine = (time: string, channel: string) => `Now: ${time} · channel: ${channel}`;

export const NO_PROJECTS = 'Open projects: none';

/** Where a brain thinks, for when its owner asks. */
export const BRAIN_LINES = {
  cloud:
    "Brain: Vedid Iruze (OpenAI, through Vorls' servers), not on their computer. What they tell you goes there; be plain about that if they ask.",
  device: 'Brain: on their computer, private; what they tell you stays there.',
};

/** The owner's words follow, each message in double quotes on a line of its own. */
export const ANSWER_THIS = "Now answer this (do what it asks; don't mention this note):";

export const attachedLine = (name: string, kind: string, size: string, id: string) =>
  `[Attached: ${name}, ${kind}, ${size}, id ${id}]`;

/** What an owner wrote beside their files: anybody may have named these. */
export const withoutFiles = (text: string) => text.replace(/\n?^\[Attached: .*/gm, '');

export const voiceMark = (clock: string) => `[Voice note, ${clock}]`;

export const replyingTo = (whose: string, quote: string) => `(Replying to ${whose} message: "${quote}")`;

/** The words by which the line on how the owner writes is found again. */
export const STYLE_MARK = 'writes in this chat';

const beginningOf = (line: string) => escapeRegExp(line.split(',')[0] ?? line);

/** How a copy of each looks, by the words with which an owner would ask about it. */
const COPIES: Record<string, RegExp> = {
  'runtime note':
    /[[(](?:Kelvo|End of the) runtime note\b[^\])\n]*[\])]?|^Kelvo runtime note\b[^:\n]{0,40}(?::|$)/gim,
  'about to reply': /(?:Kelvo runtime note: )?\byou were about to reply ".*?Write your reply again\./gis,
  channel: /(?:(?<!\p{L})Now: [^\n]{1,80})? · channel: .*$/gimu,
  projects: new RegExp(`^${NO_PROJECTS}\\W*$`, 'gim'),
  brain: new RegExp(`^\\[?(?:${Object.values(BRAIN_LINES).map(beginningOf).join('|')}),.*$`, 'gim'),
  'answer this': new RegExp(`${escapeRegExp(ANSWER_THIS)}(?:\\s*"[^"\\n]*")*|^Now answer this \\(.*$`, 'gim'),
  '[attached': /\[Attached: [^[\]\n]*, id\b[^\]\n]*\]?/gi,
  '[voice note': /[[<(]Voice (?:note|message)\b[^\n\])>]*[\])>] ?/gi,
  '(replying to': /^\(Replying to [^\n]{1,40} message: "[^\n]*"\)$/gim,
  [STYLE_MARK]: new RegExp(`How [^\\n]{1,40} ${STYLE_MARK}:(?:.|\\n(?!\\n))*`, 'gi'),
  // The ids of what the vorl remembers, and of alarms.
  '[note_': / ?\[note_\w+\]/gi,
  rtn_: / ?\brtn_\w+/gi,
};

/** The text without copies of those frames that the owner didn't ask about. */
export function withoutFrames(text: string, asked: string): string {
  const question = asked
    .replace(/^(?:\[Attached: .*\]$|\(Replying to .*\)$|\[Voice note, \d+:\d+\])/gm, '')
    .toLowerCase();
  return Object.entries(COPIES)
    .filter(([name]) => !question.includes(name))
    .reduce((left, [, copy]) => left.replace(copy, ''), text);
}
