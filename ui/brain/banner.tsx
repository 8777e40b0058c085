/*
 * Draws one strip that says what stands between a vorl and a working local brain, with at most one
 * main button to deal with it. The banner turns the setup view into a running download, if there
 * is one, and a time estimate, then hands the view and the estimate to a plain function that picks
 * the words, icon and action. That function tests the situations in a fixed order and the first
 * match wins, so a stopped Ollama is reported before anything about downloads.
 */
import type { ReactNode } from 'react';
import { Icon, type IconName } from '../kit/icon.tsx';
import { ChooseButton, OllamaLink, ProgressBar } from './pieces.tsx';
import type { SetupProps } from './setup-screens.tsx';
import { useDownloadEta } from './setup-store.ts';
import {
  activeDownload,
  bestBrainChoice,
  brainChoiceLabel,
  downloadLine,
  downloadPercent,
  isPhoneDevice,
  shouldAutoDownload,
} from './setup-texts.ts';

/** What keeps a vorl from thinking, and the one thing to do about it. */
export function BrainBanner({ view, name, onMore }: SetupProps & { onMore(): void }) {
  // Null when nothing is coming down. The hook on the next line still has to run on every render,
  // and it answers null for a null download.
  const download = activeDownload(view);
  const secondsLeft = useDownloadEta(download);
  const { icon = 'download', title, detail, action } = whatIsMissing({ view, name }, secondsLeft);
  return (
    // Only the title is read out: the line below it changes every second.
    <div className="brain-banner" role="status" aria-atomic="false" data-tone="accent">
      <span className="sign">
        <Icon name={icon} size={18} />
      </span>
      <div className="brain-banner-words">
        <strong>{title}</strong>
        <small aria-live="off">{detail}</small>
        {download && view.ollama.running && <ProgressBar percent={downloadPercent(download)} />}
      </div>
      <div className="actions">
        {action}
        <button type="button" className="button is-small" onClick={onMore}>
          {download ? 'Details' : 'Options'}
        </button>
      </div>
    </div>
  );
}

/**
 * Each case may rely on the ones above having failed: from the second on, Ollama is running, and
 * from the third on, no download is under way.
 */
function whatIsMissing(
  { view, name }: SetupProps,
  secondsLeft: number | null,
): { icon?: IconName; title: string; detail: string; action?: ReactNode } {
  const { download } = view;
  const choose = (model: string, words: string) => (
    <ChooseButton small model={model}>
      {words}
    </ChooseButton>
  );

  if (!view.ollama.running) {
    return {
      icon: 'bolt',
      title: `${name} needs Ollama to think`,
      detail: "It's a free app that runs AI models on this computer. Open it, or get it here.",
      action: <OllamaLink small>Get Ollama</OllamaLink>,
    };
  }
  if (download && !download.done) {
    // The line may end in an ellipsis, as "Starting…" does, and then gets no full stop; "1.2 of
    // 4.0 GB" does get one.
    const line = downloadLine(download, secondsLeft);
    return {
      title: `Downloading ${name}'s brain · ${downloadPercent(download)}%`,
      detail: `${line.endsWith('…') ? line : `${line}.`} ${name} will say hi when it's ready.`,
    };
  }
  if (shouldAutoDownload(view))
    return { title: `Getting ${name}'s brain ready…`, detail: 'The download starts in a moment.' };
  // A running download returned above, so an error here belongs to one that has ended. The button
  // asks for that same model again, not for the recommended one.
  if (download?.error) {
    const action = choose(download.model, 'Try again');
    return { title: "The download didn't finish", detail: download.error, action };
  }
  // This prefers a brain that is installed, so the test below fails only when none of the listed
  // ones is here.
  const { model, label, sizeGB } = bestBrainChoice(view);
  if (view.installed.includes(model)) {
    return {
      icon: 'bolt',
      title: `Switch ${name} to ${label}?`,
      detail: `${brainChoiceLabel(view, view.model)} isn't downloaded, but ${label} is, so ${name} can start right away.`,
      action: choose(model, `Use ${label}`),
    };
  }
  return {
    title: `Give ${name} a brain`,
    detail: `It's free, and it downloads once (${sizeGB} GB).${isPhoneDevice(view) ? ' Best on Wi-Fi.' : ''}`,
    action: choose(model, 'Download'),
  };
}
