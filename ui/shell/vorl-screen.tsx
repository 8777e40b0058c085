/*
 * Loads one vorl by id and shows its chat or a side page, with an opened task or document on top.
 */
import { Suspense } from 'react';
import { Spinner } from './kit/controls.tsx';
import { ChatScreen, OpenedWork, VorlPage } from './lazy-screens.ts';
import { useVorl } from './live/use-vorl.ts';
import { NotLoaded } from './not-loaded.tsx';
import { usePlace } from './use-place.ts';

interface VorlScreenProps {
  vorlId: string;
  /** How many messages wait in other chats. */
  unreadElsewhere: number;
  onSeen(): void;
}

/** One vorl's side of the messenger. */
export function VorlScreen({ vorlId, unreadElsewhere, onSeen }: VorlScreenProps) {
  const state = useVorl(vorlId);
  const { page, opened, close } = usePlace(vorlId);
  // Checked before the problem, so a vorl that is there stays on screen even if a problem is set.
  // The opened work has its own Suspense, so the page below stays visible while that code loads.
  if (state.vorl) {
    return (
      <>
        <Suspense fallback={<Spinner />}>
          {page === 'activity' || page === 'documents' ? (
            <VorlPage page={page} state={state} />
          ) : (
            <ChatScreen state={state} unreadElsewhere={unreadElsewhere} onSeen={onSeen} />
          )}
        </Suspense>
        <Suspense>{opened && <OpenedWork opened={opened} vorl={state.vorl} onClose={close} />}</Suspense>
      </>
    );
  }
  // Neither vorl nor problem means that it is still loading.
  if (!state.problem) return <Spinner />;
  return <NotLoaded title="This chat didn't load" onRetry={state.refresh} />;
}
