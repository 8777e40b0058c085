/*
 * A button below a reply that starts reading it aloud, and stops it while it is being read. What
 * is being read comes from a shared store, so starting one reply turns the button of another back
 * to "Listen".
 */
import { useEffect } from 'react';
import { Icon } from '../../../kit/icon.tsx';
import { withProgress } from '../voice-words.ts';
import { readAloud, stopReading, useReading } from './read-aloud.ts';
import './read-aloud-button.css';

export function ReadAloudButton({ id, text, voice }: { id: string; text: string; voice: string }) {
  const anyReading = useReading();
  const reading = anyReading?.id === id ? anyReading : null;
  const isGetting = reading?.phase === 'getting';
  // The cleanup passes its own id, so a button that goes away leaves the reading of another reply
  // alone.
  useEffect(() => () => stopReading(id), [id]);

  return (
    <button
      type="button"
      className="below-reply"
      aria-label={reading ? 'Stop reading this out loud' : 'Listen to this reply'}
      title={reading ? 'Stop' : 'Read this out loud'}
      onClick={() => (reading ? stopReading() : readAloud(id, text, voice))}
    >
      {isGetting ? <span className="spinner" /> : <Icon name={reading ? 'stop' : 'volume'} size={16} />}
      {isGetting ? withProgress('Getting the voice ready', reading.progress) : reading ? 'Stop' : 'Listen'}
    </button>
  );
}
