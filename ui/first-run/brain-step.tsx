/*
 * Shows the onboarding step that gets a local brain going. The view from useLocalBrain decides the
 * title, the lead, the mood and the main button's wording, while the typed name is woven into the
 * texts. The owner can go on in each state, with or without a brain.
 */
import type { ManagedSetup } from '../../api/views.ts';
import { BrainSetupView } from '../brain/setup-screens.tsx';
import { useLocalBrain } from '../brain/setup-store.ts';
import { activeDownload, deviceWord, isPhoneDevice, shouldAutoDownload } from '../brain/setup-texts.ts';
import { GlowingVorl } from '../designer/glowing-vorl.tsx';
import { Step } from './step.tsx';
import type { StepScreenProps } from './step-screens.tsx';

export function GiveBrainStep({ draft, onNext, onBack }: StepScreenProps) {
  const view = useLocalBrain();
  const typed = draft.vorlName.trim();
  const name = typed || 'Your vorl';
  // Without a local brain to set up, the vorl has got another meanwhile.
  const isReady = view?.ready ?? true;
  const isOnItsWay = activeDownload(view) !== null;
  // True when nothing is left for the owner to do here: the brain is ready, downloading, or
  // shouldAutoDownload says yes. Otherwise the button reads "Skip for now" and loses its main
  // style.
  const isSeenTo = isReady || isOnItsWay || (view !== null && shouldAutoDownload(view));
  const title = isOnItsWay ? `${name}'s brain is on its way` : `Give ${typed || 'your vorl'} a brain`;
  return (
    <Step
      picture={<GlowingVorl look={draft.look} mood={isReady ? 'happy' : 'thinking'} size={112} />}
      title={isReady ? `${name} can think!` : title}
      lead={view && leadOf(view, name)}
      next={isSeenTo ? 'Continue' : 'Skip for now'}
      isSkip={!isSeenTo}
      onNext={onNext}
      onBack={onBack}
    >
      {view && !isReady && <BrainSetupView view={view} name={name} simple />}
    </Step>
  );
}

function leadOf(view: ManagedSetup, name: string): string {
  if (view.ready) return `Its brain runs privately on this ${deviceWord(view)}, so there's nothing to pay.`;
  // Comes before the device check, so the two download texts below appear only while Ollama is
  // running.
  if (!view.ollama.running)
    return `${name}'s brain runs privately on your computer, for free. It just needs a free app called Ollama.`;
  return isPhoneDevice(view)
    ? 'It runs privately on this phone, for free. The download happens once, so use Wi-Fi if you can.'
    : `It's free, and it downloads once. Carry on meanwhile: ${name} will say hi as soon as it's ready.`;
}
