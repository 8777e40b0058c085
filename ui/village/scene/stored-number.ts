// Counts that the village keeps on this device. A private window has no storage, and every visit is then the first.

/** A number above 0, if one is stored. */
export function storedNumber(key: string): number | null {
  try {
    const stored = Number(localStorage.getItem(key));
    return Number.isFinite(stored) && stored > 0 ? stored : null;
  } catch {
    return null;
  }
}

export function storeNumber(key: string, value: number): void {
  try {
    localStorage.setItem(key, String(value));
  } catch {
    // Nothing is lost but a welcome that plays again.
  }
}
