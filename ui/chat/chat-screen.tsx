/*
 * Turns the live state of one vorl into the parts of a chat: header, banner, greeting, signs of
 * work and composer, which Conversation is given as props. While the vorl waits for a brain, a
 * fixed mood, status and phase stand in for the live ones in the parts built here. The messages go
 * separately to ChatVoice, which wraps it all.
 */
import { useMemo } from 'react';
import { Avatar } from '../avatar/avatar.tsx';
import type { LiveVorl } from '../client/live/use-vorl.ts';
import { IDLE_STATUS } from '../client/live/vorl-state.ts';
import { isPhone } from '../kit/device/platform.ts';
import { vorlHref } from '../kit/pages/routes.ts';
import { EmptyState } from '../kit/states/empty-state.tsx';
import { WhenLoaded } from '../kit/states/when-loaded.tsx';
import { VorlComposer } from './composer/vorl-composer.tsx';
import { ChatHeader, HeaderLink } from './frame/chat-header.tsx';
import { Conversation } from './frame/conversation.tsx';
import { MissingBrain, useWaitForBrain } from './frame/missing-brain.tsx';
import { VorlAtWork } from './list/vorl-at-work.tsx';
import { pressCall } from './voice/call/call-press.ts';
import { ChatVoice } from './voice/chat-voice.tsx';

/**
 * The three belong together. The idle status leaves the line in the header empty, and the phase
 * 'none' claims no progress on an answer.
 */
const WITHOUT_BRAIN = { mood: 'paused', statusText: IDLE_STATUS, phase: 'none' } as const;

interface ChatScreenProps {
  state: LiveVorl;
  /** How many messages wait in other chats. */
  unreadElsewhere: number;
  /** Marks the chat as read. */
  onSeen(): void;
}

/** The owner's chat with one vorl. */
export function ChatScreen({ state, unreadElsewhere, onSeen }: ChatScreenProps) {
  const { vorl, thinking } = state;
  // Stays the same object until the vorl changes, so a redraw for a new message or status gives
  // Conversation no new `voices`. `nameOf` ignores which id it is asked about, as only one vorl
  // speaks here.
  const voices = useMemo(() => ({ vorl, nameOf: () => vorl.name }), [vorl]);
  const waitsForBrain = useWaitForBrain(state);
  // What is written meanwhile is answered later.
  const { mood, statusText, phase } = waitsForBrain ? WITHOUT_BRAIN : state;
  // The receipt has to ask for `waitsForBrain` as well: the phase is then 'none', and alone would
  // make an unanswered message "Read". In VorlAtWork, `mood` and `phase` come after the spread
  // state, because the later props win. There is no greeting while the vorl thinks.
  return (
    <ChatVoice messages={state.messages}>
      <Conversation
        {...state}
        name={vorl.name}
        voices={voices}
        receipt={phase === 'delivered' || waitsForBrain ? 'Delivered' : 'Read'}
        header={
          <ChatHeader
            picture={<Avatar look={vorl.look} mood={mood} size={40} title="" still />}
            name={vorl.name}
            href={vorlHref(vorl.id, 'info')}
            words={statusText === IDLE_STATUS ? '' : statusText}
            connected={state.connected}
            unreadElsewhere={unreadElsewhere}
          >
            {!isPhone() && (
              <HeaderLink
                icon="phone"
                name={`Call ${vorl.name}`}
                href={vorlHref(vorl.id, 'call')}
                onClick={pressCall}
              />
            )}
            <HeaderLink icon="info" name="Details" href={vorlHref(vorl.id, 'info')} />
          </ChatHeader>
        }
        banner={<MissingBrain name={vorl.name} />}
        greeting={
          !thinking && (
            <WhenLoaded {...state} trouble="This chat didn't load">
              <EmptyState
                art={<Avatar look={vorl.look} mood={mood} size={150} title="" />}
                title={waitsForBrain ? `${vorl.name} is getting ready` : `Say hi to ${vorl.name}`}
              >
                {waitsForBrain
                  ? "It'll say hi as soon as it has a brain."
                  : `Ask a question, hand over a project, or tell ${vorl.name} what to keep an eye on.`}
              </EmptyState>
            </WhenLoaded>
          )
        }
        atWork={<VorlAtWork {...state} mood={mood} phase={phase} />}
        composer={(place) => <VorlComposer {...place} />}
        onSeen={onSeen}
      />
    </ChatVoice>
  );
}
