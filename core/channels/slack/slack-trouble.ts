import { SlackError } from './slack-api.ts';

const REFUSED_TOKEN =
  /^(?:invalid_auth|not_authed|token_revoked|token_expired|account_inactive|not_allowed_token_type)$/;
/** No answer, or one that isn't Slack's own. */
const NO_ANSWER = /^(?:timeout|http_\d+)$/;

/** Why Kelvo isn't connected, for the owner. `token` names the setting that the failed call was made with. */
export function slackTrouble(error: unknown, token: 'SLACK_BOT_TOKEN' | 'SLACK_APP_TOKEN'): string {
  if (!(error instanceof SlackError) || NO_ANSWER.test(error.code))
    return "Couldn't connect to Slack. Check that this computer is online; Kelvo keeps trying.";
  if (REFUSED_TOKEN.test(error.code))
    return `Slack didn't accept ${token}. Copy it again from your Slack app's pages, and restart Kelvo.`;
  return `Slack turned the connection down, and gave “${error.code}” as the reason.`;
}
