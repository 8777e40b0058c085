// Small things that the browser keeps for the page. A private window, or a full one, keeps nothing.

/** "" when nothing is kept under the key. */
export function recall(key: string): string {
  try {
    return localStorage.getItem(key) ?? '';
  } catch {
    return '';
  }
}

/** Keeping "" forgets. */
export function remember(key: string, value: string): void {
  try {
    if (value) localStorage.setItem(key, value);
    else localStorage.removeItem(key);
  } catch {
    // It then holds for this visit only.
  }
}
