import { useEffect, useState } from 'react';
import type { Vorl } from '../../core/foundation/vocabulary/records.ts';
import { api } from '../client/api.ts';
import { errorText } from '../client/request.ts';
import { GlowingVorl } from '../designer/glowing-vorl.tsx';
import { createFrom, type Draft } from './draft.ts';
import { Step } from './step.tsx';

interface ReadyStepProps {
  draft: Draft;
  another: boolean;
  onBack?: () => void;
  /** Tells whether there is no way back: the vorl is being made, or exists. */
  onHold(held: boolean): void;
  onDone(vorl: Vorl): void;
}

export function ReadyStep({ draft, another, onBack, onHold, onDone }: ReadyStepProps) {
  const { busy, problem, isMade, finish } = useFinish(draft, another, onDone);
  const isHeld = busy || isMade;
  useEffect(() => onHold(isHeld), [onHold, isHeld]);
  const name = draft.vorlName.trim();
  return (
    <Step
      picture={<GlowingVorl look={draft.look} mood="happy" size={184} />}
      title={`${name || 'Your vorl'} is ready`}
      lead="Before it does anything that affects your accounts, it checks with you."
      next={busy ? 'Waking up…' : `Say hi to ${name || 'your vorl'}`}
      canGoOn={!busy}
      onNext={finish}
      onBack={onBack}
      canGoBack={!isHeld}
    >
      <p className="error" role="alert">
        {problem}
      </p>
    </Step>
  );
}

/** Makes the vorl and has it say hi. A vorl that exists is never made again: only its hello is repeated. */
function useFinish(draft: Draft, another: boolean, onDone: (vorl: Vorl) => void) {
  const [busy, setBusy] = useState(false);
  const [problem, setProblem] = useState<string | null>(null);
  const [made, setMade] = useState<Vorl | null>(null);

  async function finish(): Promise<void> {
    setBusy(true);
    setProblem(null);
    try {
      const vorl = made ?? (await createFrom(draft, another));
      setMade(vorl);
      await api.introduce(vorl.id);
      onDone(vorl);
    } catch (error) {
      setProblem(errorText(error));
      setBusy(false);
    }
  }

  return { busy, problem, isMade: made !== null, finish };
}
