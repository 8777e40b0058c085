/*
 * Draws the vorl's avatar at all times, and beside it the typing dots with a line of text, but
 * only in the phase "typing". The vorl's name and look come from the chat's context, its current
 * state from the props.
 */
import { Icon } from '../shell/kit/icon.tsx';
import type { VorlView } from '../shell/live/use-vorl.ts';
import { Avatar } from '../village/avatar/avatar.tsx';
import { useChat } from './chat.ts';
import { toolActivity } from './tasks/tool-activity.ts';
import './vorl-at-work.css';

type VorlAtWorkProps = Pick<VorlView, 'mood' | 'phase' | 'pondering' | 'doing'>;

/** The vorl itself, below the newest message, with what it is up to while it answers. */
export function VorlAtWork({ mood, phase, pondering, doing }: VorlAtWorkProps) {
  const { vorl } = useChat();
  // A tool in use goes before pondering: while `doing` is set, "Thinking it through…" stays
  // hidden.
  const activity = doing ? toolActivity(doing) : null;
  return (
    <div className="vorl-at-work">
      <Avatar look={vorl.look} mood={mood} size={38} title="" />
      {phase === 'typing' && (
        <div className="typing">
          <span className="typing-dots" role="img" aria-label={`${vorl.name} is typing`}>
            <i />
            <i />
            <i />
          </span>
          {pondering && !doing && <span>Thinking it through…</span>}
          {activity && (
            <span>
              <Icon name={activity.icon} size={16} /> {activity.label}
            </span>
          )}
        </div>
      )}
    </div>
  );
}
