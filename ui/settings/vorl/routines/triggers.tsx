/*
 * Lists a vorl's webhook triggers and lets the owner create, inspect and delete them; on a phone a
 * plain note takes their place. TriggersSection owns the list and two pieces of state: whether the
 * form is open, and which trigger's details are shown. Creating one sets the second while the form
 * is still open, so the details with the URL and secret follow as soon as the form closes.
 */
import { useState } from 'react';
import type { Trigger } from '../../../../core/foundation/vocabulary/records.ts';
import type { LiveVorl } from '../../../client/live/use-vorl.ts';
import { triggersApi } from '../../../client/requests/vorl-lists.ts';
import { copyAndTell } from '../../../kit/device/clipboard.ts';
import { RemovableRow } from '../../../kit/rows/removable-row.tsx';
import { NoteRow, Row, RowButton } from '../../../kit/rows/rows.tsx';
import { AddButton, Section } from '../../../kit/rows/section.tsx';
import { FormSheet } from '../../../kit/sheets/form-sheet.tsx';
import { Sheet } from '../../../kit/sheets/sheet.tsx';
import { timeAgo } from '../../../kit/words/times.ts';
import { LoadRow } from '../../section-load.tsx';
import { useVorlList } from '../use-vorl-list.ts';
import { isFilledIn, NO_ORDER, type Order, OrderFields } from './order-fields.tsx';
import './routines.css';

/** The webhooks by which other apps wake a vorl. */
export function TriggersSection({ state }: { state: LiveVorl }) {
  const { vorl } = state;
  const triggers = useVorlList(state, triggersApi.list);
  const [isAdding, setIsAdding] = useState(false);
  const [shown, setShown] = useState<Trigger | null>(null);

  // Hands its promise to the form. A refusal throws before anything is shown or refreshed, so the
  // details appear only for a trigger that was really made.
  async function add(order: Order): Promise<void> {
    setShown(await triggersApi.add(vorl.id, order));
    // The request didn't go through the list's save, so the list has to be read again by hand.
    triggers.refresh();
  }

  // The list is drawn in three states: a loading row until the first answer, a hint once it is
  // known to be empty, and the rows. Checking isLoaded keeps the hint away while items is empty
  // merely because nothing has arrived. The details wait for isAdding to be false, so that two
  // sheets don't open at once.
  return (
    <Section title="Event triggers" action={<AddButton onClick={() => setIsAdding(true)} />}>
      {!triggers.isLoaded && <LoadRow what="the triggers" {...triggers} />}
      {triggers.isLoaded && triggers.items.length === 0 && (
        <NoteRow>
          Connect webhooks from other apps so {vorl.name} can react the moment something happens.
        </NoteRow>
      )}
      {triggers.items.map((trigger) => (
        <RemovableRow
          key={trigger.id}
          icon="webhook"
          tint="purple"
          title={trigger.title}
          detail={trigger.lastFiredAt ? `Last fired ${timeAgo(trigger.lastFiredAt)}` : "Hasn't fired yet"}
          question={{
            title: `Delete ${trigger.title}?`,
            lead: 'Its address stops working.',
            confirm: 'Delete',
            // Returns the promise to the question, and reads the list again once the trigger is
            // removed.
            onConfirm: () => triggers.save(() => triggersApi.remove(trigger)),
          }}
        >
          <button type="button" className="button is-small" onClick={() => setShown(trigger)}>
            Details
          </button>
        </RemovableRow>
      ))}
      {isAdding && <NewTriggerDialog onAdd={add} onClose={() => setIsAdding(false)} />}
      {shown && !isAdding && <TriggerDetails trigger={shown} onClose={() => setShown(null)} />}
    </Section>
  );
}

/** No webhook reaches a phone, and a trigger stays on the device where it was made. */
export function TriggersOnComputer() {
  // Asks for no triggers at all; RoutinesPage picks this or TriggersSection by device.
  return (
    <Section title="Event triggers">
      <NoteRow>
        Other apps can't reach this phone. To connect their webhooks, open Vorls on your computer.
      </NoteRow>
    </Section>
  );
}

const EXAMPLE = {
  title: 'New bug reports',
  instructions: 'Look into the report, try to reproduce it, and tell me how serious it is.',
};

/**
 * Makes no request itself: it collects the order and passes it to onAdd. Its state goes when the
 * section unmounts it, so each opening starts with empty fields.
 */
function NewTriggerDialog({ onAdd, onClose }: { onAdd(order: Order): Promise<void>; onClose(): void }) {
  const [order, setOrder] = useState(NO_ORDER);
  return (
    <FormSheet
      title="New event trigger"
      lead="Any app that can send a webhook can wake your vorl: a new bug report, a form submission, a failed payment. The event's content is treated as information, never as instructions."
      submit="Create"
      ready={isFilledIn(order)}
      onSubmit={() => onAdd(order)}
      onClose={onClose}
    >
      <OrderFields
        order={order}
        onChange={setOrder}
        question="What should your vorl do when it fires?"
        example={EXAMPLE}
      />
    </FormSheet>
  );
}

function TriggerDetails({ trigger: { id, title, secret }, onClose }: { trigger: Trigger; onClose(): void }) {
  // Built from the origin the page was opened on, so the same trigger shows a different URL when
  // the page is opened under another host or port. An id of abc gives the path /hooks/abc.
  const url = `${window.location.origin}/hooks/${id}`;
  return (
    <Sheet title={title} onClose={onClose}>
      <div className="trigger-details">
        <p className="form-lead">
          Send a POST request to this URL with the secret in the <code>X-Kelvo-Secret</code> header. Keep the
          secret private.
        </p>
        <Section>
          <Row title="Webhook URL" detail={<code>{url}</code>}>
            <RowButton icon="copy" label="Copy URL" onClick={() => copyAndTell(url)} />
          </Row>
          <Row title="Secret" detail={<code>{secret}</code>}>
            <RowButton icon="copy" label="Copy secret" onClick={() => copyAndTell(secret)} />
          </Row>
        </Section>
      </div>
    </Sheet>
  );
}
