import { Icon } from '../../kit/icon.tsx';
import { toolActivity } from '../tasks/tool-activity.ts';
import './typing.css';

interface TypingProps {
  name: string;
  pondering: boolean;
  /** The tool in use. */
  doing: string | null;
}

/** What a vorl is up to while it answers. */
export function Typing({ name, pondering, doing }: TypingProps) {
  const activity = doing ? toolActivity(doing) : null;
  return (
    <div className="typing">
      <span className="typing-dots" role="img" aria-label={`${name} is typing`}>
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
  );
}
