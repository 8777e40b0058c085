// An owner writes "Stop! Don't cancel it" or "Sorry, Thursday!" in the chat, and their project is at work already.

import type { Store } from '../../foundation/storage/store.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';
import { callsBack } from './orders.ts';
import { type OwnersTurn, requestOf } from './owner-order.ts';
import { clausesOf, sentencesOf, withoutCourtesies } from './requests.ts';
import { isOtherTime, tellingWords } from './routine-orders.ts';

const MOST_SINCE = 40;

/** What the owner has written since they ordered a project that may take that back or change it; null if nothing does. */
export function takenBackBy(store: Store, { task }: Pick<OwnersTurn, 'task'>): Message | null {
  const first = store.getTask(task?.parentId ?? '') ?? task;
  const asked = first?.origin === 'owner' ? store.getMessage(first.originRef ?? '') : null;
  if (!asked) return null;
  const about = tellingWords(requestOf(first));
  const since = store.listMessagesAfter(asked.vorlId, asked, { limit: MOST_SINCE });
  const takesBack = ({ role, kind, text }: Message, at: number) => {
    if (role !== 'owner' || kind !== 'text' || !mayTakeBack(text)) return false;
    // "No" to "Anything else?" is about nothing of this.
    const question = since.slice(0, at).findLast((message) => message.role === 'vorl')?.text ?? '';
    const isAnswer = question.includes('?') && tellingWords(text).length === 0;
    return !isAnswer || tellingWords(question).some((word) => about.includes(word));
  };
  return since.findLast(takesBack) ?? null;
}

const mayTakeBack = (text: string): boolean => isOtherTime(text) || stops(text);

/** "Stop it!", "No, wait", "Never mind" */
export const stops = (text: string): boolean =>
  sentencesOf(withoutCourtesies(text))
    .flatMap((sentence) => sentence.split(', '))
    .flatMap(clausesOf)
    .some(callsBack);
