// Where a message was said, as its `channel` tells: "web" for the chat itself, a voice call, or a place in Slack.

export const callChannel = (callId: string) => `call:${callId}`;
export const isCallChannel = (channel: string): boolean => channel.startsWith('call:');

export const slackChannel = (place: string) => `slack:${place}`;
export const isSlackChannel = (channel: string): boolean => channel.startsWith('slack:');
/** Whether only its owner can have written it: on a call others may be heard, and Slack doesn't tell what is pasted. */
export const isSurelyOwners = (channel: string): boolean =>
  !isCallChannel(channel) && !isSlackChannel(channel);
/** Others read along there, so some of what the vorl says isn't shown. */
export const isSlackThread = (channel: string): boolean => /^slack:[^:]+:/.test(channel);
