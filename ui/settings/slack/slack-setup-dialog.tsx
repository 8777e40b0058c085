/*
 * Walks the owner through creating a Slack app and giving its tokens to Kelvo. The dialog takes no
 * tokens and sends nothing: its one action is copying the manifest from the view it was given. The
 * last step happens outside the page, in Kelvo's own settings and with a restart, so there is no
 * success to report here, only `onClose`.
 */
import type { SlackView } from '../../../api/views.ts';
import { copyAndTell } from '../../kit/device/clipboard.ts';
import { Icon } from '../../kit/icon.tsx';
import { Sheet } from '../../kit/sheets/sheet.tsx';

const NEW_APP_PAGE = 'https://api.slack.com/apps?new_app=1';

interface SlackSetupDialogProps {
  view: SlackView;
  /**
   * `SlackSection` takes this from the manifest in the same view, so the heading and the app made
   * from the pasted text carry one name.
   */
  vorlName: string;
  onClose(): void;
}

export function SlackSetupDialog({ view, vorlName, onClose }: SlackSetupDialogProps) {
  // The text is built at the click from the current view, indented by two spaces so that it stays
  // readable once pasted.
  const copyManifest = () => copyAndTell(JSON.stringify(view.manifest, null, 2), 'Manifest copied');

  return (
    <Sheet title="Set up Slack" onClose={onClose}>
      <ol className="slack-steps">
        <li>
          <h3>Create a Slack app for {vorlName}</h3>
          <p>
            In Slack's app settings choose <b>Create New App → From a manifest</b>, pick your workspace and
            paste this.
          </p>
          <div className="chips">
            <button type="button" className="button is-main is-small" onClick={copyManifest}>
              <Icon name="copy" size={16} /> Copy manifest
            </button>
            <a className="button is-quiet is-small" href={NEW_APP_PAGE} target="_blank" rel="noreferrer">
              Open Slack <Icon name="external" size={16} />
            </a>
          </div>
        </li>
        <li>
          <h3>Get two tokens</h3>
          <p>
            Install the app to your workspace and copy the <b>Bot token</b> (xoxb-…) from OAuth & Permissions.
            Then, under Basic Information, create an <b>App-level token</b> (xapp-…) with the{' '}
            <code>connections:write</code> scope.
          </p>
        </li>
        <li>
          <h3>Give them to Kelvo and restart it</h3>
          <pre>{'SLACK_BOT_TOKEN=xoxb-…\nSLACK_APP_TOKEN=xapp-…'}</pre>
          <p>Kelvo connects out to Slack, so this works on your own computer — no public address needed.</p>
        </li>
      </ol>
    </Sheet>
  );
}
