// The vorl whose chat was open last in this browser.

import { recall, remember } from './remembered.ts';

const LAST_VORL_KEY = 'kelvo.lastVorl';

export const readLastVorl = (): string | null => recall(LAST_VORL_KEY) || null;

export const saveLastVorl = (vorlId: string): void => remember(LAST_VORL_KEY, vorlId);
