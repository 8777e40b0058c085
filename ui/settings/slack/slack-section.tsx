/*
 * Shows how far the Slack link has come and offers the step that fits: setting up, linking by a
 * code or, once linked, notifications and unlinking. Everything is derived from one `SlackView`. A
 * change answers with the next view, which `setView` puts in place, so it needs no refresh. The
 * view is polled only while something has to happen outside this page.
 */
import { useState } from 'react';
import type { SlackView } from '../../../api/views.ts';
import { slackSettingsApi } from '../../client/requests/slack.ts';
import { Refusal } from '../../kit/actions/refusal.ts';
import { attempt } from '../../kit/actions/use-action.ts';
import { ButtonRow, Row, SwitchRow } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';
import { useEvery } from '../../kit/timers.ts';
import { useSectionLoad } from '../section-load.tsx';
import { SlackSetupDialog } from './slack-setup-dialog.tsx';
import './slack.css';

const POLL_MS = 3000;

/** Whether Slack is set up, connected and linked to its owner, and the step that comes next. */
export function SlackSection() {
  const { view, setView, refresh } = useSectionLoad(slackSettingsApi.view);
  const [isSettingUp, setIsSettingUp] = useState(false);
  // A code counts only while there is no owner, so it disappears, with the polling it causes, as
  // soon as a view names one.
  const code = view?.owner ? null : view?.pairingCode;
  // Two waits end elsewhere: the owner sending the code in Slack, and a configured app getting its
  // connection. Outside them `useEvery` gets null in place of an interval.
  const isWaiting = Boolean(code || (view?.configured && !view.connected));
  useEvery(isWaiting ? POLL_MS : null, refresh);

  if (!view) return null;
  const { configured, owner, error } = view;
  // Whichever vorl's page this is, the one in Slack is the first.
  const { name } = view.manifest.display_information;
  // `setView` runs only on a successful answer. A rejected request, or the `Refusal` that `unlink`
  // throws, leaves the view as it was.
  const change = (ask: () => Promise<SlackView>, told?: string) => attempt(() => ask().then(setView), told);

  return (
    <Section title="Slack">
      <Row
        icon="chat"
        tint="purple"
        title={titleOf(view)}
        {...(error ? { error } : { detail: lineOf(view, name) })}
      >
        {!configured && (
          <button type="button" className="button is-small" onClick={() => setIsSettingUp(true)}>
            Set up
          </button>
        )}
        {configured && !owner && !code && (
          <button type="button" className="button is-small" onClick={() => change(slackSettingsApi.pair)}>
            Link
          </button>
        )}
      </Row>
      {code && (
        <div className="row is-tall" role="status">
          Send this code to {name} in a Slack DM:
          <strong className="slack-code">{code}</strong>
        </div>
      )}
      {owner && (
        <>
          <SwitchRow
            icon="bell"
            tint="orange"
            title="Send approvals and updates to Slack"
            detail="Questions, finished projects and ideas, with buttons."
            label="Slack notifications"
            checked={Boolean(view.notify)}
            onChange={(on) => change(() => slackSettingsApi.setNotify(on))}
          />
          <ButtonRow
            kind="danger"
            title="Unlink Slack account"
            onClick={() => change(unlink, 'Slack account unlinked')}
          />
        </>
      )}
      {isSettingUp && <SlackSetupDialog view={view} vorlName={name} onClose={() => setIsSettingUp(false)} />}
    </Section>
  );
}

/**
 * The request can succeed and still answer with an owner. That is turned into a failure here,
 * since otherwise `change` would go on to tell that the account was unlinked.
 */
async function unlink(): Promise<SlackView> {
  const view = await slackSettingsApi.unlink();
  if (!view.owner) return view;
  throw new Refusal(
    'This account is named in SLACK_OWNER_USER_ID. Remove that and restart Kelvo to unlink it.',
  );
}

/**
 * The owner is looked at before the connection, so a linked account keeps its name in the title
 * even while `connected` is false.
 */
function titleOf({ configured, owner, connected, team }: SlackView): string {
  if (!configured) return 'Chat in Slack';
  if (owner) return `Linked to ${owner.name}`;
  return connected ? `Connected to ${team ?? 'Slack'}` : 'Connecting to Slack…';
}

function lineOf({ configured, owner }: SlackView, name: string): string {
  if (!configured) return `Talk to ${name} from Slack, and approve things right there.`;
  if (owner) return `DM ${name} or @mention it in a channel. Only you can ask it to do things.`;
  // Serves both before a code was asked for and while one is showing, as neither has an owner yet.
  return `Link your Slack account so ${name} knows it's you.`;
}
