// Whether an owner's words hold a message back, or take it back.

import { inEnglish } from '../../foundation/text/time-words.ts';
import { CALLS_OFF, DRAFTS, HOLDS, LATER, MAIL, SENDS } from './order-words.ts';
import { says } from './requests.ts';

/** "Draft a reply to Eve", "Show it to me first" */
export const wantsDraft = says(DRAFTS);
/** Whether a text may hold something back: "Don't answer Eve", "Show me first", "No, stop!" */
export const forbidsSending = says(`${DRAFTS}|${HOLDS}|${CALLS_OFF}`);

const speaksOfSending = says(`it|that|this|\\p{L}+'s|\\p{L}+n't(?=\\W*$)|${MAIL}|${SENDS}|${LATER}`);
/** "No, wait", "Don't send it", "Wait until next Monday", but not "Don't wait for me" */
export const callsBack = (clause: string): boolean =>
  forbidsSending(clause) && (!/ .* .* /.test(clause) || speaksOfSending(inEnglish(clause)));
