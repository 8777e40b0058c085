/*
 * Draws the voice note in the composer, from the button that begins it to the last step of
 * sending. While there is a recording, its meter is shown with ways to send or cancel; afterwards
 * the held note decides, by whether it has a problem, between a failure with buttons and the step
 * at work. Nothing of the note is kept here: the hook hands in the view, and the pipeline changes
 * the held note as it goes on. Buttons call back into these two.
 */
import { useEffect, useRef } from 'react';
import { ErrorLine } from '../../../kit/actions/error-line.tsx';
import { useEscape } from '../../../kit/device/keyboard.ts';
import { Icon } from '../../../kit/icon.tsx';
import { runningClock } from '../../../kit/words/times.ts';
import { withProgress } from '../voice-words.ts';
import { discardVoiceNote, type HeldNote, runVoiceNote } from './note-pipeline.ts';
import { LONGEST_NOTE_SECONDS } from './note-recorder.ts';
import type { Recording, VoiceNoteView } from './use-voice-note.ts';
import './recording-bar.css';

/** Stands in the composer's field while that is empty. */
export function RecordButton({ onClick }: { onClick(): void }) {
  const label = 'Record a voice note';
  return (
    <button
      type="button"
      className="icon-button record-button"
      aria-label={label}
      title={label}
      onClick={onClick}
    >
      <Icon name="mic" />
    </button>
  );
}

interface RecordingBarProps {
  note: VoiceNoteView;
  name: string;
  onSend(): void;
}

/** Takes the composer's place from the first word of a voice note until it is in the chat. */
export function RecordingBar({ note, name, onSend }: RecordingBarProps) {
  const { recording, held } = note;
  // `onSend` is called even if the note turns out too short and is dropped with a toast.
  const send = () => {
    note.send();
    onSend();
  };
  return (
    <div className="recording-bar">
      {recording && <Recorder {...recording} name={name} onSend={send} onCancel={note.cancel} />}
      {held && (held.problem ? <Failed note={held} /> : <Working note={held} />)}
    </div>
  );
}

interface RecorderProps extends Recording {
  name: string;
  onSend(): void;
  onCancel(): void;
}

function Recorder({ name, seconds, levels, isCloud, isOn, onSend, onCancel }: RecorderProps) {
  // At the limit the recorder closes the microphone by itself and reports exactly 120 seconds. The
  // samples stay, so sending still works.
  const isFull = seconds >= LONGEST_NOTE_SECONDS;
  const sendButton = useRef<HTMLButtonElement>(null);
  useEscape(onCancel);
  // Focus goes to the send button once, when the recorder appears, so that Enter sends the note
  // and Escape cancels it.
  useEffect(() => {
    sendButton.current?.focus();
  }, []);

  // A bar is never flat: level 0 is drawn 14% high, 0.5 is 57% and 1 is 100%. `data-live` is
  // undefined rather than false because React would write false into the attribute, and a style
  // that asks only for its presence would match.
  return (
    <>
      <fieldset className="recording-row" aria-label={`Recording a voice note for ${name}`}>
        <CancelButton label="Cancel and discard the recording" onClick={onCancel} />
        <span className="recording-dot" data-live={(isOn && !isFull) || undefined} />
        {isOn && (
          <span role="timer">
            {runningClock(seconds)} <small>/ {runningClock(LONGEST_NOTE_SECONDS)}</small>
          </span>
        )}
        <span className="sound-bars">
          {levels.map((level, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: a bar is its place
            <i key={at} style={{ height: `${Math.round(14 + level * 86)}%` }} />
          ))}
        </span>
        <button
          ref={sendButton}
          type="button"
          className="send-button"
          aria-label="Send voice note"
          title="Send"
          onClick={onSend}
        >
          <Icon name="send" />
        </button>
      </fieldset>
      <p className="recording-aside" role="status">
        {isFull
          ? "That's the two minutes a voice note can be. Send it, or cancel."
          : isCloud
            ? 'Sent to OpenAI to be turned into words, as your calls are.'
            : "In English, please: other languages aren't understood on this computer yet."}
      </p>
    </>
  );
}

function Working({ note }: { note: HeldNote }) {
  // Keyed by the steps of the pipeline, so a new step needs its words here. Only the setup has a
  // progress, which counts as 0 until one is told.
  const words = {
    setup: withProgress('Getting hearing ready', note.progress ?? 0),
    hearing: note.isCloud ? 'Having OpenAI hear it…' : 'Turning it into words…',
    saving: 'Saving the recording…',
    sending: 'Sending…',
  };
  // Discarding takes the note out of the held ones. The pipeline looks for it there between its
  // steps and stops when it is gone.
  return (
    <div className="recording-row">
      <CancelButton label="Cancel and discard the voice note" onClick={() => discardVoiceNote(note)} />
      <span className="spinner" />
      <p role="status">{words[note.step]}</p>
    </div>
  );
}

/**
 * A transcript at the step of hearing means that words were found but seemed foreign. Another run
 * with the same note skips hearing then, so the button sends those words as they are. After other
 * failures, the run repeats only what isn't done yet: a note whose upload succeeded isn't uploaded
 * again.
 */
function Failed({ note }: { note: HeldNote }) {
  return (
    <div className="recording-failed">
      <ErrorLine>{note.problem}</ErrorLine>
      <button type="button" className="button is-small is-main" onClick={() => runVoiceNote(note)}>
        {note.step === 'hearing' && note.transcript ? 'Send it anyway' : 'Try again'}
      </button>
      <button type="button" className="button is-small" onClick={() => discardVoiceNote(note)}>
        Discard
      </button>
    </div>
  );
}

/**
 * The label tells screen readers what is lost; the tooltip stays short.
 */
function CancelButton({ label, onClick }: { label: string; onClick(): void }) {
  return (
    <button type="button" className="icon-button" aria-label={label} title="Cancel" onClick={onClick}>
      <Icon name="trash" />
    </button>
  );
}
