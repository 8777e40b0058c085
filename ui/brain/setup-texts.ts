// How the local brain stands, in the owner's words.

import type { BrainChoice, ManagedSetup, PullProgress } from '../../api/views.ts';
import { formatCounted } from '../kit/words/counts.ts';

export const OLLAMA_SITE = 'ollama.com';
export const OLLAMA_DOWNLOAD_URL = `https://${OLLAMA_SITE}/download`;

/**
 * Every platform but these two counts as a computer, unknown ones included.
 */
export const isPhoneDevice = ({ computer }: ManagedSetup): boolean =>
  ['ios', 'android'].includes(computer.platform);

export const deviceWord = (view: ManagedSetup) => (isPhoneDevice(view) ? 'phone' : 'computer');

/**
 * A download record can stay in the view after it is done, for instance to carry its error. Such a
 * record gives null here, so read view.download itself for the error.
 */
export const activeDownload = (view: ManagedSetup | null): PullProgress | null =>
  view?.download && !view.download.done ? view.download : null;

/** A phone waits to be asked: it may not be on Wi-Fi. */
export const shouldAutoDownload = (view: ManagedSetup): boolean =>
  view.ollama.running && !view.ready && !view.download && !isPhoneDevice(view);

/** The brain to offer first: one that is here already goes before a download. */
export function bestBrainChoice({ choices, installed, recommended }: ManagedSetup): BrainChoice {
  const fitting = choices.find(({ model }) => model === recommended);
  if (fitting && installed.includes(fitting.model)) return fitting;
  // The choices run from small to large, which switchDown relies on too, so findLast takes the
  // largest one installed. Without any, the recommended brain is offered, or the first if that
  // isn't listed.
  return choices.findLast(({ model }) => installed.includes(model)) ?? fitting ?? (choices[0] as BrainChoice);
}

/**
 * A name with the ":latest" tag is the same model as one without: "qwen3.5:latest" finds the
 * choice "qwen3.5". Other tags must match exactly.
 */
export const choiceOf = ({ choices }: ManagedSetup, name: string): BrainChoice | undefined =>
  choices.find(({ model }) => name === model || name === `${model}:latest`);

export const brainChoiceLabel = (view: ManagedSetup, name: string): string =>
  choiceOf(view, name)?.label ?? 'Custom';

/**
 * Rounded down, so 100 shows only once all the bytes are in: 1.23 of 4 GB is 30.75 and gives 30.
 * An unknown total gives 0 and avoids a division by zero.
 */
export const downloadPercent = ({ completedBytes, totalBytes }: PullProgress): number =>
  totalBytes ? Math.min(100, Math.floor((completedBytes / totalBytes) * 100)) : 0;

export function downloadLine(download: PullProgress, secondsLeft: number | null = null): string {
  const { status, completedBytes, totalBytes } = download;
  // The status is read before the sizes, because these closing phases may still carry byte counts
  // that would read as a running download.
  if (/verifying/i.test(status)) return 'Checking the download…';
  if (/writing|removing/i.test(status)) return 'Finishing up…';
  if (!totalBytes) return 'Starting…';
  const size = `${(completedBytes / 1e9).toFixed(1)} of ${(totalBytes / 1e9).toFixed(1)} GB`;
  return secondsLeft === null ? size : `${size} · ${timeLeft(secondsLeft)}`;
}

function timeLeft(seconds: number): string {
  if (seconds < 60) return 'less than a minute left';
  // Rounded to minutes before the unit is chosen, so 3590 seconds become 60 minutes and read
  // "about 1 hour", not "60 minutes".
  const minutes = Math.round(seconds / 60);
  return `about ${minutes < 60 ? formatCounted(minutes, 'minute') : formatCounted(Math.round(minutes / 60), 'hour')} left`;
}

export interface BrainStatus {
  state: 'ok' | 'busy' | 'bad';
  text: string;
}

export function brainStatus(view: ManagedSetup): BrainStatus {
  const download = activeDownload(view);
  // A download goes before readiness, as one brain can be in use while another comes down.
  if (download) return { state: 'busy', text: `Downloading brain · ${downloadPercent(download)}%` };
  if (view.ready) return { state: 'ok', text: `Private brain · on this ${deviceWord(view)}` };
  return { state: 'bad', text: view.ollama.running ? 'Brain not downloaded' : "Ollama isn't running" };
}
