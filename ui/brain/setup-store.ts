// What the page knows of the local brain. It is asked for as long as a screen shows it.

import { useEffect, useRef, useState, useSyncExternalStore } from 'react';
import type { ManagedSetup, PullProgress, SetupView } from '../../api/views.ts';
import { brainApi } from '../client/requests/brain.ts';
import {
  hostedBrainRequired,
  knownCloudSettings,
  useCloudSettings,
} from '../client/stores/cloud-settings.ts';
import { createSharedStore, whenOwnerReturns } from '../client/stores/shared-store.ts';
import { activeDownload, bestBrainChoice, shouldAutoDownload } from './setup-texts.ts';

let isWatched = false;
let nextPoll: ReturnType<typeof setTimeout> | undefined;
let hasStartedDownload = false;

const store = createSharedStore<SetupView>(() => {
  isWatched = true;
  void refreshSetup();
  const stopListening = whenOwnerReturns(refreshSetup);
  return () => {
    isWatched = false;
    clearTimeout(nextPoll);
    stopListening();
  };
});

const subscribeToNothing = () => () => undefined;

/** The local brain; null until it is known, and where the app doesn't manage one. */
export function useSetup(): ManagedSetup | null {
  const cloud = useCloudSettings();
  const isWanted = cloud !== null && !hostedBrainRequired(cloud);
  const view = useSyncExternalStore(isWanted ? store.subscribe : subscribeToNothing, store.get);
  return isWanted && view?.managed ? view : null;
}

/** The same, but only while it is the one that the vorls think with. */
export function useLocalBrain(): ManagedSetup | null {
  const view = useSetup();
  return useCloudSettings()?.enabled ? null : view;
}

/** A failed request keeps the last view. */
export const refreshSetup = (): Promise<void> => brainApi.setup().then(take, pollLater);

/** Switches to the brain, or downloads it first. */
export const chooseBrain = (model: string): Promise<void> => brainApi.chooseModel(model).then(take);

export const cancelBrainDownload = (): Promise<void> => brainApi.cancelDownload().then(take);

function take(view: SetupView): void {
  store.set(view);
  pollLater();
  // Under a cloud brain no screen would show the gigabytes coming down.
  if (!view.managed || hasStartedDownload || knownCloudSettings()?.enabled) return;
  if (!shouldAutoDownload(view)) return;
  hasStartedDownload = true;
  chooseBrain(bestBrainChoice(view).model).catch(() => {
    hasStartedDownload = false;
  });
}

function pollLater(): void {
  clearTimeout(nextPoll);
  const view = store.get();
  if (!isWatched || !view?.managed) return;
  nextPoll = setTimeout(refreshSetup, activeDownload(view) ? 1000 : view.ready ? 20_000 : 3000);
}

/** The seconds that the download still needs, by a smoothed rate; null while that can't be told. */
export function useDownloadEta(download: PullProgress | null): number | null {
  const sample = useRef<{ at: number; bytes: number; rate: number }>(null);
  const [secondsLeft, setSecondsLeft] = useState<number | null>(null);
  const { completedBytes: bytes = 0, totalBytes = 0, done = true } = download ?? {};

  useEffect(() => {
    const [at, last] = [performance.now(), sample.current];
    if (done || !totalBytes) {
      sample.current = null;
      setSecondsLeft(null);
    } else if (!last || bytes < last.bytes) {
      sample.current = { at, bytes, rate: 0 };
    } else {
      const latest = (bytes - last.bytes) / Math.max((at - last.at) / 1000, 0.001);
      const rate = last.rate ? last.rate * 0.8 + latest * 0.2 : latest;
      sample.current = { at, bytes, rate };
      setSecondsLeft(rate > 0 ? (totalBytes - bytes) / rate : null);
    }
  }, [bytes, totalBytes, done]);

  return secondsLeft;
}
