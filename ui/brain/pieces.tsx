// What the screens about the brain share.

import type { ReactNode } from 'react';
import { errorText } from '../kit/actions/refusal.ts';
import { toast } from '../kit/actions/toast.tsx';
import { useBusy } from '../kit/actions/use-busy.ts';
import { chooseBrain } from './setup-store.ts';
import { OLLAMA_DOWNLOAD_URL } from './setup-texts.ts';
import './brain.css';

/**
 * The number serves both as the spoken value and as the width, and isn't clamped here: pass 0 to
 * 100, as downloadPercent returns.
 */
export function ProgressBar({ percent }: { percent: number }) {
  return (
    <span
      className="brain-progress"
      role="progressbar"
      aria-label="Download progress"
      aria-valuenow={percent}
    >
      <i style={{ width: `${percent}%` }} />
    </span>
  );
}

interface OllamaLinkProps {
  href?: string;
  small?: boolean;
  children: ReactNode;
}

export function OllamaLink({ href = OLLAMA_DOWNLOAD_URL, small, children }: OllamaLinkProps) {
  return (
    <a className={mainButton(small)} href={href} target="_blank" rel="noreferrer">
      {children}
    </a>
  );
}

interface ChooseButtonProps {
  model: string;
  small?: boolean;
  disabled?: boolean;
  onChosen?: () => void;
  /** Given the core's refusal, and null at each new try. Without it a refusal is said in passing. */
  onProblem?: (problem: string | null) => void;
  children: ReactNode;
}

/** Switches to a brain, or starts its download. */
export function ChooseButton({ model, small, disabled, onChosen, onProblem, children }: ChooseButtonProps) {
  const [busy, setBusy] = useBusy();

  // The button stays disabled from the click until the request settles, so a second click can't
  // send the same choice twice.
  async function choose(): Promise<void> {
    setBusy(true);
    onProblem?.(null);
    // Both outcomes go into one `then`: a refusal is turned into text for onProblem, or a toast
    // without it, and doesn't reject. That way the line that frees the button is still reached.
    // With no onChosen, success simply passes through.
    await chooseBrain(model).then(onChosen, (error) => (onProblem ?? toast)(errorText(error)));
    setBusy(false);
  }

  return (
    <button type="button" className={mainButton(small)} disabled={busy || disabled} onClick={choose}>
      {children}
    </button>
  );
}

/**
 * Shared by the link and the button, so that the two look alike when one takes the other's place.
 */
const mainButton = (small = false) => (small ? 'button is-main is-small' : 'button is-main');
