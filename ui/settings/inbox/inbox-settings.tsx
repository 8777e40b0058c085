/*
 * Renders the inbox settings of a vorl: the main switch and, only while that is on, the accounts,
 * what to tell, the lists of senders and the skipped messages. The sections share the one object
 * from useInbox. Settings go through its save, which shows a change at once and sends changes one
 * after another. Actions on accounts and senders go through its run, which marks a key as busy and
 * reads the inbox again before letting go of it.
 */
import type { InboxView } from '../../../core/channels/inbox/inbox-views.ts';
import { INBOX_SOURCE_SIGNS, inboxCheckText } from '../../client/messages/flags.ts';
import { inboxApi } from '../../client/requests/inbox.ts';
import { toast } from '../../kit/actions/toast.tsx';
import { Segmented } from '../../kit/controls/segmented.tsx';
import { ButtonRow, Row, SelectRow, SwitchRow } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';
import { useRounds } from '../../kit/timers.ts';
import { clockLabel } from '../../kit/words/schedule-words.ts';
import { timeAgo } from '../../kit/words/times.ts';
import { NIGHT, QuietHoursRows } from '../controls/quiet-hours-rows.tsx';
import { LoadRow } from '../section-load.tsx';
import type { SectionProps } from '../section-props.ts';
import { MutedSection, SkippedSection, VipSection } from './inbox-lists.tsx';
import { type Inbox, useInbox } from './use-inbox.ts';

/**
 * The values double as the keys of LEVEL_NOTES, so a further level needs a note there as well.
 */
const INBOX_LEVEL_CHOICES = [
  { value: 'important', label: 'Important' },
  { value: 'urgent', label: 'Only urgent' },
] as const;

const LEVEL_NOTES = {
  important: "Everything that looks like it matters, not just what can't wait.",
  urgent: "Only what can't wait, like a deadline or a payment problem.",
};

/**
 * The values are plain numbers from 0 to 23, as digestHour holds them; only the labels are worded
 * as clock times.
 */
const HOURS_OF_DAY = Array.from({ length: 24 }, (_, hour) => ({
  value: hour,
  label: clockLabel(`${hour}:00`),
}));
/**
 * Switching the summary on starts from this hour each time. Switching it off stores null, so an
 * hour chosen earlier isn't remembered.
 */
const USUAL_SUMMARY_HOUR = 18;

/** When the section reads again how a look went that the owner asked for. */
const AFTER_A_LOOK_MS = [3000, 10_000];

/** Whether the vorl looks through the owner's messages, where, and what it tells of them. */
export function InboxSettings(props: SectionProps) {
  const inbox = useInbox(props);
  const {
    vorl: { name },
    view,
    isMissing,
    problem,
    refresh,
    save,
  } = inbox;
  // Missing and not loaded are told apart: a missing inbox hides the whole section, while one
  // without a view keeps its title and shows the load row with the problem and a way to try again.
  if (isMissing) return null;
  if (!view) {
    return (
      <Section title="Inbox">
        <LoadRow what="the inbox" problem={problem} refresh={refresh} />
      </Section>
    );
  }

  // Unsaved changes are already laid over this view, so the sections below come and go with the
  // tap, before the save is answered.
  const { enabled } = view.settings;
  return (
    <>
      <Section
        title="Inbox"
        lead={`While you're away, ${name} can look through your email and WhatsApp messages and tell you in the chat about the ones that matter. It reads only the first lines of a message, and never replies, deletes or does anything a message asks.`}
      >
        <SwitchRow
          icon="mail"
          tint="blue"
          title="Look through my messages"
          detail={
            enabled
              ? `${name} looks every few minutes while you're away.`
              : `Off. ${name} isn't looking at your messages.`
          }
          checked={enabled}
          onChange={(on) =>
            save(
              { enabled: on },
              on ? `${name} will look through your messages` : `${name} has stopped looking`,
            )
          }
        />
        {enabled && view.quiet.now && <Row icon="moon" tint="indigo" title={quietNowText(view.quiet)} />}
      </Section>
      {enabled && (
        <>
          <SourcesSection inbox={inbox} sources={view.sources} />
          <WhatToTellSection inbox={inbox} settings={view.settings} />
          <VipSection inbox={inbox} senders={view.senders.vip} />
          <MutedSection inbox={inbox} senders={view.senders.muted} />
          <SkippedSection inbox={inbox} recent={view.recent} />
          <p className="group-note">
            {name} keeps the first lines of each message for 30 days, on this computer only, and never a whole
            message.
          </p>
        </>
      )}
    </>
  );
}

/**
 * Shown only while quiet hours are on. A parent's hours are named first, and without an end time;
 * otherwise the end is told if there is one.
 */
function quietNowText({ parent, end }: InboxView['quiet']): string {
  if (parent) return "A parent's quiet hours are on right now, so nothing is looked at or flagged.";
  return end ? `It's quiet hours now. Nothing is flagged until ${clockLabel(end)}.` : "It's quiet hours now.";
}

function SourcesSection({
  inbox: { vorl, run, isBusy, refresh },
  sources,
}: { inbox: Inbox } & Pick<InboxView, 'sources'>) {
  // The request only queues a look, so the reload that run does straight afterwards can come
  // before there is any result. These later reads pick up what the look found.
  const readAgainSoon = useRounds(AFTER_A_LOOK_MS, refresh);

  // This is called through run, which keeps the button at "Looking…" meanwhile. If the request
  // throws, neither the toast nor the later reads happen.
  async function lookNow(): Promise<void> {
    // With nothing queued the toast says that a look was just made. The later reads are started in
    // both cases.
    const { queued } = await inboxApi.check(vorl.id);
    toast(
      queued > 0
        ? 'Looking now. Anything that matters will show up in your chat.'
        : 'Just looked a moment ago.',
    );
    readAgainSoon();
  }

  // Taps are held back by asking isBusy, as these controls aren't disabled while they work: a
  // second tap on the same switch does nothing until the first has been answered and the inbox
  // read again. "Look now" is disabled only when no account is switched on.
  return (
    <Section minor title="Accounts" label="Where to look">
      {sources.map((source) => {
        const { id, kind, label, enabled } = source;
        const { icon, tone } = INBOX_SOURCE_SIGNS[kind];
        // The same text goes to the row either as an error or as a detail, never as both; problem
        // decides which.
        const { text, problem } = inboxCheckText(source, timeAgo);
        return (
          <SwitchRow
            key={id}
            icon={icon}
            tint={tone}
            title={label}
            {...(problem ? { error: text } : { detail: text })}
            label={`Look through ${label}`}
            checked={enabled}
            onChange={(on) => isBusy(id) || run(id, () => inboxApi.setSource(vorl.id, id, on))}
          />
        );
      })}
      {sources.length === 0 ? (
        <Row
          icon="lock"
          title="Nothing to look through yet"
          detail="Connect an email account or WhatsApp, and it will show up here."
        />
      ) : (
        <ButtonRow
          title={isBusy('check') ? 'Looking…' : 'Look now'}
          disabled={!sources.some(({ enabled }) => enabled)}
          onClick={() => isBusy('check') || run('check', lookNow)}
        />
      )}
    </Section>
  );
}

/**
 * Each control saves only its own field, so changing one doesn't send old values of the others.
 * Quiet hours are one field and go as a whole: a new start or end is laid over the present hours,
 * or over NIGHT if there are none. For the summary, null means off and 0 is midnight, so
 * digestHour has to be compared with null and not merely tested for being truthy.
 */
function WhatToTellSection({
  inbox: { vorl, save },
  settings: { sensitivity, quietHours, digestHour },
}: { inbox: Inbox } & Pick<InboxView, 'settings'>) {
  return (
    <Section minor title="What to tell me about">
      <Row wraps icon="bell" tint="orange" title="How much" detail={LEVEL_NOTES[sensitivity]}>
        <Segmented
          label="How much to tell me"
          value={sensitivity}
          options={INBOX_LEVEL_CHOICES}
          onChange={(level) => save({ sensitivity: level })}
        />
      </Row>
      <QuietHoursRows
        detail="Nothing is looked at or flagged during this time."
        hours={quietHours}
        onSwitch={(hours) => save({ quietHours: hours })}
        onTime={(time) => save({ quietHours: { ...(quietHours ?? NIGHT), ...time } })}
      />
      <SwitchRow
        icon="doc"
        tint="teal"
        title="Daily summary"
        detail={`Once a day: how many messages ${vorl.name} looked at, how many it flagged and how many it left alone, with a way to see those.`}
        checked={digestHour !== null}
        onChange={(on) => save({ digestHour: on ? USUAL_SUMMARY_HOUR : null })}
      />
      {digestHour !== null && (
        <SelectRow
          title="At"
          label="When to send the summary"
          value={digestHour}
          options={HOURS_OF_DAY}
          onChange={(hour) => save({ digestHour: hour })}
        />
      )}
    </Section>
  );
}
