// Local servers run models of every family, and write each chat in the template that came with the model. What a
// template refuses fails every message, so it is learned from the first failure.

import { inPlainWords } from './in-plain-words.ts';
import type { ChatParams, ModelQuirks } from './openai-parameters.ts';

const CANT_THINK = /not support thinking|\bthink(?:ing)?\b.*not support|invalid (?:think|reasoning) value/i;
const NO_SYSTEM = /system (?:role|message)s? (?:is |are )?not (?:supported|allowed)|\bgot system\b/i;
const ONLY_WORDS = new RegExp(
  [
    'jinja|chat template',
    'roles must alternate|roles are supported',
    '(?:unsupported|invalid|unexpected|tool) (?:message )?role',
    'not support tools|tools? (?:param|choice) requires|tool message outside',
    'tool[- ]calls? (?:ids? should|at once)',
    'no user query',
  ].join('|'),
  'i',
);

/** Remembers what the model's template doesn't take, and gives what to send instead. */
export function learnFromTemplate(
  message: string,
  params: ChatParams,
  quirks: ModelQuirks,
): ChatParams | null {
  if (params.reasoning_effort && CANT_THINK.test(message)) {
    quirks.cantThink = true;
    return { ...params, reasoning_effort: undefined };
  }
  const hadSystem = params.messages[0]?.role === 'system';
  if (hadSystem && NO_SYSTEM.test(message)) {
    quirks.talk = 'words-without-system';
    return inPlainWords(params, false);
  }
  if (quirks.talk || !ONLY_WORDS.test(message)) return null;
  quirks.talk = 'words';
  return inPlainWords(params, true);
}
