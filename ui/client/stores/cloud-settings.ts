import { useEffect } from 'react';
import type { CloudView } from '../../../api/views.ts';
import { brainApi } from '../requests/brain.ts';
import { createSharedStore, whenOwnerReturns } from './shared-store.ts';

const FRESH_MS = 3000;

const store = createSharedStore<CloudView>(() => whenOwnerReturns(loadCloudSettings));
let loadedAt = Number.NEGATIVE_INFINITY;
let lastLoad = Promise.resolve();

/** Asks after any load under way, so that the newest answer stays. A failed load keeps what was known. */
export function loadCloudSettings(): Promise<void> {
  loadedAt = performance.now();
  lastLoad = lastLoad.then(() => brainApi.cloud()).then(store.set, () => undefined);
  return lastLoad;
}

/** Null until the first answer. */
export const knownCloudSettings = store.get;

export function useCloudSettings(): CloudView | null {
  useEffect(() => {
    if (performance.now() - loadedAt > FRESH_MS) void loadCloudSettings();
  }, []);
  return store.use();
}

/** Whether this device thinks with the hosted brain and has no other. */
export const hostedBrainRequired = (cloud: CloudView | null): boolean =>
  Boolean(cloud?.available && cloud.required);
