/*
 * Shows that an answer is being written, with at most one line on what is going on and a button to
 * stop it. A tool in use comes before pondering, and pondering before the notice of a long wait.
 */
import { useEffect, useState } from 'react';
import { attempt } from '../../kit/actions/use-action.ts';
import { Icon } from '../../kit/icon.tsx';
import { toolActivity } from '../tasks/tool-activity.ts';
import './typing.css';

interface TypingProps {
  name: string;
  pondering: boolean;
  /** The tool in use. */
  doing: string | null;
  /** Ends the answer. */
  stop(): Promise<unknown>;
}

const LONG_WAIT_MS = 45_000;

/** What a vorl is up to while it answers. */
export function Typing({ name, pondering, doing, stop }: TypingProps) {
  const activity = doing ? toolActivity(doing) : null;
  const [isLong, setIsLong] = useState(false);
  // With no dependencies, the wait counts from mounting and isn't restarted by a tool or by
  // pondering. If a tool runs from second 40 to second 50, the notice appears as soon as it ends.
  // The cleanup keeps the timer from outliving the component.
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
      {isLong && !pondering && !doing && <span>Still thinking. That can take minutes.</span>}
      {activity && (
        <span>
          <Icon name={activity.icon} size={16} /> {activity.label}
        </span>
      )}
      <button
        type="button"
        className="button is-small"
        aria-label="Stop answering"
        // The focus stays in the field, and so a phone's keyboard open.
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => attempt(stop)}
      >
        Stop
      </button>
    </div>
  );
}
