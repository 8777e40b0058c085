/*
 * Draws the settings section that lists the websites a vorl's browser is signed in to, and lets
 * the owner open a sign-in window, finish it or sign out. One view from `useSignIns` feeds all of
 * it. Opening, finishing and signing out call `signInsApi` and then `refresh`, so the rows change
 * when a new view arrives, not by the click itself. While the view carries a handoff, no second
 * window can be opened and no sign-out started. The form and the sheet keep no sign-in state of
 * their own and report back through callbacks.
 */
import { useState } from 'react';
import type { Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { signInsApi } from '../../client/requests/sign-ins.ts';
import { toast } from '../../kit/actions/toast.tsx';
import { useAction } from '../../kit/actions/use-action.ts';
import { ButtonRow, FieldRow, NoteRow, Row } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';
import { ConfirmSheet } from '../../kit/sheets/confirm-sheet.tsx';
import { Spinner } from '../../kit/states/loading.tsx';
import { LoadRow } from '../section-load.tsx';
import type { SectionProps } from '../section-props.ts';
import { EXAMPLE_SITE, parseSiteAddress, QUICK_SITES, siteLabel, siteLine, siteUrl } from './site-address.ts';
import { useSignIns } from './use-sign-ins.ts';

/** The sites that the vorl's browser is signed in to. The owner signs in by hand, in a window on this computer. */
export function SignInsSection({ vorl }: SectionProps) {
  // While the view has a handoff this hook asks again by itself, so a window closed by hand is
  // noticed without a press on Done.
  const { view, problem, refresh } = useSignIns(vorl.id);
  // One flag covers opening a window and pressing Done. Signing out doesn't pass through it: that
  // request runs inside its sheet.
  const { busy, run } = useAction();
  /** A site of null stands for all of them. */
  const [leaving, setLeaving] = useState<{ site: string | null } | null>(null);
  // Until the first view arrives `sites` is empty and the other two are undefined. `canOpen` is
  // then false, which also keeps "Nothing yet" from showing before the answer is known.
  const { sites = [], browser, handoff } = view ?? {};
  // A handoff turns this off even where windows can be opened, so during one the form is gone and
  // the note falls back to its general text.
  const canOpen = Boolean(browser?.canOpenWindow && !handoff);
  // Sign-out buttons wait for the handoff as well as for a running action. The Done button looks
  // at `busy` alone, since it has to work during the handoff.
  const isHeld = busy || Boolean(handoff);
  // `finally` asks for the view again after a failure too, and still lets that failure reach
  // `run`. The boolean that comes back tells `SiteForm` whether to clear its text.
  const open = (url: string) => run(() => signInsApi.open(vorl.id, url).finally(refresh));

  return (
    <Section
      title="Accounts"
      note={
        canOpen
          ? `A window opens on this computer. ${vorl.name} never sees what you type there, or anything the page shows.`
          : 'Signing in happens in a window on the computer Kelvo runs on.'
      }
    >
      <Row
        icon="lock"
        tint="green"
        title="Sign in yourself"
        detail={`Sign in to a website yourself, in a real window. ${vorl.name} can then use it for you. It never sees your password.`}
      />
      {!view && <LoadRow what="the sign-ins" problem={problem} refresh={refresh} />}
      {browser?.canOpenWindow === false && (
        <Row
          icon="info"
          title={browser.available ? "Can't open a window here" : 'No browser found'}
          detail={browser.reason}
        />
      )}
      {handoff && (
        <Row
          icon={<Spinner label="Waiting" />}
          title="Waiting for you to finish…"
          detail={`Sign in to ${siteLabel(handoff.site)} in the window that opened on this computer. When the site shows you're in, close the window or press Done.`}
        >
          <button
            type="button"
            className="button is-main is-small"
            disabled={busy}
            // When it fails the window has mostly closed by itself; the list then tells.
            onClick={() => run(() => signInsApi.done(vorl.id, handoff.id).then(refresh, refresh))}
          >
            Done
          </button>
        </Row>
      )}
      {sites.map((entry) => (
        <Row
          key={entry.site}
          wraps={!entry.signedIn}
          icon="globe"
          tint={entry.signedIn ? 'blue' : 'gray'}
          title={siteLabel(entry.site)}
          detail={siteLine(entry)}
        >
          {!entry.signedIn && (
            <button
              type="button"
              className="button is-small"
              disabled={!canOpen || busy}
              onClick={() => open(siteUrl(entry.site))}
            >
              Sign in again
            </button>
          )}
          <button
            type="button"
            className="button is-small"
            aria-label={`Sign out of ${entry.site}`}
            disabled={isHeld}
            onClick={() => setLeaving(entry)}
          >
            Sign out
          </button>
        </Row>
      ))}
      {canOpen && sites.length === 0 && (
        <NoteRow>Nothing yet. Sign in to a site and {vorl.name} can use it for you.</NoteRow>
      )}
      {canOpen && <SiteForm busy={busy} onOpen={open} />}
      {sites.length > 0 && (
        <ButtonRow
          kind="danger"
          title="Sign out of everything…"
          disabled={isHeld}
          onClick={() => setLeaving({ site: null })}
        />
      )}
      {leaving && (
        <SignOutSheet vorl={vorl} site={leaving.site} onAnswered={refresh} onClose={() => setLeaving(null)} />
      )}
    </Section>
  );
}

/**
 * Takes an address typed by hand or from a chip. Both end in `onOpen`, but a chip hands over its
 * fixed address without parsing it and leaves the typed text alone.
 */
function SiteForm({ busy, onOpen }: { busy: boolean; onOpen(url: string): Promise<boolean> }) {
  const [typed, setTyped] = useState('');
  // Worked out anew on each render, so the hint and the button follow the typing: "gmail" gives a
  // url, "gmial" gives a problem, and an empty field gives neither.
  const { url, problem } = parseSiteAddress(typed);

  async function open(): Promise<void> {
    // The text is cleared only once the window was opened. After a failure it stays, ready to be
    // corrected or sent again.
    if (url && (await onOpen(url))) setTyped('');
  }

  return (
    <FieldRow
      title="Sign in to a site…"
      value={typed}
      placeholder={EXAMPLE_SITE}
      inputMode="url"
      onChange={(event) => setTyped(event.target.value)}
      submit="Open window"
      ready={Boolean(url) && !busy}
      onSubmit={open}
      hint={problem}
    >
      <div className="chips">
        {QUICK_SITES.map((site) => (
          <button
            key={site.url}
            type="button"
            className="chip"
            disabled={busy}
            onClick={() => onOpen(site.url)}
          >
            {site.name}
          </button>
        ))}
      </div>
    </FieldRow>
  );
}

interface SignOutSheetProps {
  vorl: Vorl;
  site: string | null;
  /**
   * Called when the request has settled, whether it worked or failed, and before the toast.
   */
  onAnswered(): void;
  onClose(): void;
}

function SignOutSheet({ vorl: { id, name }, site, onAnswered, onClose }: SignOutSheetProps) {
  async function signOut(): Promise<void> {
    // A failed request still refreshes the list through `finally`, but then rejects here, so the
    // toast is skipped and the failure goes on to the sheet that called `onConfirm`.
    const { message } = await (site ? signInsApi.signOut(id, site) : signInsApi.signOutAll(id)).finally(
      onAnswered,
    );
    toast(message);
  }

  return (
    <ConfirmSheet
      title={`Sign out of ${site ?? 'everything'}?`}
      lead={
        site
          ? `${name}'s browser will forget its sign-in to ${site}, and what the site saved in it. ${name} can't use it until you sign in again.`
          : `${name}'s browser will forget every sign-in, and everything websites saved in it. ${name} can't use any of those accounts until you sign in again.`
      }
      confirm="Sign out"
      onConfirm={signOut}
      onClose={onClose}
    />
  );
}
