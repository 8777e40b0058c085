/*
 * Picks what fills the window by the route, with the home view as the fallback. Home loads the
 * state from the server and chooses by it between sign-in, an error page, a spinner, the
 * messenger, the wait for vorls and onboarding. Window focus, server events, a broken stream, a
 * retry and a finished sign-in all lead back to the same load, which replaces the state as a
 * whole.
 */
import { Suspense, useCallback, useEffect, useState } from 'react';
import type { StateView } from '../../api/views.ts';
import type { Vorl } from '../../core/foundation/vocabulary/records.ts';
import { ApiError, readToken } from '../client/request.ts';
import { api } from '../client/requests/api.ts';
import { transport } from '../client/transport.ts';
import { errorText } from '../kit/actions/refusal.ts';
import { ToastHost } from '../kit/actions/toast.tsx';
import { isDesktopApp, isPhone } from '../kit/device/platform.ts';
import { type Route, useRoute, vorlHref } from '../kit/pages/routes.ts';
import { Spinner } from '../kit/states/loading.tsx';
import { Mishap } from '../kit/states/mishap.tsx';
import { setOwnerTimeZone } from '../kit/words/times.ts';
import { Gallery, OnboardingWizard, PetWindow, PhoneConnectScreen, QuickWindow } from './lazy-screens.ts';
import { Messenger } from './messenger.tsx';
import { useRestBehind } from './rest-behind.ts';
import { useSeenPings } from './seen-pings.ts';
import { SignIn } from './sign-in.tsx';
import { Splash } from './splash.tsx';
import { VorlsComing } from './vorls-coming.tsx';

/** What fills the window: the messenger, or what stands before it. */
export function AppRoot() {
  const route = useRoute();
  useSeenPings();
  return (
    <Mishap isPage>
      <Suspense fallback={route.view !== 'pet' && <Waiting />}>{viewOf(route)}</Suspense>
    </Mishap>
  );
}

function viewOf(route: Route) {
  // The key mounts the window anew for another vorl, so no component state carries over from the
  // one before.
  if (route.view === 'pet') return <PetWindow key={route.vorlId} vorlId={route.vorlId} />;
  if (route.view === 'quick') return <QuickWindow key={route.vorlId} vorlId={route.vorlId} />;
  if (route.view === 'connect') return <PhoneConnectScreen />;
  return route.view === 'gallery' ? <Gallery /> : <Home />;
}

function Home() {
  useRestBehind();
  const [state, setState] = useState<StateView | null>(null);
  const [trouble, setTrouble] = useState<{ error: unknown } | null>(null);

  const load = useCallback(async () => {
    try {
      const state = await api.state();
      // Set before the state, so the render that follows already finds the owner's time zone.
      setOwnerTimeZone(state.owner?.timezone);
      setState(state);
      setTrouble(null);
    } catch (error) {
      // The earlier state is kept, so a failed reload needn't take away a screen that works.
      setTrouble({ error });
    }
  }, []);
  useEffect(() => void load(), [load]);
  const retry = () => {
    // Cleared at once: if no state has loaded yet, the spinner shows during the new try.
    setTrouble(null);
    void load();
  };

  // A boolean and not the list itself, so a reload that brings new objects doesn't restart the
  // effects that depend on it.
  const hasVorls = state !== null && state.vorls.length > 0;
  useEffect(() => {
    if (hasVorls) return;
    // By now the server may run, or another window may have brought a vorl into being.
    window.addEventListener('focus', load);
    return () => window.removeEventListener('focus', load);
  }, [hasVorls, load]);

  // An owner without vorls, or a server that awaits them, may get some from elsewhere. With
  // neither, as in a first onboarding, no stream is opened.
  const mayGetVorls = Boolean(state?.owner || state?.awaitsVorls) && !hasVorls;
  // Read on each render: after a sign-in, load changes the state, and that render finds the new
  // token. The effect then swaps the stream, and Messenger, which has the token as its key, mounts
  // anew.
  const token = readToken();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the stream's address holds the token
  useEffect(() => {
    if (!hasVorls && !mayGetVorls) return;
    // Once there are vorls, this stream has no event listeners here and serves only to notice
    // errors.
    const stream = transport().events(api.eventsUrl());
    // After a restart the server may ask for another token, or refuse the page.
    stream.onerror = load;
    // From another device, which may have made a new one before it deleted the last one, or since.
    if (mayGetVorls)
      for (const type of ['ready', 'vorl.updated'] as const) stream.addEventListener(type, load);
    return () => stream.close();
  }, [hasVorls, mayGetVorls, token, load]);

  function welcome(vorl: Vorl): void {
    window.location.hash = vorlHref(vorl.id);
    // Shows the new vorl without waiting for the server; load then puts the full state in its
    // place, and if it fails this one stays.
    setState({ owner: state?.owner ?? null, vorls: [vorl] });
    void load();
  }

  if (isRefused(trouble?.error, 401)) return <SignIn onSignedIn={load} />;
  // After a good load, a lost connection leaves the messenger up, while a 403 replaces it. The 401
  // is dealt with above, whatever state is at hand.
  if (trouble && (!state || isRefused(trouble.error)))
    return <Unreachable error={trouble.error} onRetry={retry} />;
  if (!state) return <Waiting />;
  return (
    <>
      {hasVorls ? (
        <Messenger key={token} owner={state.owner} onEmpty={load} />
      ) : state.awaitsVorls ? (
        <VorlsComing onChange={load} />
      ) : (
        <OnboardingWizard ownerName={state.owner?.displayName ?? null} onDone={welcome} />
      )}
      <ToastHost />
    </>
  );
}

function Waiting() {
  return (
    <main className="splash">
      <Spinner />
    </main>
  );
}

function Unreachable({ error, onRetry }: { error: unknown; onRetry(): void }) {
  return (
    <Splash title={titleFor(error)}>
      <p>{adviceOn(error)}</p>
      <button type="button" className="button is-main" onClick={onRetry}>
        Try again
      </button>
    </Splash>
  );
}

function titleFor(error: unknown): string {
  if (isPhone()) return 'Vorls hit a problem';
  return isRefused(error) ? "Your Kelvo server won't open here" : "Can't reach your Kelvo server";
}

function adviceOn(error: unknown): string {
  // Comes before the test for a refusal, so the desktop app gives this advice even then.
  if (isDesktopApp()) return 'Quit Kelvo Vorls and open it again.';
  if (isPhone()) return `${errorText(error)} If it keeps happening, close the app and open it again.`;
  if (isRefused(error)) return errorText(error);
  return "Make sure it's running (npm start), then try again.";
}

/** The server runs, and told the way out, such as a setting that lets it answer under another name. */
const isRefused = (error: unknown, status = 403) => error instanceof ApiError && error.status === status;
