// What a child sees of whoever looks after their vorls.

import { useState } from 'react';
import type { FamilyLink } from '../../../core/devices/family/links/link-view.ts';
import type { FamilyPolicy } from '../../../core/devices/family/policy.ts';
import { familyApi } from '../../client/requests/family.ts';
import { useLimits } from '../../client/stores/limits-store.ts';
import { useAnswer } from '../../client/use-answer.ts';
import { Icon } from '../../kit/icon.tsx';
import { ButtonRow, Row } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';
import { ConfirmSheet } from '../../kit/sheets/confirm-sheet.tsx';
import { Spinner } from '../../kit/states/loading.tsx';
import { clockLabel } from '../../kit/words/schedule-words.ts';
import { ownerTimeZone, timeAgo } from '../../kit/words/times.ts';
import { CHILD_LEVEL_LABELS, CHILD_RULES, CHILD_SWITCHES, reminderWhen } from './texts.ts';

/**
 * A link without a policy is still being joined, and that one test chooses the body, the button's
 * title and the question asked. The way out is drawn just when the link says `canLeave`, whichever
 * of the two states it is in.
 */
export function GuardianLinkPage({ link, onLeft }: { link: FamilyLink; onLeft(): void }) {
  const [isLeaving, setLeaving] = useState(false);
  const { id, peerName: guardian, policy, canLeave } = link;
  // Leaving and cancelling make the same request, `familyApi.remove`, without the force argument.
  // What differs is the wording, since before the policy arrives there are no limits here to end.
  const question = policy
    ? {
        title: 'Leave the family?',
        lead: `${guardian}'s limits end on this device. Your vorls and chats stay as they are.`,
        confirm: 'Leave',
      }
    : {
        title: 'Cancel joining?',
        lead: `This stops waiting for ${guardian}. You can join again with a new code.`,
        confirm: 'Cancel',
      };

  return (
    <>
      {policy ? (
        <LookedAfter link={link} policy={policy} />
      ) : (
        <Section title={`Joining ${guardian}'s family`}>
          <Row
            title={`Waiting for ${guardian}'s Vorls to finish linking. Their app needs to be open for a moment.`}
          >
            <Spinner label="Waiting" />
          </Row>
        </Section>
      )}
      {canLeave && (
        <Section>
          <ButtonRow
            kind="danger"
            title={policy ? 'Leave the family…' : 'Cancel'}
            onClick={() => setLeaving(true)}
          />
        </Section>
      )}
      {isLeaving && (
        <ConfirmSheet
          {...question}
          cancel="Stay"
          onConfirm={() => familyApi.remove(id).then(onLeft)}
          onClose={() => setLeaving(false)}
        />
      )}
    </>
  );
}

/**
 * Puts the guardian's policy into words for the child, with nothing to change. Reminders, and the
 * row about notifications, appear once there is at least one reminder.
 */
function LookedAfter({ link, policy }: { link: FamilyLink; policy: FamilyPolicy }) {
  const { peerName: guardian, reminders, lastSeenAt, canLeave } = link;
  // How many more vorls fit comes from this device's limits store and not from the link.
  const { vorlsLeft } = useLimits();
  // Parts that don't apply are falsy and get filtered out before the rest are joined with spaces.
  // A link with no `lastSeenAt` that can't be left yet shows the middle sentence alone.
  const wayOut = [
    lastSeenAt && `Last heard from ${guardian} ${timeAgo(lastSeenAt)}.`,
    `To stop being looked after, ask ${guardian} to remove the link.`,
    canLeave && "They haven't been in touch for a while, so you can leave it yourself.",
  ];
  return (
    <>
      <div className="family-head">
        <Icon name="family" size={48} />
        <h2>{guardian} looks after your Vorls</h2>
        <p>
          {guardian} set the limits below. They stay in place on this device, even when {guardian} isn't here.
        </p>
      </div>
      <Section title={`What ${guardian} set`}>
        {limitsInWords(policy, vorlsLeft).map(([title, value]) => (
          <Row key={title} title={title}>
            <span className="row-value">{value}</span>
          </Row>
        ))}
      </Section>
      {reminders.length > 0 && (
        <>
          <Section title={`Reminders from ${guardian}`}>
            {reminders.map((reminder) => (
              <Row key={reminder.id} title={reminder.text} detail={reminderWhen(reminder, ownerTimeZone())} />
            ))}
          </Section>
          <ReminderNotificationsRow who={guardian} />
        </>
      )}
      <Section title={`What ${guardian} can see`} note={wayOut.filter(Boolean).join(' ')}>
        <Row
          icon="people"
          tint="blue"
          title="How many vorls you have, and their names and looks"
          detail="And when you last chatted, and which reminders you ticked off."
        />
        <Row
          icon="lock"
          tint="green"
          title="Never what you say to your vorls"
          detail={`Your chats never go to ${guardian}.`}
        />
      </Section>
    </>
  );
}

/**
 * Gives pairs of title and value, in the order they are shown. The caller uses the title as the
 * React key too, so no two pairs may share one.
 */
function limitsInWords(policy: FamilyPolicy, vorlsLeft: number | null): string[][] {
  const { maxVorls, quietHours: quiet, rules } = policy;
  // With a limit of 5 and 2 left the row reads "Up to 5 (2 more)", and with null it reads "Up to
  // 5". Zero is not null, so a full house still says "(0 more)".
  const more = vorlsLeft === null ? '' : ` (${vorlsLeft} more)`;
  return [
    ['Vorls', maxVorls === null ? 'As many as you like' : `Up to ${maxVorls}${more}`],
    ...CHILD_SWITCHES.map(({ title, field }) => [title, policy[field] ? 'Allowed' : 'Off']),
    ...(quiet ? [['Quiet hours', `${clockLabel(quiet.start)} to ${clockLabel(quiet.end)}`]] : []),
    ...CHILD_RULES.flatMap(({ effect, label }) => {
      // A rule the policy doesn't mention gets no row at all, instead of a row with a guessed
      // level. A level that has no label is shown as it stands.
      const level = rules.find((rule) => rule.effect === effect)?.level;
      return level ? [[label, CHILD_LEVEL_LABELS[level] ?? level]] : [];
    }),
  ];
}

/** Only a phone can show a reminder while Vorls is closed. */
function ReminderNotificationsRow({ who }: { who: string }) {
  // Undefined where the page doesn't run with the phone's bridge. The question below then answers
  // undefined too, and nothing is drawn.
  const notifications = window.kelvoPhone?.notifications;
  const { answer: permission, setAnswer } = useAnswer(async () => notifications?.state(), '');
  // This also covers the time before the phone has answered, so the row doesn't appear first with
  // the wrong words.
  if (!notifications || !permission) return null;
  if (permission === 'granted')
    return <p className="group-note">{who}'s reminders pop up even when Vorls is closed.</p>;
  // Just 'prompt' gets the Allow button. Its answer goes straight into `permission`, which redraws
  // this row: 'granted' turns it into the plain note above, and 'denied' swaps the button for the
  // hint about the phone's Settings. A request that fails counts as 'denied', so the child isn't
  // left with a button that does nothing.
  return (
    <Section>
      <Row
        icon="bell"
        tint="red"
        title="Reminders when Vorls is closed"
        detail={
          permission === 'denied'
            ? "Notifications are off for Vorls. You can turn them on in your phone's Settings."
            : `Allow notifications so ${who}'s reminders reach you even if Vorls isn't open.`
        }
      >
        {permission === 'prompt' && (
          <button
            type="button"
            className="button is-small"
            onClick={() => notifications.allow().then(setAnswer, () => setAnswer('denied'))}
          >
            Allow
          </button>
        )}
      </Row>
    </Section>
  );
}
