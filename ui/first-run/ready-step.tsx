import { useEffect, useState } from 'react';
import type { ManagedSetup } from '../../api/views.ts';
import type { Vorl } from '../../core/foundation/vocabulary/records.ts';
import { activeDownload, deviceWord } from '../brain/setup-texts.ts';
import { api } from '../client/requests/api.ts';
import { GlowingVorl } from '../designer/glowing-vorl.tsx';
import { ErrorLine } from '../kit/actions/error-line.tsx';
import { errorText } from '../kit/actions/refusal.ts';
import { useBusy } from '../kit/actions/use-busy.ts';
import { createFrom, type Draft } from './draft.ts';
import { Step } from './step.tsx';

interface ReadyStepProps {
  draft: Draft;
  another: boolean;
  /** The local one, where the vorl will think with that. */
  brain: ManagedSetup | null;
  onBack?: () => void;
  /** Tells whether there is no way back: the vorl is being made, or exists. */
  onHold(held: boolean): void;
  onDone(vorl: Vorl): void;
}

export function ReadyStep({ draft, another, brain, onBack, onHold, onDone }: ReadyStepProps) {
  const canThink = brain?.ready ?? true;
  const { busy, problem, isMade, finish } = useFinish(draft, another, canThink, onDone);
  const isHeld = busy || isMade;
  useEffect(() => onHold(isHeld), [onHold, isHeld]);
  const name = draft.vorlName.trim();
  return (
    <Step
      picture={<GlowingVorl look={draft.look} mood="happy" size={184} />}
      title={`${name || 'Your vorl'} is ${canThink ? 'ready' : 'almost ready'}`}
      lead={`${brain ? aboutBrain(brain) : ''}Before it does anything that affects your accounts, it checks with you.`}
      next={busy ? 'Waking up…' : `Say hi to ${name || 'your vorl'}`}
      canGoOn={!busy}
      onNext={finish}
      onBack={onBack}
      canGoBack={!isHeld}
    >
      <ErrorLine>{problem}</ErrorLine>
    </Step>
  );
}

function aboutBrain(brain: ManagedSetup): string {
  if (brain.ready)
    return `It runs on a private model on your own ${deviceWord(brain)}, so there's nothing to pay per message. `;
  return activeDownload(brain)
    ? "Its brain is still downloading, so it'll say hi as soon as that's done. "
    : "Once it has a brain, it'll say hi. You can set that up from the chat. ";
}

/**
 * Makes the vorl and has it say hi; without a brain its chat sees to that later.
 * A vorl that exists is never made again: only its hello is repeated.
 */
function useFinish(draft: Draft, another: boolean, canThink: boolean, onDone: (vorl: Vorl) => void) {
  const [busy, setBusy] = useBusy();
  const [problem, setProblem] = useState<string | null>(null);
  const [made, setMade] = useState<Vorl | null>(null);

  async function finish(): Promise<void> {
    setBusy(true);
    setProblem(null);
    try {
      const vorl = made ?? (await createFrom(draft, another));
      setMade(vorl);
      if (canThink) await api.introduce(vorl.id);
      onDone(vorl);
    } catch (error) {
      setProblem(errorText(error));
      setBusy(false);
    }
  }

  return { busy, problem, isMade: made !== null, finish };
}
