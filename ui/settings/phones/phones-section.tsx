// The two ends of a pairing. Each section shows itself only on its own kind of device.

import { useState } from 'react';
import type { PairedPhone } from '../../../core/devices/sync/host.ts';
import { syncApi } from '../../client/requests/sync.ts';
import { useAnswer } from '../../client/use-answer.ts';
import { toast } from '../../kit/actions/toast.tsx';
import { useAction } from '../../kit/actions/use-action.ts';
import { ButtonRow, LinkRow, Row } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';
import { ConfirmSheet } from '../../kit/sheets/confirm-sheet.tsx';
import { timeAgo } from '../../kit/words/times.ts';
import { ConnectPhoneDialog } from './connect-phone-dialog.tsx';

/**
 * The computer's end: lists the paired phones and opens the dialogs that add or remove one. The
 * list is drawn from `view` alone, so both ways of changing it have to renew that: a removal puts
 * in the status it gets back, and a new connection asks again through `refresh`.
 */
export function PhonesSection() {
  const { answer: view, setAnswer, refresh } = useAnswer(syncApi.status, null);
  const [isConnecting, setIsConnecting] = useState(false);
  // The phone whose removal is being asked about, or null when no question is open. The whole
  // record is kept, as the sheet shows its name and `remove` needs its id.
  const [leaving, setLeaving] = useState<PairedPhone | null>(null);
  // Covers the time before the first answer too, when `view` is still null. It has to stand below
  // the hooks, since React expects the same ones in the same order at each render.
  if (view?.role !== 'computer') return null;

  async function remove({ id, name }: PairedPhone): Promise<void> {
    // The toast waits for this, so it doesn't speak of a removal that failed. The answer is the
    // new view, which saves a second request.
    setAnswer(await syncApi.removePhone(id));
    toast(`${name} removed`);
  }

  const hasPhones = view.phones.length > 0;
  return (
    <Section
      title="Phone"
      note={
        !hasPhones &&
        "Your phone needs the Vorls app for this. No store has it yet: Kelvo's README says how to build it."
      }
    >
      <Row
        icon="device"
        tint="green"
        title={hasPhones ? 'Your phones' : 'Use Vorls on your phone'}
        detail={
          hasPhones
            ? "They stay in step whenever they're on your Wi-Fi."
            : 'Bring your vorls and chats to your iPhone or Android phone, and keep them in sync.'
        }
      />
      {view.phones.map((phone) => (
        <Row key={phone.id} icon="device" title={phone.name} detail={inStepText(phone.lastSyncAt)}>
          <button
            type="button"
            className="button is-small"
            aria-label={`Remove ${phone.name}`}
            onClick={() => setLeaving(phone)}
          >
            Remove
          </button>
        </Row>
      ))}
      <ButtonRow title="Connect a phone" onClick={() => setIsConnecting(true)} />
      {isConnecting && <ConnectPhoneDialog onConnected={refresh} onClose={() => setIsConnecting(false)} />}
      {leaving && (
        <ConfirmSheet
          title={`Stop syncing with ${leaving.name}?`}
          lead="Its vorls stay on the phone."
          confirm="Remove"
          onConfirm={() => remove(leaving)}
          onClose={() => setLeaving(null)}
        />
      )}
    </Section>
  );
}

/**
 * The phone's end. Without a paired computer it offers a link to the connect page; with one it
 * shows the computer's name, a button to sync and a way to disconnect. Which of the two is drawn
 * hangs on `view.computer`, so disconnecting puts its answer straight into `view`.
 */
export function ComputerSection() {
  const { answer: view, setAnswer, refresh } = useAnswer(syncApi.status, null);
  const { busy, run } = useAction();
  const [isLeaving, setIsLeaving] = useState(false);
  if (view?.role !== 'phone') return null;

  // From here on `view.computer` is known to be there, which the rows further down rely on for the
  // name and the time of the last sync.
  if (!view.computer) {
    return (
      <Section title="Computer">
        <LinkRow
          href="#/connect"
          icon="qr"
          tint="blue"
          title="Bring my vorls from my computer"
          detail="Scan a code on your computer to copy your vorls here and keep them in step."
        />
      </Section>
    );
  }

  // `syncNow` shows a toast but changes no state here, so the button calls `refresh` after it to
  // bring in the new time. The button is disabled while `busy`, so a second press doesn't start
  // another sync.
  return (
    <Section title="Computer">
      <Row icon="laptop" tint="blue" title={view.computer.name} detail={inStepText(view.computer.lastSyncAt)}>
        <button
          type="button"
          className="button is-small"
          disabled={busy}
          onClick={() => run(syncNow).then(refresh)}
        >
          {busy ? 'Syncing…' : 'Sync now'}
        </button>
      </Row>
      <ButtonRow kind="danger" title="Disconnect from this computer" onClick={() => setIsLeaving(true)} />
      {isLeaving && (
        <ConfirmSheet
          title="Stop syncing with your computer?"
          lead="The vorls stay on this phone."
          confirm="Disconnect"
          onConfirm={() => syncApi.disconnect().then(setAnswer)}
          onClose={() => setIsLeaving(false)}
        />
      )}
    </Section>
  );
}

async function syncNow(): Promise<void> {
  const { received, sent } = await syncApi.now();
  // Both directions count: 0 received and 2 sent says "Vorls are in step", while 0 and 0 says
  // "Already in step".
  toast(received + sent > 0 ? 'Vorls are in step' : 'Already in step');
}

/**
 * Serves both sections. The time is null before the first sync, and then `timeAgo` isn't called.
 */
const inStepText = (lastSyncAt: string | null) =>
  lastSyncAt ? `In step ${timeAgo(lastSyncAt)}` : "Hasn't synced yet";
