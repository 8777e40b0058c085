import { useSyncExternalStore } from 'react';

/** One value for the whole page. It is null until it is first known, and outlives those who use it. */
export interface SharedStore<Value> {
  get(): Value | null;
  set(value: Value): void;
  /** Answers what ends the subscription. */
  subscribe(listener: () => void): () => void;
  /** The hook: the value, and a new render whenever it changes. */
  use(): Value | null;
}

/** `keepFresh` runs when the first user comes; what it answers runs when the last one has gone. */
export function createSharedStore<Value>(keepFresh?: () => () => void): SharedStore<Value> {
  const listeners = new Set<() => void>();
  let value: Value | null = null;
  let close: (() => void) | undefined;

  const get = () => value;

  function set(next: Value): void {
    value = next;
    for (const listener of [...listeners]) listener();
  }

  function subscribe(listener: () => void): () => void {
    listeners.add(listener);
    close ??= keepFresh?.();
    return () => {
      listeners.delete(listener);
      if (listeners.size > 0) return;
      close?.();
      close = undefined;
    };
  }

  return { get, set, subscribe, use: () => useSyncExternalStore(subscribe, get, get) };
}

/** Calls `refresh` whenever the owner comes back to the page; answers what ends that. */
export function whenOwnerReturns(refresh: () => void): () => void {
  const ifVisible = () => {
    if (document.visibilityState === 'visible') refresh();
  };
  window.addEventListener('focus', ifVisible);
  document.addEventListener('visibilitychange', ifVisible);
  return () => {
    window.removeEventListener('focus', ifVisible);
    document.removeEventListener('visibilitychange', ifVisible);
  };
}

/** However often it is asked for while a load runs, one more follows it; so an old answer never comes last. */
export function oneAtATime(load: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | null = null;
  let again = false;

  return function start() {
    again = running !== null;
    running ??= load().finally(() => {
      running = null;
      if (again) void start();
    });
    return running;
  };
}
