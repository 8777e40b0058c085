import { request } from '../request.ts';

/** Each answers how things stand with Slack afterwards. */
export const slackSettingsApi = {
  view: () => request('GET /api/slack'),
  pair: () => request('POST /api/slack/pairing'),
  setNotify: (notify: boolean) => request('PATCH /api/slack', {}, { notify }),
  unlink: () => request('DELETE /api/slack/owner'),
};
