/*
 * Loads one vorl and shows it in a small dialog with a head, its messages and a composer. Until
 * the record arrives there is only a bare head; Conversation then takes the record as the start of
 * its live state, and what it draws follows that state. A vorl that isn't found gets an ending of
 * its own, while other problems come with a way to refresh. Escape and the close button call
 * onClose, and leaving the window can do so too.
 */
import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react';
import type { Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { accentStyle } from '../../avatar/accent-theme.ts';
import { Avatar } from '../../avatar/avatar.tsx';
import type { AvatarMood } from '../../avatar/moods.ts';
import { RestingVorl } from '../../avatar/resting-vorl.tsx';
import { useVorl } from '../../client/live/use-vorl.ts';
import { isNotFound } from '../../client/request.ts';
import { api } from '../../client/requests/api.ts';
import { useAnswer } from '../../client/use-answer.ts';
import { useEscape } from '../../kit/device/keyboard.ts';
import { Icon } from '../../kit/icon.tsx';
import { EmptyState } from '../../kit/states/empty-state.tsx';
import { WhenLoaded } from '../../kit/states/when-loaded.tsx';
import { QuickComposer } from './quick-composer.tsx';
import { QuickMessages } from './quick-messages.tsx';
import './quick-chat.css';

/** A window that was only just opened may lose the focus to whatever opened it. */
const JUST_OPENED_MS = 800;
/**
 * How long a blur must last before it counts, so that focus that comes straight back closes
 * nothing.
 */
const LEFT_AFTER_MS = 350;
const NOT_LOADED = "The chat didn't load";

export interface QuickChatProps {
  vorlId: string;
  onClose(): void;
  onOpenChat(): void;
  /** From a host in which the vorl can be poked. */
  mood?: AvatarMood;
  flush?: number;
  /**
   * Turns the avatar away and replaces the live status text.
   */
  sulking?: boolean;
  /** Closes when its window is left, unless something unsent is in it. */
  closeWhenLeft?: boolean;
}

/** The last few messages with one vorl, and a line to write in. It fills what it is put in, keyed by the vorl's id. */
export function QuickChat(props: QuickChatProps) {
  const { vorlId, onClose, closeWhenLeft = false } = props;
  const { answer, problem, refresh } = useAnswer(() => api.vorl(vorlId), vorlId);
  const panel = useRef<HTMLDivElement>(null);
  useEscape(onClose);
  // Text in the textarea stops the `||` before it reaches onClose. It is read from the page
  // because the composer keeps its draft to itself; with no textarea there yet, leaving closes the
  // chat.
  useLeaving(closeWhenLeft, () => panel.current?.querySelector('textarea')?.value.trim() || onClose());
  useEffect(() => {
    // A brain that didn't warm up only answers a little later.
    if (!document.hidden) api.warm(vorlId).catch(() => undefined);
  }, [vorlId]);

  const vorl = answer?.vorl;
  return (
    <div
      ref={panel}
      role="dialog"
      aria-label={vorl ? `Chat with ${vorl.name}` : 'Chat'}
      className="quick-chat has-accent"
      style={vorl && accentStyle(vorl.look.color)}
    >
      {!vorl && <Head {...props} />}
      {isNotFound(problem) ? (
        <EmptyState art={<RestingVorl />} title="This vorl is gone">
          It was deleted, and its chat with it.
        </EmptyState>
      ) : (
        <WhenLoaded isLoaded={!!vorl} problem={problem} refresh={refresh} trouble={NOT_LOADED}>
          {vorl && <Conversation known={vorl} {...props} />}
        </WhenLoaded>
      )}
    </div>
  );
}

/**
 * Mounted only once the record is there, so that useVorl has a vorl to start from on its first
 * render.
 */
function Conversation({ known, ...props }: QuickChatProps & { known: Vorl }) {
  const { mood, flush, sulking } = props;
  const state = useVorl(known);
  const { id, name, look } = state.vorl;
  // Sulking wins over whatever the live state says. The plain 'Here for you' is then held back
  // from the head, which leaves its second line out.
  const status = sulking ? 'Has its back to you' : state.statusText;
  return (
    <>
      <Head {...props} name={name} status={status === 'Here for you' ? undefined : status}>
        <Avatar
          look={look}
          mood={mood ?? state.mood}
          flush={flush}
          facing={sulking ? 'away' : 'front'}
          size={34}
          title=""
          still
        />
      </Head>
      <WhenLoaded {...state} trouble={NOT_LOADED}>
        <QuickMessages state={state} />
      </WhenLoaded>
      <QuickComposer vorlId={id} name={name} />
    </>
  );
}

interface HeadProps extends QuickChatProps {
  name?: string;
  status?: string;
  children?: ReactNode;
}

/**
 * Also used without a name, status or avatar while the vorl loads or when it is gone; the labels
 * then fall back to general words, and both buttons still work.
 */
function Head({ name, status, onOpenChat, onClose, children }: HeadProps) {
  return (
    <div className="quick-head">
      {children}
      <p>
        <strong>{name}</strong>
        {status && <small>{status}</small>}
      </p>
      <button
        type="button"
        className="icon-button"
        title="Open chat"
        aria-label={name ? `Open the chat with ${name}` : 'Open the chat'}
        onClick={onOpenChat}
      >
        <Icon name="external" size={17} />
      </button>
      <button type="button" className="icon-button" aria-label="Close" onClick={onClose}>
        <Icon name="x" size={17} />
      </button>
    </div>
  );
}

/**
 * Calls `left` when the window has lost the focus and not got it back after the wait.
 */
function useLeaving(isWatched: boolean, left: () => void): void {
  // An effect event sees the newest callback without being a dependency. Otherwise each render
  // with a new function would set `openedAt` afresh and drop a waiting check.
  const onLeft = useEffectEvent(left);
  useEffect(() => {
    if (!isWatched) return;
    const openedAt = performance.now();
    let timer: ReturnType<typeof setTimeout> | undefined;
    function onBlur(): void {
      clearTimeout(timer);
      timer = setTimeout(() => {
        // Both are judged when the timer fires, not at the blur: one 300 ms after opening is
        // judged at 650 ms and ignored, one at 500 ms is judged at 850 ms and counts. The focus
        // check also spares a blur caused by focus moving into an embedded frame.
        if (!document.hasFocus() && performance.now() - openedAt >= JUST_OPENED_MS) onLeft();
      }, LEFT_AFTER_MS);
    }
    window.addEventListener('blur', onBlur);
    return () => {
      // A check still waiting would otherwise call back after the chat is gone.
      clearTimeout(timer);
      window.removeEventListener('blur', onBlur);
    };
  }, [isWatched]);
}
