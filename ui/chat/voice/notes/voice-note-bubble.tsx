/*
 * Shows a voice note inside a message, with a player if its recording can be reached and otherwise
 * with still bars and the transcript. The player hook owns playing, position and length; keys and
 * pointer only work out a wanted second and pass it to `seek`, which keeps it within the
 * recording. The new position comes back through the hook and colours the bars.
 */
import { type KeyboardEvent, type PointerEvent, useState } from 'react';
import { textHash } from '../../../../core/foundation/text/text.ts';
import { type VoiceNote, voiceClock } from '../../../../core/foundation/vocabulary/message-data.ts';
import { Icon } from '../../../kit/icon.tsx';
import { seededRandom } from '../../../kit/seeds.ts';
import { runningClock } from '../../../kit/words/times.ts';
import { TranscriptToggle } from '../transcript-toggle.tsx';
import { usePlayer } from './use-player.ts';
import './voice-note-bubble.css';

const STEP_SECONDS = 5;

/** What a bubble holds for a voice note. Without `source`, the recording is on another device. */
export function VoiceNoteContent({ note, source }: { note: VoiceNote; source: string | null }) {
  const [isOpen, setIsOpen] = useState(false);
  const transcript = note.transcript.trim();
  // With a source the transcript waits behind a toggle. Without one it is shown at once, and
  // `played` is 1 so that no bar looks unplayed.
  return (
    <div className="voice-note">
      {source ? (
        <Player note={note} source={source} />
      ) : (
        <div className="voice-note-row">
          <Icon name="mic" />
          <span className="sound-bars" role="img" aria-label="Voice note">
            <Bars note={note} played={1} />
          </span>
          <span>{voiceClock(note.seconds)}</span>
        </div>
      )}
      {source && transcript && (
        <TranscriptToggle isOpen={isOpen} onToggle={setIsOpen}>
          Transcript
        </TranscriptToggle>
      )}
      {(isOpen || !source) && transcript && <p>{transcript}</p>}
    </div>
  );
}

function Player({ note, source }: { note: VoiceNote; source: string }) {
  const { isPlaying, position, length, toggle, seek } = usePlayer(source, note.seconds);

  function onKeyDown(event: KeyboardEvent): void {
    // These may lie outside the recording, as `seek` limits them: left at 3 seconds asks for -2
    // and lands at 0.
    const to = {
      ArrowLeft: position - STEP_SECONDS,
      ArrowRight: position + STEP_SECONDS,
      Home: 0,
      End: length,
    };
    // Other keys, such as Tab, keep what the browser does with them. For those handled here it is
    // prevented, or Home and End would scroll the page too.
    if (!(event.key in to)) return;
    event.preventDefault();
    seek(to[event.key as keyof typeof to]);
  }

  // Serves pressing and moving. The capture lets a drag go on outside the bars, and a pointer that
  // merely passes over has none, so it is ignored. The browser releases it when the pointer is
  // lifted.
  function onPointer({ type, currentTarget: slider, pointerId, clientX }: PointerEvent): void {
    if (type === 'pointerdown') slider.setPointerCapture(pointerId);
    if (!slider.hasPointerCapture(pointerId)) return;
    const { left, width } = slider.getBoundingClientRect();
    // A press 50 pixels into bars 200 wide, in a note of 60 seconds, seeks to 15.
    seek(((clientX - left) / width) * length);
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: two quick presses here aren't meant for the message's menu
    <div className="voice-note-row" onDoubleClick={(event) => event.stopPropagation()}>
      <button type="button" aria-label={`${isPlaying ? 'Pause' : 'Play'} voice note`} onClick={toggle}>
        <Icon
          name={isPlaying ? 'pause' : 'play'}
          size={18}
          fill="currentColor"
          strokeWidth={isPlaying ? 3 : 1}
        />
      </button>
      <span
        className="sound-bars"
        role="slider"
        tabIndex={0}
        aria-label="Position in the voice note"
        aria-valuemin={0}
        aria-valuemax={Math.round(length)}
        aria-valuenow={Math.round(position)}
        aria-valuetext={`${runningClock(position)} of ${voiceClock(length)}`}
        onKeyDown={onKeyDown}
        onPointerDown={onPointer}
        onPointerMove={onPointer}
      >
        <Bars note={note} played={position / length} />
      </span>
      <span>{isPlaying || position > 0 ? runningClock(position) : voiceClock(note.seconds)}</span>
    </div>
  );
}

function Bars({ note, played }: { note: VoiceNote; played: number }) {
  // With 40 bars and half of the note played, bars 0 to 19 count as played and 20 to 39 as ahead.
  // Very low peaks are still drawn 8% high.
  const peaks = note.peaks ?? pseudoPeaks(note.audio || note.transcript);
  return peaks.map((peak, at) => (
    <i
      // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place
      key={at}
      data-ahead={at / peaks.length >= played || undefined}
      style={{ height: `${Math.max(8, peak)}%` }}
    />
  ));
}

/** Bars for a note that came without any; the same on every device. */
function pseudoPeaks(seed: string): number[] {
  // The seed comes from the note itself, so its bars don't change between renders.
  const random = seededRandom(textHash(seed));
  // Heights are in percent, as real peaks are: a random 0.5 gives 28 + 21 = 49.
  return Array.from({ length: 40 }, () => 28 + Math.round(random() * 42));
}
