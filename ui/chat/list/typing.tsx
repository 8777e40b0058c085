import { useEffect, useState } from 'react';
import { Icon } from '../../kit/icon.tsx';
import { toolActivity } from '../tasks/tool-activity.ts';
import './typing.css';

interface TypingProps {
  name: string;
  pondering: boolean;
  /** The tool in use. */
  doing: string | null;
}

const LONG_WAIT_MS = 45_000;

/** What a vorl is up to while it answers. */
export function Typing({ name, pondering, doing }: TypingProps) {
  const activity = doing ? toolActivity(doing) : null;
  const [isLong, setIsLong] = useState(false);
  useEffect(() => {
    const timer = setTimeout(() => setIsLong(true), LONG_WAIT_MS);
    return () => clearTimeout(timer);
  }, []);
  return (
    <div className="typing">
      <span className="typing-dots" role="img" aria-label={`${name} is typing`}>
        <i />
        <i />
        <i />
      </span>
      {pondering && !doing && <span>Thinking it through…</span>}
      {isLong && !pondering && !doing && (
        <span>Still thinking. On a slow or busy computer that can take minutes.</span>
      )}
      {activity && (
        <span>
          <Icon name={activity.icon} size={16} /> {activity.label}
        </span>
      )}
    </div>
  );
}
