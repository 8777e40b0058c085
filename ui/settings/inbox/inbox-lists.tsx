// Who always matters, who is no longer flagged, and what was left alone.

import { useState } from 'react';
import type { ItemView, SenderView } from '../../../core/channels/inbox/inbox-views.ts';
import { cleanSnippet } from '../../client/messages/flags.ts';
import { inboxApi } from '../../client/requests/inbox.ts';
import { ButtonRow, FieldRow, Row } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';
import type { Inbox } from './use-inbox.ts';

/**
 * How many rows are shown before the rest wait behind a button. With 9 skipped messages all 9 are
 * shown; with 10, the first 8 are shown and the button says "Show 2 more".
 */
const SKIPPED_SHOWN = 8;

interface SendersProps {
  inbox: Inbox;
  senders: SenderView[];
}

/**
 * Removing someone doesn't edit the list here: run reads the inbox again after the request, and
 * the senders arrive anew as props. The busy key starts with "vip:" while the muted list uses
 * "mute:", so a sender who is in both lists has only the tapped button disabled.
 */
export function VipSection({ inbox, senders }: SendersProps) {
  const { vorl, run, isBusy } = inbox;
  return (
    <Section minor title="People who always matter" note="Messages from them are treated as important.">
      {senders.map(senderDisplay).map(({ key, title, detail }) => (
        <Row key={key} icon="person" tint="green" title={title} detail={detail}>
          <button
            type="button"
            className="button is-small"
            aria-label={`Remove ${title}`}
            disabled={isBusy(`vip:${key}`)}
            onClick={() => run(`vip:${key}`, () => inboxApi.setSender(vorl.id, { key, vip: false }))}
          >
            Remove
          </button>
        </Row>
      ))}
      <AddVipForm inbox={inbox} />
    </Section>
  );
}

function AddVipForm({ inbox: { vorl, run, isBusy } }: { inbox: Inbox }) {
  const [typed, setTyped] = useState('');
  // Text of nothing but spaces becomes an empty key, which keeps the form from being ready.
  const key = typed.trim();

  async function add(): Promise<void> {
    // The typed text serves as both key and name. The field takes 200 characters but the name is
    // cut to 80, so an entry of 120 keeps its whole key.
    const mark = () => inboxApi.setSender(vorl.id, { key, name: key.slice(0, 80), vip: true });
    // The field is emptied only when the request worked; after a failure the text stays for
    // another try.
    if (await run('addVip', mark, `${vorl.name} will treat their messages as important`)) setTyped('');
  }

  return (
    <FieldRow
      title="Add someone"
      value={typed}
      maxLength={200}
      placeholder="Name, email address or number"
      onChange={({ target }) => setTyped(target.value)}
      submit="Add"
      ready={key !== '' && !isBusy('addVip')}
      onSubmit={add}
    />
  );
}

/**
 * There is no form to add anyone here, so the section goes away with its last sender, unlike the
 * one for people who always matter, which stays for its form.
 */
export function MutedSection({ inbox: { vorl, run, isBusy }, senders }: SendersProps) {
  if (senders.length === 0) return null;
  return (
    <Section
      minor
      title="Not flagged any more"
      note="To stop flagging someone, tap Not important on one of their messages in the chat, then Stop flagging."
    >
      {senders.map(senderDisplay).map(({ key, title, detail }) => (
        <Row key={key} icon="x" title={title} detail={detail}>
          <button
            type="button"
            className="button is-small"
            aria-label={`Allow again: ${title}`}
            disabled={isBusy(`mute:${key}`)}
            onClick={() => run(`mute:${key}`, () => inboxApi.setSender(vorl.id, { key, muted: false }))}
          >
            Allow again
          </button>
        </Row>
      ))}
    </Section>
  );
}

/** The address or number stands below the name, unless it says the same. */
function senderDisplay({ key, name }: SenderView) {
  // Only the shown texts are cleaned and cut. The key is returned as it came, because the requests
  // and the busy marks need it unchanged.
  const [title, detail] = [cleanSnippet(name, 80), cleanSnippet(key, 120)];
  // Someone named "Mum" with a phone number as key gets two lines. A name that differs from the
  // key only in capitals gets one line, and so does an empty name, where the key becomes the
  // title.
  return title && title.toLowerCase() !== detail.toLowerCase()
    ? { key, title, detail }
    : { key, title: title || detail };
}

export function SkippedSection({
  inbox: { vorl, run, isBusy },
  recent,
}: {
  inbox: Inbox;
  recent: ItemView[];
}) {
  const [showsAll, setShowsAll] = useState(false);
  // The recent messages can have other statuses too. Once a message marked as important comes back
  // from the reload with another status, its row drops out here.
  const skipped = recent.filter(({ status }) => status === 'skipped');
  // The state above has to come before this return, since React needs the same hooks on each
  // render, also when the list has become empty.
  if (skipped.length === 0) return null;
  // A button for one more would take as much room as that one.
  const shown = showsAll || skipped.length <= SKIPPED_SHOWN + 1 ? skipped : skipped.slice(0, SKIPPED_SHOWN);

  return (
    <Section
      minor
      title="What I skipped"
      note={`The last messages ${vorl.name} left alone. If one mattered, tap Important: it's flagged in your chat, and ${vorl.name} remembers.`}
    >
      {shown.map(({ id, from, subject, reason }) => (
        <Row
          key={id}
          title={from || 'Someone'}
          detail={[cleanSnippet(subject, 100), cleanSnippet(reason, 80)].filter(Boolean).join(' · ')}
        >
          <button
            type="button"
            className="button is-small"
            aria-label={`Important: the message from ${from || 'someone'}`}
            disabled={isBusy(id)}
            onClick={() =>
              run(id, () => inboxApi.decide(vorl.id, id, 'important'), "Flagged. It's in your chat.")
            }
          >
            Important
          </button>
        </Row>
      ))}
      {shown.length < skipped.length && (
        <ButtonRow title={`Show ${skipped.length - shown.length} more`} onClick={() => setShowsAll(true)} />
      )}
    </Section>
  );
}
