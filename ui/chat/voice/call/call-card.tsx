/*
 * Draws a call in the chat as a card: how it stands or ended, a link to the call's screen, and the
 * lines said on it. Those lines come from the SaidOnCalls context, narrowed to the channel made
 * from this message's call id, and stay folded until the owner opens them. The link goes through
 * pressCall, so that the screen dials at once and doesn't offer the call first.
 */
import { useContext, useState } from 'react';
import { callIdOf } from '../../../../core/foundation/vocabulary/cards/call-card.ts';
import { callChannel } from '../../../../core/foundation/vocabulary/channels.ts';
import { isPhone } from '../../../kit/device/platform.ts';
import { Icon } from '../../../kit/icon.tsx';
import { vorlHref } from '../../../kit/pages/routes.ts';
import { clockTime } from '../../../kit/words/times.ts';
import { type MessageProps, useChat } from '../../chat.ts';
import { SaidOnCalls } from '../chat-voice.tsx';
import { TranscriptToggle } from '../transcript-toggle.tsx';
import { callDuration } from '../voice-words.ts';
import { pressCall } from './call-press.ts';
import './call-card.css';

/** Stands for a call in the chat, with all that was said on it. */
export function CallCard({ message }: MessageProps<'call'>) {
  const { vorl } = useChat();
  const [isOpen, setIsOpen] = useState(false);
  const channel = callChannel(callIdOf(message));
  const transcript = useContext(SaidOnCalls).filter((line) => line.channel === channel);
  // A duration that is missing or no number becomes 0 further down, before callDuration sees it.
  const { status, durationSec, endedBy } = message.data;
  const isLive = status === 'live';
  // False for an end that needs no words, such as the owner's own. The filter below then drops it,
  // so that no lone dot trails the duration.
  const ending = endedBy === 'vorl' ? `${vorl.name} hung up` : endedBy === 'dropped' && 'No one was there';

  return (
    <div className="card call-card" data-tone={isLive ? 'green' : 'accent'}>
      <div className="card-head">
        <span className="sign">
          <Icon name="phone" size={18} />
        </span>
        <p>
          <strong>Voice call</strong>
          <span title={clockTime(message.createdAt)}>
            {isLive
              ? 'On the call now'
              : [callDuration(Number(durationSec) || 0), ending].filter(Boolean).join(' · ')}
          </span>
        </p>
        {!isPhone() && (
          <a className="button is-small" href={vorlHref(vorl.id, 'call')} onClick={pressCall}>
            {isLive ? 'Return' : 'Call back'}
          </a>
        )}
      </div>
      {transcript.length > 1 && (
        <TranscriptToggle isOpen={isOpen} onToggle={setIsOpen}>
          {isOpen ? 'Hide transcript' : 'Transcript'}
        </TranscriptToggle>
      )}
      {isOpen && (
        <ol className="call-transcript">
          {transcript.map(({ id, role, text }) => (
            <li key={id}>
              <strong>{role === 'owner' ? 'You' : vorl.name}</strong> {text}
            </li>
          ))}
        </ol>
      )}
    </div>
  );
}
