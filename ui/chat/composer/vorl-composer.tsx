/*
 * Joins one vorl's chat to the composer: its uploads, its voice note and its think setting. A sent
 * draft goes through the upload queue, which hands over the attachment ids before `api.send` is
 * called, so text and files leave as one message. The think setting lives in state for the next
 * send and is saved per vorl for the next mount. `useWarmUp` gives the composer a callback for
 * when writing begins, and limits how often that reaches the server.
 */
import { memo, useEffect, useRef, useState } from 'react';
import { api } from '../../client/requests/api.ts';
import { hasFinePointer } from '../../kit/device/platform.ts';
import { Icon } from '../../kit/icon.tsx';
import { useJustChanged } from '../../kit/use-just-changed.ts';
import { filesOnThisDevice } from '../attachments/addresses.ts';
import { DropAndPaste } from '../attachments/upload/drop-and-paste.tsx';
import { AttachButton } from '../attachments/upload/upload-tray.tsx';
import { useUploads } from '../attachments/upload/use-uploads.ts';
import { useChat } from '../chat.ts';
import { useInSight } from '../list/use-in-sight.ts';
import { RecordButton, RecordingBar } from '../voice/notes/recording-bar.tsx';
import { useVoiceNote } from '../voice/notes/use-voice-note.ts';
import { Composer, type ComposerPlace } from './composer.tsx';
import { readThink, saveThink } from './composer-memory.ts';
import type { Draft } from './draft.ts';
import './vorl-composer.css';

/** Where the owner writes to one vorl, and says how much it shall think. */
export const VorlComposer = memo(function VorlComposer(place: ComposerPlace) {
  const { vorl } = useChat();
  // Read once, on mount. Showing a different vorl needs a fresh mount, or the switch keeps the
  // setting of the one before.
  const [thinks, setThinks] = useState(() => readThink(vorl.id));
  const uploads = useUploads(vorl.id);
  const note = useVoiceNote(vorl.id);

  // The bar has gone, and with it the button that had the focus.
  useEffect(() => {
    // This also runs on mount, so a chat opened with a mouse at hand starts with the cursor in the
    // field. On a touch device, focus would bring up the on-screen keyboard.
    if (note.isIdle && hasFinePointer()) place.field.current?.focus();
  }, [note.isIdle, place.field]);

  const send = ({ text, pasted }: Draft, replyTo: string | undefined) =>
    uploads.queue.sendWith((ids) =>
      api.send(vorl.id, text, {
        replyTo,
        pasted,
        think: thinks || undefined,
        attachments: ids.length ? ids : undefined,
      }),
    );

  function attach(files: File[]): void {
    uploads.queue.add(files);
    if (hasFinePointer()) place.field.current?.focus();
  }

  function switchThinking(): void {
    // `thinks` is the value of this render, so both lines work out the same new one: from off,
    // state becomes true and true is saved.
    setThinks(!thinks);
    saveThink(vorl.id, !thinks);
    place.field.current?.focus();
  }

  return (
    <>
      {!note.isIdle && <RecordingBar note={note} name={vorl.name} onSend={place.onSend} />}
      <Composer
        {...place}
        chatId={vorl.id}
        name={vorl.name}
        send={send}
        uploads={uploads}
        whenEmpty={filesOnThisDevice() && <RecordButton onClick={note.start} />}
        onBegin={useWarmUp(vorl.id)}
      >
        <ThinkSwitch name={vorl.name} isOn={thinks} onSwitch={switchThinking} />
        {filesOnThisDevice() && note.isIdle && (
          <>
            <AttachButton onFiles={attach} />
            <DropAndPaste field={place.field} name={vorl.name} onFiles={attach} />
          </>
        )}
      </Composer>
    </>
  );
});

interface ThinkSwitchProps {
  name: string;
  isOn: boolean;
  onSwitch(): void;
}

const EXPLAINED_MS = 6000;

/** Says what it does whenever it is pressed, since a finger gets no tooltip. */
function ThinkSwitch({ name, isOn, onSwitch }: ThinkSwitchProps) {
  const meaning = isOn
    ? `${name} thinks it through before answering, and takes its time over a project. Slower, better for plans and tricky questions.`
    : `${name} answers right away, and projects go quickly.`;
  const isExplained = useJustChanged(isOn, EXPLAINED_MS);
  const word = isOn ? 'Think' : 'Fast';
  // The status paragraph stays in the page even when empty, because screen readers announce
  // changes within a live region that already exists.
  return (
    <>
      <button
        type="button"
        className="think-switch"
        aria-label={word}
        aria-pressed={isOn}
        title={meaning}
        onClick={onSwitch}
      >
        <Icon name={isOn ? 'bulb' : 'bolt'} size={18} />
        <span>{word}</span>
      </button>
      <p role="status" className="think-note">
        {isExplained && (
          <>
            <strong>{word}</strong> {meaning}
          </>
        )}
      </p>
    </>
  );
}

const WARM_MS = 20_000;

/** Lets the brain get ready as soon as the owner seems about to write. */
function useWarmUp(vorlId: string): () => void {
  // Minus infinity lets the first call through. Zero would not: `performance.now()` counts from
  // page load, so the first 20 seconds would be skipped.
  const last = useRef(Number.NEGATIVE_INFINITY);
  const warmUp = () => {
    if (performance.now() - last.current < WARM_MS) return;
    // Set before the request, so a failed one also holds back the next. After a call at 5,000 ms,
    // one at 24,000 is dropped and one at 25,000 goes out.
    last.current = performance.now();
    // It only saves time.
    api.warm(vorlId).catch(() => {});
  };
  useInSight(vorlId, warmUp);
  return warmUp;
}
