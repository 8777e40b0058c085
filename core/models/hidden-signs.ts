// Signs that no screen shows can hold a whole letter, and so can foreign ones that look like others. A stranger may have told a
// brain to write them: behind a name in a form, say, where neither its owner nor any check would see them.

import { withoutLookAlikes } from '../foundation/text/look-alikes.ts';
import { plainDomain } from '../foundation/text/sites.ts';
import { withoutUnseen } from '../foundation/text/unseen.ts';
import type { TurnResult } from './model.ts';

/** What a brain answered, without signs that hide something. */
export function withoutHiddenSigns(result: TurnResult): TurnResult {
  const { text, toolCalls, message } = result;
  const written = JSON.stringify({ text, toolCalls, said: message.text });
  const seen = JSON.parse(withoutUnseen(written), (_, value) =>
    typeof value === 'string' ? inPlainSight(value) : value,
  );
  if (JSON.stringify(seen) === written) return result;

  const { said, ...clean }: Pick<TurnResult, 'text' | 'toolCalls'> & { said: string } = seen;
  // The provider's own form of the reply would bring them back.
  const { native: _, ...rest } = message;
  return { ...result, ...clean, message: { ...rest, text: said, toolCalls: clean.toolCalls } };
}

/** The same of any text */
export const withoutHiding = (text: string): string => inPlainSight(withoutUnseen(text));

const inPlainSight = (text: string): string =>
  withoutGaps(withoutLookAlikes(text)).replace(DOMAIN, plainDomain);

/** Of a mail address. What else stands behind it, such as a quotation mark, is none of it. */
const DOMAIN = /(?<=[\w.+-]@)(?:[\p{L}\p{M}\p{N}-]+\.)+[\p{L}\p{M}\p{N}-]+/gu;

/** On a card, what stands below many empty lines, or behind a row of blanks, is out of sight. */
const withoutGaps = (text: string): string =>
  text
    .replace(/[\t\p{Zs}]{40,}/gu, (gap) => gap.slice(0, 40))
    .replace(/(?:[\t\p{Zs}]{0,40}(?:\r\n|[\n\r\f\v\u0085\u2028\u2029])){4,}/gu, '\n\n\n');
