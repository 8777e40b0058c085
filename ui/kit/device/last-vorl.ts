// The vorl whose chat was open last in this browser.

const LAST_VORL_KEY = 'kelvo.lastVorl';

export function readLastVorl(): string | null {
  try {
    return localStorage.getItem(LAST_VORL_KEY);
  } catch {
    return null;
  }
}

export function saveLastVorl(vorlId: string): void {
  try {
    localStorage.setItem(LAST_VORL_KEY, vorlId);
  } catch {
    // A private window: the newest chat opens next time.
  }
}
