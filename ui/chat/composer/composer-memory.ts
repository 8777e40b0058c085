// What the composer of each chat keeps in this browser. Where nothing can be stored, it lasts as long as the page.

export const readDraft = (vorlId: string): string => read(`kelvo.draft.${vorlId}`);
export const saveDraft = (vorlId: string, text: string): void => write(`kelvo.draft.${vorlId}`, text);

/** Two texts for one field, the older first. */
export const joinDrafts = (older: string, newer: string): string => [older, newer].filter(Boolean).join('\n');

/** Takes sent words out of the draft, also when the owner has left the chat meanwhile. */
export function forgetSent(vorlId: string, words: string): void {
  const draft = readDraft(vorlId);
  if (draft.startsWith(words)) saveDraft(vorlId, draft.slice(words.length).trimStart());
}

/** Whether the owner wants this vorl to think its answers through. */
export const readThink = (vorlId: string): boolean => read(`kelvo.think.${vorlId}`) === '1';
export const saveThink = (vorlId: string, thinks: boolean): void =>
  write(`kelvo.think.${vorlId}`, thinks ? '1' : '');

function read(key: string): string {
  try {
    return localStorage.getItem(key) ?? '';
  } catch {
    return '';
  }
}

function write(key: string, value: string): void {
  try {
    if (value) localStorage.setItem(key, value);
    else localStorage.removeItem(key);
  } catch {
    // A private window, or a full one.
  }
}
