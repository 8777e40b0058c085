// Chats, groups and calls, and what is done for them in between.

import { GroupService } from '../groups/group-service.ts';
import { warnOfAccounts } from '../talk/account-warnings.ts';
import { attachmentSweep } from '../talk/attachment-sweep.ts';
import { Calls } from '../talk/calls.ts';
import { ChatUpkeep } from '../talk/chat-upkeep.ts';
import { CheckIns } from '../talk/check-ins.ts';
import { Conversations } from '../talk/conversations.ts';
import { VorlRelay } from '../talk/relay.ts';
import { VoiceReplies } from '../talk/voice-replies.ts';
import type { Devices } from './devices.ts';
import type { Ground } from './ground.ts';
import type { Thinking } from './thinking.ts';
import type { Work } from './work.ts';
import type { World } from './world.ts';

export type Talk = ReturnType<typeof buildTalk>;

/**
 * The order follows who is handed whom: conversations go to the relay, upkeep, calls and
 * check-ins, groups go to upkeep, and upkeep goes to calls. Moving one above what it takes would
 * read a constant before it is set.
 */
export function buildTalk(
  ground: Ground,
  { play, relationship }: Devices,
  { attachments, websiteAccounts }: World,
  { learning, context }: Thinking,
  { projects }: Work,
) {
  // `context` is passed as one object and not spread, because spreading it would read its getters
  // now, before the services behind them exist.
  const conversations = new Conversations({
    ...ground,
    context,
    attachments,
    play,
    learning,
    websiteAccounts,
  });
  const groups = new GroupService({ ...ground, context, play });
  const relay = new VorlRelay({ ...ground, conversations, projects });
  const upkeep = new ChatUpkeep({ ...ground, context, conversations, groups });
  const calls = new Calls({ ...ground, conversations, upkeep });
  const voiceReplies = new VoiceReplies({ ...ground, attachments });
  const checkIns = new CheckIns({ ...ground, context, conversations, relationship });
  // This makes the sweep and hands it back for the caller to use, unlike warnOfAccounts below,
  // which is called for its effect and whose result is not kept.
  const sweepAttachments = attachmentSweep({ ...ground, attachments });
  warnOfAccounts({ ...ground, attachments });

  // Upkeep, voice replies and check-ins don't join the shared services, so the returned object is
  // the way to them.
  ground.services.join(conversations, groups, relay, calls);
  return { conversations, groups, relay, upkeep, calls, voiceReplies, checkIns, sweepAttachments };
}
