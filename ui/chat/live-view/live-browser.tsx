/*
 * Shows a remote browser window as a stream of pictures and sends back what the owner does over
 * it. Frames come in through one watcher and set both the picture and the document that the input
 * queue counts as seen. Pointer, wheel, keys, pasted text and the bar's buttons all go out through
 * that same queue, which keeps their order. An unseen text field over the picture holds the focus,
 * so that typing has somewhere to land.
 */
import {
  type KeyboardEvent,
  type PointerEvent,
  type RefObject,
  type SyntheticEvent,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from 'react';
import type { LiveFrame } from '../../../core/foundation/vocabulary/live-view.ts';
import { signInsApi } from '../../client/requests/sign-ins.ts';
import { Icon } from '../../kit/icon.tsx';
import { Spinner } from '../../kit/states/loading.tsx';
import {
  buttonOf,
  keyToInputEvent,
  type Press,
  pasted,
  placeIn,
  pressAfter,
  scrollOf,
} from './input-events.ts';
import { InputQueue } from './input-queue.ts';
import { type LiveWindow, watchWindow } from './live-stream.ts';
import './live-browser.css';

interface LiveBrowserProps extends LiveWindow {
  /** The vorl's. */
  name: string;
  onEnded(reason: string): void;
}

/** A sign-in window of the vorl's browser inside the chat. What the owner does here goes to that page alone. */
export function LiveBrowser({ vorlId, handoffId, name, onEnded }: LiveBrowserProps) {
  const [frame, setFrame] = useState<LiveFrame | null>(null);
  // Made once and kept across renders, since the queue holds waiting events, a timer and the
  // document last seen. A new one for each frame would lose them.
  const [input] = useState(() => new InputQueue((events) => signInsApi.input(vorlId, handoffId, events)));
  const field = useRef<HTMLTextAreaElement>(null);
  const ended = useEffectEvent(onEnded);

  useEffect(() => {
    const shown = new AbortController();
    // The queue learns of a new document together with its picture. From then on it drops presses
    // for a moment, so a click meant for the previous page doesn't land on this one.
    const show = (next: LiveFrame) => {
      setFrame(next);
      input.sees(next.document);
    };
    watchWindow({ vorlId, handoffId }, show, shown.signal).then((reason) => {
      if (!shown.signal.aborted) ended(reason);
    });
    // Aborting comes with a check above, so a stream that stops because of this cleanup isn't
    // reported as ended. Clearing drops events still waiting to be posted, along with their timer.
    return () => {
      shown.abort();
      input.clear();
    };
  }, [vorlId, handoffId, input]);

  // Going back or reloading isn't tied to a document, and the queue doesn't hold it back after a
  // page change as it does a click.
  function go(action: 'back' | 'reload'): void {
    input.send({ type: 'nav', action });
    // Else the next letters, a password's perhaps, would go to the chat.
    field.current?.focus({ preventScroll: true });
  }

  return (
    <div className="live-browser">
      <div className="live-bar">
        <button
          type="button"
          className="icon-button"
          aria-label="Back"
          title="Back"
          onClick={() => go('back')}
        >
          <Icon name="back" size={18} />
        </button>
        <button
          type="button"
          className="icon-button"
          aria-label="Reload"
          title="Reload"
          onClick={() => go('reload')}
        >
          <Icon name="reload" size={17} />
        </button>
        <Address frame={frame} />
      </div>
      <Screen frame={frame} name={name} input={input} field={field} />
    </div>
  );
}

/** Tells whose page this is. The query stays out of sight: it can hold what was typed. */
function Address({ frame }: { frame: LiveFrame | null }) {
  // The test comes before parsing, so a blank page or an empty address shows "Loading…" instead of
  // throwing.
  const url = frame && /^https?:/.test(frame.url) ? new URL(frame.url) : null;
  if (!url) return <p className="live-address">{frame ? 'Loading…' : 'Opening…'}</p>;
  // A path "/login?user=x" is shown as "/login?…", and a bare "/" as nothing. Without a query the
  // search part is an empty string, so no question mark is added.
  const rest = (url.pathname === '/' ? '' : url.pathname) + (url.search && '?…');
  const isEncrypted = url.protocol === 'https:';
  return (
    <p className="live-address" title={url.origin + rest}>
      <Icon name={isEncrypted ? 'lock' : 'lockOpen'} size={14} />
      {!isEncrypted && <span className="for-screen-readers">Not encrypted:</span>}
      <strong>
        <bdi>{url.host}</bdi>
      </strong>
      <span>{rest}</span>
    </p>
  );
}

interface ScreenProps {
  frame: LiveFrame | null;
  name: string;
  input: InputQueue;
  field: RefObject<HTMLTextAreaElement | null>;
}

function Screen({ frame, name, input, field }: ScreenProps) {
  const screen = useRef<HTMLElement>(null);
  const press = useRef<Press | null>(null);

  useEffect(() => {
    const area = screen.current;
    if (!area) return;
    const scroll = (event: WheelEvent) => {
      const box = area.getBoundingClientRect();
      // While the picture has no size there is no place to scroll at, and the event keeps its
      // usual effect.
      const place = placeIn(box, event);
      if (!place) return;
      event.preventDefault();
      input.send({ type: 'wheel', ...place, ...scrollOf(box, event) });
    };
    // React's own listener is passive, and the chat would scroll along.
    area.addEventListener('wheel', scroll, { passive: false });
    return () => area.removeEventListener('wheel', scroll);
  }, [input]);

  function point(action: 'down' | 'up' | 'move', event: PointerEvent<HTMLElement>): void {
    const place = placeIn(event.currentTarget.getBoundingClientRect(), event);
    if (!place) return;
    if (action === 'down') {
      event.preventDefault();
      field.current?.focus({ preventScroll: true });
      // Captured, the pointer goes on reporting here when a drag leaves the picture, so the
      // release isn't lost. Places outside are clamped to the nearest edge.
      event.currentTarget.setPointerCapture(event.pointerId);
      // The last press is kept for counting clicks: a second one 300 ms later and 4 pixels away
      // gets 2. The release then reads the same count, so both halves of a double click agree.
      press.current = pressAfter(press.current, { ...place, time: event.timeStamp });
    }
    // For a move this is false, and spreading false adds nothing, so moves carry no button or
    // count.
    const pressed = action !== 'move' && {
      button: buttonOf(event.button),
      clicks: press.current?.clicks ?? 1,
    };
    input.send({ type: 'mouse', action, ...place, ...pressed });
  }

  return (
    <section
      ref={screen}
      className="live-screen"
      aria-label={`${name}'s browser`}
      onPointerDown={(event) => point('down', event)}
      onPointerUp={(event) => point('up', event)}
      onPointerMove={(event) => point('move', event)}
      onContextMenu={(event) => event.preventDefault()}
    >
      {frame ? <img src={`data:image/jpeg;base64,${frame.data}`} alt="" draggable={false} /> : <Spinner />}
      <TypingField name={name} input={input} field={field} />
      {frame && <p className="live-hint">Click the page, then type</p>}
    </section>
  );
}

/** Lies unseen over the picture, and keeps nothing of what is typed. */
function TypingField({ name, input, field }: Omit<ScreenProps, 'frame'>) {
  const lastKey = useRef('');

  function press(event: KeyboardEvent<HTMLTextAreaElement>): void {
    // Keys that give null keep their default effect. That lets Control+V raise the paste event
    // below, and lets an input method go on composing.
    const sent = keyToInputEvent(event.nativeEvent);
    if (!sent) return;
    event.preventDefault();
    event.stopPropagation();
    // Tab belongs to the page, so the keyboard needs another way out.
    const leaves = event.key === 'Escape' && lastKey.current === 'Escape';
    // The first Escape still goes to the page; a second one right after it moves the focus to the
    // card's main button instead. Resetting makes the next Escape count as a first one again.
    lastKey.current = leaves ? '' : event.key;
    if (leaves) event.currentTarget.closest('.card')?.querySelector<HTMLElement>('.is-main')?.focus();
    else input.send(sent);
  }

  /** What a phone's keyboard or an input method wrote. */
  function takeText({ currentTarget, nativeEvent }: SyntheticEvent<HTMLTextAreaElement>): void {
    // Half-composed words stay in the field until the composition ends. Since the field is emptied
    // after sending, whichever of the two events comes second finds nothing and doesn't send the
    // text twice.
    if (!currentTarget.value || (nativeEvent as InputEvent).isComposing) return;
    input.send(pasted(currentTarget.value));
    currentTarget.value = '';
  }

  return (
    <textarea
      ref={field}
      aria-label={`Type into ${name}'s browser`}
      aria-description="Press Escape twice to leave it."
      autoCapitalize="off"
      autoComplete="off"
      autoCorrect="off"
      spellCheck={false}
      onKeyDown={press}
      onInput={takeText}
      onCompositionEnd={takeText}
      onPaste={(event) => {
        // Kept out of the field, the pasted text can't raise an input event and be sent again. A
        // clipboard without plain text, such as a picture, sends nothing.
        event.preventDefault();
        event.stopPropagation();
        const text = event.clipboardData.getData('text/plain');
        if (text) input.send(pasted(text));
      }}
    />
  );
}
