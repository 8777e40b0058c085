/** Small notes that outlast the app, kept apart from the database. */
export interface Marks {
  get(name: string): string | null;
  /** Null removes it. */
  set(name: string, value: string | null): void;
}

/** Where the web view refuses its storage, the app runs on without them. */
export const localMarks: Marks = {
  get: (name) => attempt(() => localStorage.getItem(name)),
  set: (name, value) =>
    attempt(() => (value === null ? localStorage.removeItem(name) : localStorage.setItem(name, value))),
};

function attempt<T>(work: () => T): T | null {
  try {
    return work();
  } catch {
    return null;
  }
}
