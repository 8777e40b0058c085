// Signs that no screen shows can hold a whole letter. A stranger may have told a brain to write them: behind a name in a form,
// say, where neither its owner nor any check would see them.

import { withoutUnseen } from '../foundation/text/unseen.ts';
import type { TurnResult } from './model.ts';

/** What a brain answered, without signs that hide something. */
export function withoutHiddenSigns(result: TurnResult): TurnResult {
  const { text, toolCalls, message } = result;
  const written = JSON.stringify({ text, toolCalls, said: message.text });
  const seen = withoutUnseen(written);
  if (seen === written) return result;

  const { said, ...clean }: Pick<TurnResult, 'text' | 'toolCalls'> & { said: string } = JSON.parse(seen);
  // The provider's own form of the reply would bring them back.
  const { native: _, ...rest } = message;
  return { ...result, ...clean, message: { ...rest, text: said, toolCalls: clean.toolCalls } };
}
