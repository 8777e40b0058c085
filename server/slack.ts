import type { SlackChannel } from '../core/channels/slack/slack-channel.ts';
import type { VorlRuntime } from '../core/runtime/runtime.ts';
import type { ServerConfig } from '../core/runtime/start-up/config.ts';

/** The channel, not yet started. Without Slack's tokens there is none, and nothing of it is loaded. */
export async function slackFor(
  { slack }: ServerConfig,
  runtime: VorlRuntime,
): Promise<SlackChannel | undefined> {
  if (!slack) return undefined;
  const { slackApi, socketMode } = await import('../core/channels/slack/slack-api.ts');
  const { SlackChannel } = await import('../core/channels/slack/slack-channel.ts');
  const base = runtime.config.webAddresses.slack;
  return new SlackChannel({
    runtime,
    api: slackApi(slack.botToken, { base }),
    holdSocket: socketMode(slack.appToken, { base }),
    ownerUserId: slack.ownerUserId,
    log: runtime.log,
  });
}
