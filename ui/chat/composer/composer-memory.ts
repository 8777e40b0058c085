// What the composer of each chat keeps in this browser. Where nothing can be stored, it lasts as long as the page.

import { recall, remember } from '../../kit/device/remembered.ts';

export const readDraft = (vorlId: string): string => recall(`kelvo.draft.${vorlId}`);
export const saveDraft = (vorlId: string, text: string): void => remember(`kelvo.draft.${vorlId}`, text);

/** Two texts for one field, the older first. */
export const joinDrafts = (older: string, newer: string): string => [older, newer].filter(Boolean).join('\n');

/** Takes sent words out of the draft, also when the owner has left the chat meanwhile. */
export function forgetSent(vorlId: string, words: string): void {
  const draft = readDraft(vorlId);
  if (draft.startsWith(words)) saveDraft(vorlId, draft.slice(words.length).trimStart());
}

/** Whether the owner wants this vorl to think its answers through. */
export const readThink = (vorlId: string): boolean => recall(`kelvo.think.${vorlId}`) === '1';
export const saveThink = (vorlId: string, thinks: boolean): void =>
  remember(`kelvo.think.${vorlId}`, thinks ? '1' : '');
