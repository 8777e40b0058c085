// What a guardian sees and sets for one child.

import { useState } from 'react';
import type { FamilyLink } from '../../../core/devices/family/links/link-view.ts';
import type { FamilyPolicy, PolicyChange } from '../../../core/devices/family/policy.ts';
import { clamp } from '../../../core/foundation/vocabulary/clamp.ts';
import { MOST_CHILD_VORLS } from '../../../core/foundation/vocabulary/family.ts';
import { Avatar } from '../../avatar/avatar.tsx';
import { familyApi } from '../../client/requests/family.ts';
import { errorText } from '../../kit/actions/refusal.ts';
import { useAction } from '../../kit/actions/use-action.ts';
import { Segmented } from '../../kit/controls/segmented.tsx';
import { Icon } from '../../kit/icon.tsx';
import { ButtonRow, Row, SwitchRow } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';
import { ConfirmSheet } from '../../kit/sheets/confirm-sheet.tsx';
import { formatCounted } from '../../kit/words/counts.ts';
import { QuietHoursRows } from '../controls/quiet-hours-rows.tsx';
import { FamilyInvitePanel } from './invite.tsx';
import { Reminders } from './reminders.tsx';
import {
  AGE_BAND_CHOICES,
  activityLine,
  CHILD_RULES,
  CHILD_SWITCHES,
  childRuleLevel,
  RULE_CHOICES,
  setChildRule,
  syncLine,
} from './texts.ts';
import { useLinkChanges } from './use-link-changes.ts';

/**
 * The hours a child starts with, in place of the rows' own NIGHT: switching on gives 20:30 to
 * 07:00, not 21:00 to 08:00.
 */
const BEDTIME = { start: '20:30', end: '07:00' };

interface ChildLinkPageProps {
  link: FamilyLink;
  onChange(link: FamilyLink): void;
  onRemoved(): void;
}

/**
 * Chooses between two pages for one link: the child's settings once the link is active and has a
 * policy, or the invitation panel before that. The danger button stands below both, and its
 * wording follows the same choice.
 */
export function ChildLinkPage({ link, onChange, onRemoved }: ChildLinkPageProps) {
  const [isRemoving, setRemoving] = useState(false);
  const { peerName: child, state, policy } = link;
  // Both parts matter: an active link without a policy still shows the waiting page, and the null
  // check lets LinkedChild take a policy that is certain to be there.
  const isLinked = state === 'active' && policy !== null;
  return (
    <>
      {isLinked ? (
        <LinkedChild link={link} policy={policy} onChange={onChange} />
      ) : (
        <>
          <header className="page-head">
            <h1>{child}</h1>
          </header>
          <Section
            title={`Waiting for ${child}'s device`}
            note="Once they've joined you'll be able to set their limits here. Anything you set now is sent when they do."
          >
            <div className="family-card">
              <FamilyInvitePanel link={link} onChange={onChange} />
            </div>
          </Section>
        </>
      )}
      <Section>
        <ButtonRow
          kind="danger"
          title={isLinked ? `Remove ${child}…` : 'Cancel this invitation'}
          onClick={() => setRemoving(true)}
        />
      </Section>
      {isRemoving && <RemoveLinkSheet link={link} onClose={() => setRemoving(false)} onRemoved={onRemoved} />}
    </>
  );
}

/**
 * Draws each control from the policy it was given and sends each change through `set`. It keeps no
 * copy of its own, so a control shows a new value once the parent passes down a changed link.
 */
function LinkedChild({
  link,
  policy,
  onChange,
}: Omit<ChildLinkPageProps, 'onRemoved'> & { policy: FamilyPolicy }) {
  // One set of changes serves the controls here and is handed to Reminders as well, so both work
  // through the same queue-keeper and the same `busy`.
  const changes = useLinkChanges(link, onChange);
  const { busy } = changes;
  const child = link.peerName;
  // Takes a function instead of finished fields, so that a change is worked out from the link that
  // `change` passes in, not from the policy last drawn. That matters for rules and quiet hours,
  // which are sent whole: built from the drawn policy, they would carry its values for the parts
  // nobody touched. The drawn policy serves as a fallback when the passed link has none.
  const set = (fields: (newest: FamilyPolicy) => PolicyChange) =>
    changes.change((newest) => familyApi.update(link.id, fields(newest.policy ?? policy)));

  // In the quiet hours below, the value from the switch counts just as on or off: `hours &&
  // BEDTIME` swaps NIGHT for BEDTIME and lets null through. A changed time is spread over the
  // existing hours, so 20:30 to 07:00 with a new end of 06:30 becomes 20:30 to 06:30. If the hours
  // are null by then, they stay null, and a late edit of a time can't switch them on again.
  return (
    <>
      <ChildHead link={link} />
      <VorlLimit
        link={link}
        most={policy.maxVorls}
        busy={busy}
        onChange={(maxVorls) => set(() => ({ maxVorls }))}
      />
      <Section title={`What ${child}'s vorls can use`}>
        {CHILD_SWITCHES.map(({ field, ...words }) => (
          <SwitchRow
            key={field}
            {...words}
            checked={policy[field]}
            disabled={busy}
            onChange={(on) => set(() => ({ [field]: on }))}
          />
        ))}
      </Section>
      <Section
        title={`What ${child}'s vorls do on their own`}
        note={`These are for what a vorl does by itself in a project. Whatever ${child} sets for their own vorls still applies, and the stricter of the two wins. Built-in safety checks always apply.`}
      >
        {CHILD_RULES.map(({ effect, label, note }) => (
          <Row key={effect} wraps title={label} detail={note}>
            <Segmented
              label={label}
              value={childRuleLevel(policy.rules, effect)}
              options={RULE_CHOICES}
              onChange={(choice) => set(({ rules }) => ({ rules: setChildRule(rules, effect, choice) }))}
            />
          </Row>
        ))}
      </Section>
      <Section title="Quiet hours">
        <QuietHoursRows
          detail={`${child}'s vorls won't start chats or do background work. Your reminders still arrive.`}
          hours={policy.quietHours}
          onSwitch={(hours) => set(() => ({ quietHours: hours && BEDTIME }))}
          onTime={(time) =>
            set(({ quietHours }) => ({ quietHours: quietHours && { ...quietHours, ...time } }))
          }
        />
      </Section>
      <Reminders link={link} changes={changes} onSaved={onChange} />
      <Section
        title={`About ${child}`}
        note={`You can see how many vorls ${child} has, their names and looks, and when they last chatted. You can't see what they say to their vorls: that stays on their device.`}
      >
        <Row wraps title="Age" detail="Sets how their vorl talks. It doesn't change the limits above.">
          <Segmented
            label="Age"
            value={policy.ageBand}
            options={AGE_BAND_CHOICES}
            onChange={(ageBand) => set(() => ({ ageBand }))}
          />
        </Row>
      </Section>
    </>
  );
}

function ChildHead({ link }: { link: FamilyLink }) {
  // Draws at most four vorls, so a fifth is left out here though the count in VorlLimit includes
  // it. Without a status the list is empty, and the person icon stands in.
  const vorls = link.status?.vorls.slice(0, 4) ?? [];
  return (
    <header className="family-head">
      <div className="family-vorls">
        {vorls.map(({ id, name, look, paused }) => (
          <figure key={id}>
            <Avatar look={look} mood={paused ? 'paused' : 'idle'} size={64} title="" still />
            <figcaption>{name}</figcaption>
          </figure>
        ))}
        {vorls.length === 0 && <Icon name="person" size={48} />}
      </div>
      <h1>{link.peerName}</h1>
      <p>{activityLine(link.status)}</p>
      <small role="status">{syncLine(link)}</small>
    </header>
  );
}

interface VorlLimitProps {
  link: FamilyLink;
  /**
   * Null lifts the limit, while 0 is a real limit that allows none, so test this against null and
   * not for truthiness.
   */
  most: number | null;
  busy: boolean;
  onChange(most: number | null): void;
}

/**
 * The stepper moves by one from the drawn `most`, and its buttons rest at 0 and at
 * MOST_CHILD_VORLS, which keeps a value that starts in that range inside it. They also rest while
 * busy, since a second click before the new limit is drawn would work out the same number again.
 */
function VorlLimit({ link, most, busy, onChange }: VorlLimitProps) {
  // Without a status the count is taken as 0. It also sets where a limit starts when "No limit" is
  // switched off: a child with 3 vorls starts at 3, one with none at 1, and one above the maximum
  // at the maximum.
  const count = link.status?.vorlCount ?? 0;
  return (
    <Section title="Vorls">
      <Row
        title={most === null ? 'As many as they like' : 'Most they can have'}
        detail={`${link.peerName} has ${formatCounted(count, 'vorl')}. Lowering this never takes one away.`}
      >
        {most !== null && (
          <fieldset className="family-stepper" aria-label="Most vorls">
            <button
              type="button"
              className="icon-button"
              aria-label="Fewer"
              disabled={busy || most === 0}
              onClick={() => onChange(most - 1)}
            >
              −
            </button>
            <output>{most}</output>
            <button
              type="button"
              className="icon-button"
              aria-label="More"
              disabled={busy || most === MOST_CHILD_VORLS}
              onClick={() => onChange(most + 1)}
            >
              +
            </button>
          </fieldset>
        )}
      </Row>
      <SwitchRow
        title="No limit"
        label="No limit on vorls"
        checked={most === null}
        disabled={busy}
        onChange={(on) => onChange(on ? null : clamp(count, 1, MOST_CHILD_VORLS))}
      />
    </Section>
  );
}

/**
 * Asks before a link is removed, with one wording for an unused invitation and another for a child
 * who has joined.
 */
function RemoveLinkSheet({
  link,
  onClose,
  onRemoved,
}: Omit<ChildLinkPageProps, 'onChange'> & { onClose(): void }) {
  const { id, peerName: child, state } = link;
  const { busy, run } = useAction();
  // `onRemoved` runs after the request has succeeded. A refusal passes to whoever called this, so
  // the sheet stays and can show it.
  const remove = (force: boolean) => familyApi.remove(id, force).then(onRemoved);
  // Both sheets share these. `busy` comes from the forced removal alone, so the ordinary one can't
  // be confirmed while that runs.
  const sheet = { cancel: 'Keep', ready: !busy, onConfirm: () => remove(false), onClose };

  // No forced way is offered here: an invitation in this state gets neither `explain` nor
  // `whenRefused`.
  if (state === 'waiting')
    return (
      <ConfirmSheet
        {...sheet}
        title="Cancel the invitation?"
        lead="The code stops working."
        confirm="Cancel invitation"
      />
    );
  // Confirming tries `remove(false)` first. The forced `remove(true)` sits behind a second button
  // meant for after a refusal, next to the explanation of what the child's device will go on
  // doing. It has its own `run`, because it doesn't go through the sheet's `onConfirm`.
  return (
    <ConfirmSheet
      {...sheet}
      title={`Remove ${child}?`}
      lead={`${child}'s vorls are free of your limits, rules and reminders. Their vorls and chats stay with them.`}
      confirm="Remove"
      explain={(error) =>
        `${errorText(error)} If you remove the link anyway, ${child}'s device keeps its limits until it hasn't heard from you for three weeks, and then they can leave.`
      }
      whenRefused={
        <button
          type="button"
          className="button is-danger"
          disabled={busy}
          onClick={() => run(() => remove(true))}
        >
          Remove anyway
        </button>
      }
    />
  );
}
