/*
 * Draws the card for signing the vorl's browser in to a site, with one of four bodies: connected,
 * a note for phones, an invitation, or the live window. Whether it is connected comes from the
 * message's data, while the choice between invitation and window follows the state that
 * useSignInWindow keeps. The invitation's buttons call back into that hook. Not now and Done just
 * send requests, so the body changes when the live view reports its end through onEnded or the
 * message turns connected.
 */
import { lazy, Suspense } from 'react';
import type { Vorl } from '../../../../core/foundation/vocabulary/records.ts';
import { WEBMAIL_PROVIDERS } from '../../../../core/foundation/vocabulary/webmail-providers.ts';
import { signInsApi } from '../../../client/requests/sign-ins.ts';
import { isPhone } from '../../../kit/device/platform.ts';
import { Icon } from '../../../kit/icon.tsx';
import { vorlHref } from '../../../kit/pages/routes.ts';
import { Loading } from '../../../kit/states/loading.tsx';
import { type MessageProps, useChat } from '../../chat.ts';
import { Card, Ticked } from '../card.tsx';
import { useCardRequest } from '../use-card-request.ts';
import { useSignInWindow } from './use-sign-in-window.ts';
import './site-sign-in-card.css';

/**
 * React's lazy wants a module with a default export, so the named LiveBrowser is handed over as
 * one. Its code loads when a window is first drawn.
 */
const LiveBrowser = lazy(async () => ({
  default: (await import('../../live-view/live-browser.tsx')).LiveBrowser,
}));

/**
 * There is no label for 'open', because OpenWindow then takes the button's place. InvitationProps
 * draws its states from these keys, so any further state that reaches Invitation needs a label
 * here to compile.
 */
const OPEN_LABELS = { idle: 'Open the window', opening: 'Opening…', closed: 'Open it again' };

/** Lets the owner sign the vorl's browser in to a website or to web mail, in a window on the card. */
export function SiteSignInCard({ message }: MessageProps<'connect'>) {
  const { vorl } = useChat();
  const signIn = useSignInWindow(message);
  const { card, state } = signIn;
  // The site is an empty string when the card names neither site nor host, which is why this falls
  // back with || and not ??.
  const title = card.isEmail ? 'Connect your email' : `Sign in to ${card.site || 'a website'}`;

  function content() {
    // Asked first, so that a connected message takes down a window whose state is still open, and
    // a phone shows the result too.
    if (card.isConnected) return <Connected name={vorl.name} />;
    if (isPhone()) {
      return (
        <p>Open Vorls on your computer to sign in to {card.host || 'your email'}: the window opens there.</p>
      );
    }
    // The state prop has to follow the spread: signIn carries the whole state object, and
    // Invitation wants just its word, such as 'closed'.
    if (state.is !== 'open')
      return <Invitation vorl={vorl} text={message.text} {...signIn} state={state.is} />;
    // The key gives each handoff a fresh OpenWindow, so no busy flag or live view carries over
    // from an earlier one.
    return (
      <OpenWindow
        key={state.handoffId}
        vorl={vorl}
        warning={card.warning}
        handoffId={state.handoffId}
        onEnded={signIn.onEnded}
      />
    );
  }

  return (
    <Card
      icon={card.isConnected ? 'check' : 'globe'}
      tone={card.isConnected ? 'green' : 'accent'}
      title={title}
    >
      {content()}
    </Card>
  );
}

function Connected({ name }: { name: string }) {
  return (
    <>
      <p>
        {name} stays signed in, so you won't have to do it again. You can sign out any time in Settings →
        Accounts.
      </p>
      <Ticked>Connected ✓</Ticked>
    </>
  );
}

interface InvitationProps extends Omit<ReturnType<typeof useSignInWindow>, 'state'> {
  vorl: Vorl;
  text: string;
  state: keyof typeof OPEN_LABELS;
}

function Invitation({ vorl, text, card, state, choosing, open, choose }: InvitationProps) {
  // This holds only while the card has no address to open. Picking a provider makes the hook fetch
  // the card's new data and open the window from that; until it settles, choosing rests all the
  // buttons, not just the pressed one.
  if (card.choose) {
    return (
      <>
        <p>{text}</p>
        <div className="card-choices">
          {WEBMAIL_PROVIDERS.map(({ id, name }) => (
            <button
              key={id}
              type="button"
              className="button"
              disabled={choosing !== null}
              onClick={() => choose(id)}
            >
              {id === choosing ? 'Opening…' : name}
            </button>
          ))}
        </div>
      </>
    );
  }
  return (
    <>
      <p>
        {state === 'closed' ? "The window closed. If you didn't finish signing in, open it again." : text}
      </p>
      {card.warning && <p>{card.warning}</p>}
      {card.host && (
        <p className="sign-in-host" title="Where the window opens">
          <Icon name="lock" size={15} />
          {card.host}
        </p>
      )}
      {card.url && (
        <button type="button" className="button is-main" disabled={state === 'opening'} onClick={open}>
          {OPEN_LABELS[state]}
        </button>
      )}
      {card.isEmail && (
        <a className="sign-in-other-way" href={vorlHref(vorl.id, 'settings', 'email')}>
          Or connect with an app password instead
        </a>
      )}
    </>
  );
}

interface OpenWindowProps {
  vorl: Vorl;
  warning: string | null;
  handoffId: string;
  onEnded(): void;
}

function OpenWindow({ vorl, warning, handoffId, onEnded }: OpenWindowProps) {
  const { busy, send } = useCardRequest();
  return (
    <>
      <p>
        Sign in on the page below. {vorl.name} never sees what you type. Press Done once you're signed in.
      </p>
      {warning && <p>{warning}</p>}
      <div className="sign-in-window">
        <Suspense fallback={<Loading />}>
          <LiveBrowser vorlId={vorl.id} handoffId={handoffId} name={vorl.name} onEnded={onEnded} />
        </Suspense>
      </div>
      <div className="card-choices">
        <button
          type="button"
          className="button"
          disabled={busy}
          onClick={() => send(signInsApi.close(vorl.id, handoffId))}
        >
          Not now
        </button>
        <button
          type="button"
          className="button is-main"
          disabled={busy}
          onClick={() => send(signInsApi.done(vorl.id, handoffId))}
        >
          Done
        </button>
      </div>
    </>
  );
}
