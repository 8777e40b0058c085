// How a subject tells that a mail answers another: "Re:", which German, Swedish and Dutch programs write in their own way.

import { collapseSpaces } from '../../foundation/text/text.ts';

const ANSWER = 're|aw|sv|antw';

const IS_ANSWER = new RegExp(`^(?:${ANSWER})(?:\\[\\d+\\])? *:`, 'i');
const PREFIXES = new RegExp(`^(?:(?:${ANSWER}|fwd?)(?:\\[\\d+\\])? ?: ?)+`, 'i');

export const isAnswerSubject = (subject: string) => IS_ANSWER.test(subject);

/** "Accepted: Dinner", "Odp: Dinner": programs write that in any language, and to invitations they often answer by themselves. */
const MAY_ANSWER = /^(?!fwd?:)[^:：]{1,30}[:：](?!\d)/i;

/** Whether the owner may have written a mail only in answer to another, under the name that its sender chose. */
export const isAnswerTo = ({ subject, reply }: { subject: string; reply: boolean }): boolean =>
  reply || MAY_ANSWER.test(subject);

/** The same for a mail and for all that answer it or pass it on. */
export const bareSubject = (subject: string) => collapseSpaces(subject.toLowerCase()).replace(PREFIXES, '');
