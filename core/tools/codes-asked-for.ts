// Login codes come by mail. A brain that was asked for none reads the letters around them, and not the codes themselves.

import type { Store } from '../foundation/storage/store.ts';
import { codesHeldBy } from '../foundation/text/codes.ts';
import { codesLeftOut, speaksOfLogin, withoutCodes } from '../foundation/text/left-out-codes.ts';
import type { JsonObject, ToolCallResult } from '../foundation/vocabulary/records.ts';
import type { OwnersTurn } from './policy/owner-order.ts';
import { saidFor } from './policy/owners-say.ts';
import { appBehind, readLately, readsIn, sitesSignedInTo, WITH_LOGIN } from './what-was-read.ts';

/** An answer without the codes in letters, unless the owner speaks of one: "What's the code from my bank?" */
export function withoutCodesUnasked(store: Store, turn: OwnersTurn, answer: ToolCallResult): string {
  const { name, content } = answer;
  // Where the owner is signed in, others write to them, too.
  const isFromLetters =
    content.startsWith(WITH_LOGIN) ||
    (appBehind(name) && BRINGS_LETTERS.test(name)) ||
    readsIn(answer, sitesSignedInTo(store, turn.vorl.id)).some(({ author }) => author === 'letter');
  if (!isFromLetters) return content;
  const isAsked = saidFor(store, turn).now.some(({ text, offer }) => speaksOfLogin(`${text} ${offer}`));
  return isAsked ? content : withoutCodes(content);
}

const BRINGS_LETTERS =
  /mail|message|inbox|sms|chat|conversation|get_history|notification|thread|interaction/i;

/** Whether a message has a code that came in a letter. Whoever asks a friend for one may be signing in as them. */
export function passesOnCode(store: Store, { task }: OwnersTurn, message: JsonObject): boolean {
  const letters = readLately(store, task).filter(
    ({ author, hosts, text }) =>
      author === 'letter' ||
      text.startsWith(WITH_LOGIN) ||
      (author === 'app' && hosts.some((name) => BRINGS_LETTERS.test(name))),
  );
  const codes = letters.flatMap(({ text }) => codesLeftOut(text));
  return codesHeldBy(Object.values(message).join('\n'), codes).length > 0;
}
