// What the composer of each chat keeps in this browser. Where nothing can be stored, it lasts as long as the page.

import { listIn } from '../../../core/foundation/text/json.ts';
import { pastedIn } from '../../../core/foundation/text/pasted.ts';
import { recall, remember } from '../../kit/device/remembered.ts';
import { type Draft, without } from './draft.ts';

export function readDraft(vorlId: string): Draft {
  const pasted = listIn(recall(`kelvo.pasted.${vorlId}`));
  return { text: recall(`kelvo.draft.${vorlId}`), pasted: pastedIn({ pasted }) };
}

export function saveDraft(vorlId: string, { text, pasted }: Draft): void {
  remember(`kelvo.draft.${vorlId}`, text);
  remember(`kelvo.pasted.${vorlId}`, pasted.length > 0 ? JSON.stringify(pasted) : '');
}

/** Takes sent words out of the draft, also when the owner has left the chat meanwhile. */
export const forgetSent = (vorlId: string, words: string): void =>
  saveDraft(vorlId, without(readDraft(vorlId), words));

/** Whether the owner wants this vorl to think its answers through. */
export const readThink = (vorlId: string): boolean => recall(`kelvo.think.${vorlId}`) === '1';
export const saveThink = (vorlId: string, thinks: boolean): void =>
  remember(`kelvo.think.${vorlId}`, thinks ? '1' : '');
