import { useEffect, useState } from 'react';
import { BrainBanner } from '../../brain/banner.tsx';
import { BrainSheet } from '../../brain/setup-screens.tsx';
import { useLocalBrain, useSetup } from '../../brain/setup-store.ts';
import type { LiveVorl } from '../../client/live/use-vorl.ts';
import { api } from '../../client/requests/api.ts';
import { attempt } from '../../kit/actions/use-action.ts';

/** Below a chat's header, for as long as the local brain isn't ready. */
export function MissingBrain({ name }: { name: string }) {
  const view = useLocalBrain();
  const [isSheetOpen, setSheetOpen] = useState(false);
  if (!view) return null;
  return (
    <>
      {!view.ready && <BrainBanner view={view} name={name} onMore={() => setSheetOpen(true)} />}
      {isSheetOpen && <BrainSheet view={view} name={name} onClose={() => setSheetOpen(false)} />}
    </>
  );
}

/** Whether the vorl waits for a brain. One that was made without it says hi when it has got one. */
export function useWaitForBrain({ vorl, isLoaded, messages }: LiveVorl): boolean {
  const isManaged = useSetup() !== null;
  const isWaiting = useLocalBrain()?.ready === false;
  const owesHello = isManaged && !isWaiting && isLoaded && messages.length === 0;
  useEffect(() => {
    if (owesHello) void attempt(() => api.introduce(vorl.id));
  }, [owesHello, vorl.id]);
  return isWaiting;
}
