/*
 * Shows a vorl's chat, call or side page by the section in the address, with any opened task or
 * document laid over it. The live state from useVorl is shared by them all.
 */
import { Suspense } from 'react';
import type { Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { useVorl } from '../../client/live/use-vorl.ts';
import { isPhone } from '../../kit/device/platform.ts';
import { Loading } from '../../kit/states/loading.tsx';
import { CallScreen, ChatScreen, OpenedWork, VorlPage } from '../lazy-screens.ts';
import { usePlace } from './use-place.ts';

interface VorlScreenProps {
  vorl: Vorl;
  /** How many messages wait in other chats. */
  unreadElsewhere: number;
  onSeen(): void;
}

/** One vorl's side of the messenger. */
export function VorlScreen({ vorl, unreadElsewhere, onSeen }: VorlScreenProps) {
  const state = useVorl(vorl);
  const { page, opened, close } = usePlace(vorl.id);
  // On a phone the call section falls through to the chat screen. The opened work waits in a
  // Suspense of its own, so loading its code doesn't replace the page below with the loading sign.
  return (
    <>
      <Suspense fallback={<Loading />}>
        {page !== 'chat' && page !== 'call' ? (
          <VorlPage page={page} state={state} />
        ) : page === 'call' && !isPhone() ? (
          <CallScreen state={state} />
        ) : (
          <ChatScreen state={state} unreadElsewhere={unreadElsewhere} onSeen={onSeen} />
        )}
      </Suspense>
      <Suspense>{opened && <OpenedWork opened={opened} vorl={state.vorl} onClose={close} />}</Suspense>
    </>
  );
}
