import { Avatar } from '../../avatar/avatar.tsx';
import type { LiveVorl } from '../../client/live/use-vorl.ts';
import { api } from '../../client/requests/api.ts';
import { useChat } from '../chat.ts';
import { Typing } from './typing.tsx';
import './vorl-at-work.css';

type VorlAtWorkProps = Pick<LiveVorl, 'mood' | 'phase' | 'pondering' | 'doing'>;

/** The vorl itself, below the newest message, with what it is up to while it answers. */
export function VorlAtWork({ mood, phase, pondering, doing }: VorlAtWorkProps) {
  const { vorl } = useChat();
  return (
    <div className="vorl-at-work">
      <Avatar look={vorl.look} mood={mood} size={38} title="" />
      {phase === 'typing' && (
        <Typing name={vorl.name} pondering={pondering} doing={doing} stop={() => api.interrupt(vorl.id)} />
      )}
    </div>
  );
}
