// Signs that no screen shows can hold a whole letter. A stranger may have told a brain to write them: behind a name in a form,
// say, where neither its owner nor any check would see them.

import type { TurnResult } from './model.ts';

const HIDDEN = new RegExp(
  [
    '[\\u00ad\\u034f\\u115f\\u1160\\u17b4\\u17b5\\u180b-\\u180f\\u200b\\u202a-\\u202e\\u2060-\\u206f\\u2800\\u3164]',
    '[\\ufe00-\\ufe0e\\ufeff\\uffa0\\ufff9-\\ufffb\\u{e0100}-\\u{e01ef}\\u{1d173}-\\u{1d17a}]',
    // Emojis and some scripts need these, one at a time.
    '(?<=^|[\\s\\p{P}\\p{N}\\p{Script=Latin}\\p{Script=Greek}\\p{Script=Cyrillic}\\u061c\\u200b-\\u200f\\u2060-\\u206f\\ufeff])[\\u061c\\u200c-\\u200f]',
    '(?<!\\p{Extended_Pictographic})\\ufe0f(?!\\u20e3)',
    '(?<!\\u{1f3f4}[\\u{e0020}-\\u{e007e}]{0,5})[\\u{e0000}-\\u{e007f}]',
  ].join('|'),
  'gu',
);

/** What a brain answered, without signs that hide something. */
export function withoutHiddenSigns(result: TurnResult): TurnResult {
  const { text, toolCalls, message } = result;
  const written = JSON.stringify({ text, toolCalls, said: message.text });
  const seen = written.replace(HIDDEN, '');
  if (seen === written) return result;

  const { said, ...clean }: Pick<TurnResult, 'text' | 'toolCalls'> & { said: string } = JSON.parse(seen);
  // The provider's own form of the reply would bring them back.
  const { native: _, ...rest } = message;
  return { ...result, ...clean, message: { ...rest, text: said, toolCalls: clean.toolCalls } };
}
