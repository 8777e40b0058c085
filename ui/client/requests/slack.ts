import type { SlackView } from '../../../api/routes/slack.ts';
import { request } from '../request.ts';

/** Each answers how things stand with Slack afterwards. */
export const slackSettingsApi = {
  view: () => request<SlackView>('GET', '/api/slack'),
  pair: () => request<SlackView>('POST', '/api/slack/pairing'),
  setNotify: (notify: boolean) => request<SlackView>('PATCH', '/api/slack', { notify }),
  unlink: () => request<SlackView>('DELETE', '/api/slack/owner'),
};
