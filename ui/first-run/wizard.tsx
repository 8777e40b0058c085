/*
 * Leads the owner through onboarding up to the finished vorl. The wizard owns the draft and merges
 * the screens' answers into it, while useStepHistory keeps the position as an index into the
 * current list of steps. ReadyStep comes last: it creates the vorl, holds the position meanwhile,
 * and passes the vorl on once the history has been wound back.
 */
import { useLayoutEffect, useState } from 'react';
import type { Vorl } from '../../core/foundation/vocabulary/records.ts';
import { applyAccent } from '../avatar/accent-theme.ts';
import { useLocalBrain } from '../brain/setup-store.ts';
import { activeDownload, brainStatus } from '../brain/setup-texts.ts';
import { Icon } from '../kit/icon.tsx';
import { Spinner } from '../kit/states/loading.tsx';
import { GiveBrainStep } from './brain-step.tsx';
import { newDraft } from './draft.ts';
import { ReadyStep } from './ready-step.tsx';
import { DesignStep, HelpStep, StyleStep, WelcomeStep, YouStep } from './step-screens.tsx';
import { onboardingSteps, stepProgress } from './steps.ts';
import { useStepHistory } from './use-step-history.ts';
import './wizard.css';

interface OnboardingWizardProps {
  /** Null before the owner was welcomed. */
  ownerName: string | null;
  /** For a further vorl. */
  another?: boolean;
  /**
   * Runs through leave, as onCancel does: the history returns to step 0 first, and then the
   * callback is called.
   */
  onDone(vorl: Vorl): void;
  onCancel?: () => void;
}

/**
 * There is no entry for 'ready', since ReadyStep takes other props and is rendered separately.
 */
const SCREENS = {
  welcome: WelcomeStep,
  you: YouStep,
  design: DesignStep,
  help: HelpStep,
  style: StyleStep,
  brain: GiveBrainStep,
};

/** Welcomes an owner and brings a vorl into being. */
export function OnboardingWizard({ ownerName, another = false, onDone, onCancel }: OnboardingWizardProps) {
  const brain = useLocalBrain();
  // Fixed on mount. If it followed a later ownerName, the first two steps would drop out and the
  // same index would mean another step.
  const [isOwnerKnown] = useState(another || ownerName !== null);
  const [hasBrainStep, setHasBrainStep] = useState(false);
  const steps = onboardingSteps(isOwnerKnown, hasBrainStep);
  const { at, next, back, hold, leave } = useStepHistory();
  // The initializer runs on mount only, so the random look isn't drawn anew on each render.
  const [draft, setDraft] = useState(() => newDraft(ownerName));
  const { color } = draft.look;
  useLayoutEffect(() => applyAccent(color), [color]);

  const step = steps[at] ?? 'ready';
  // Once the owner is at that step or past it, the steps stay as they are, whatever becomes of the brain.
  const needsBrain = !another && brain?.ready === false;
  // Setting state while rendering makes React render again at once, and the comparison stops that
  // as soon as both agree. The brain step stands after all the steps where this can happen, so
  // adding or removing it never shifts the current index.
  if (step !== 'brain' && step !== 'ready' && needsBrain !== hasBrainStep) setHasBrainStep(needsBrain);
  const ways = { onNext: next, onBack: at > 0 ? back : undefined };
  const Screen = step === 'ready' ? null : SCREENS[step];

  return (
    <main className="wizard" style={{ '--glow': color }}>
      <div className="wizard-head">
        <div className="wizard-dots" aria-hidden="true">
          {stepProgress(steps, step).map((isOn, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a dot is its place
            <i key={i} data-on={isOn || undefined} />
          ))}
        </div>
        {brain && activeDownload(brain) && step !== 'brain' && (
          <p className="wizard-download" role="status">
            <Spinner label="Downloading" /> {brainStatus(brain).text}
          </p>
        )}
        {onCancel && (
          <button type="button" className="icon-button" aria-label="Cancel" onClick={() => leave(onCancel)}>
            <Icon name="x" />
          </button>
        )}
      </div>
      {Screen ? (
        <Screen
          key={step}
          draft={draft}
          another={another}
          change={(answers) => setDraft((known) => ({ ...known, ...answers }))}
          {...ways}
        />
      ) : (
        <ReadyStep
          draft={draft}
          another={another}
          brain={brain}
          onHold={hold}
          onDone={(vorl) => leave(() => onDone(vorl))}
          {...ways}
        />
      )}
    </main>
  );
}
