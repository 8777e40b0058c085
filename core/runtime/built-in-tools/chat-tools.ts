// What a vorl can do in a chat besides writing.

import { z } from 'zod';
import { quoted } from '../../foundation/text/quoted.ts';
import { isLive } from '../../foundation/vocabulary/cards/call-card.ts';
import { REACTIONS } from '../../foundation/vocabulary/message-data.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';
import { tellsStrange } from '../../tools/payees-read.ts';
import { tellQuietly } from '../../tools/quiet-lines.ts';
import { failed, type ToolContext } from '../../tools/tool.ts';
import type { RuntimeServices } from './runtime-services.ts';
import { defineBuiltInTool } from './runtime-services.ts';

/**
 * The bio is checked before it is saved, and a refusal leaves the old one in place.
 */
export const updateProfile = defineBuiltInTool({
  name: 'update_profile',
  description:
    'Update your own short bio (one or two friendly sentences about who you are and how you help).',
  input: z.object({ bio: z.string().trim().min(1).max(280) }),
  app: 'kelvo',
  effect: 'owner',
  sessions: ['conversation'],
  async run({ bio }, context) {
    const { services, vorl } = context;
    if (tellsStrange(services.store, bio, context)) return failed('Put no address, link or number in it.');
    services.vorls.update(vorl.id, { bio });
    // Saving the same bio again succeeds without another line about it.
    if (bio !== vorl.bio) tellQuietly(context, 'Profile changed: ', quoted(bio));
    return { content: 'Profile updated.' };
  },
});

/**
 * Picks the message itself, so the model passes only an emoji. 👎 is taken out of the shared list
 * of reactions, and input with it fails the schema.
 */
export const react = defineBuiltInTool({
  name: 'react',
  description:
    'React to their latest message with an emoji, as a friend would in a chat: ❤️ for thanks or good news, 😂 when ' +
    "something's funny, 🙏 for a kindness or a favor, 😮 for a surprise, 👍 to acknowledge. Now and then, not every " +
    'time. A reaction alone is a fine answer to messages like "thanks!" or "ok"; words go in the same reply.',
  input: z.object({ emoji: z.enum(REACTIONS).exclude(['👎']) }),
  app: 'kelvo',
  effect: 'owner',
  sessions: ['conversation', 'group'],
  summarize: ({ emoji }) => `React ${emoji}`,
  async run({ emoji }, { services, vorl, groupId }) {
    const messages = services.store.listMessages(groupId ?? vorl.id, { limit: 30 });
    // Skips the vorls' own messages and the owner's cards or other kinds. Only the 30 messages
    // fetched are searched; with no owner text among them, the tool fails.
    const latest = messages.findLast(({ role, kind }) => role === 'owner' && kind === 'text');
    if (!latest) return failed("There's no message to react to.");
    // In a group the reaction carries the vorl's id, since several vorls may react there; in a
    // chat of two the fixed word 'vorl' is enough.
    services.reactions.react(latest.id, groupId ? vorl.id : 'vorl', emoji);
    return { content: `Reacted ${emoji} to their message.` };
  },
});

/**
 * Has no effect of its own beyond the answer to the model. It is offered in groups only, where a
 * message may be meant for somebody else.
 */
export const pass = defineBuiltInTool({
  name: 'pass',
  description:
    "Say nothing this time: the message isn't for you, or others have said what you would say. Call it in place of " +
    'writing.',
  input: z.object({}),
  app: 'kelvo',
  effect: 'owner',
  sessions: ['group'],
  summarize: () => 'Stay quiet',
  run: async () => ({ content: "Okay, you're staying quiet this time." }),
});

/**
 * Goes through three checks before it hangs up: there is a call, it is still live, and the owner
 * has spoken on it.
 */
export const endCall = defineBuiltInTool({
  name: 'end_call',
  description:
    "Hang up the voice call once it has reached its end: they said goodbye or that's all, asked you to hang up, or you " +
    'did what they rang for and they have nothing more. Say your short goodbye in the same reply. Never while they ' +
    'still want something, and not in a text chat.',
  input: z.object({ why: z.string().max(120).optional().describe("A few words on why it's over") }),
  app: 'kelvo',
  effect: 'owner',
  sessions: ['conversation'],
  summarize: () => 'Ending the call',
  async run({ why }, context) {
    const { services, vorl } = context;
    const call = callOf(context);
    if (!call) return failed("You're not on a call, so there's nothing to hang up.");
    // An ended call is reported as a plain result, not as a failure, because what the model wanted
    // has already happened.
    if (!isLive(call)) return { content: 'That call has already ended.' };
    // Keeps the vorl from hanging up on its own greeting, before the owner has said a word.
    if (!services.store.wordsOnCall(call).some(({ role }) => role === 'owner')) {
      return failed("They haven't said anything on this call yet, so it isn't over. Wait for them.");
    }
    // The result sent back asks for a goodbye only if the reply has none yet, so that it isn't
    // spoken twice.
    services.calls.end(vorl.id, String(call.data.callId), 'vorl', why);
    return {
      content:
        "The call ends as soon as your words are spoken. If your goodbye isn't in this reply yet, say it now in one short sentence, and nothing more.",
    };
  },
});

/** The call on which the vorl was spoken to; when it speaks unasked, the one that goes on. */
function callOf({
  services: { store },
  vorl,
  ownerMessage,
}: ToolContext<RuntimeServices>): Message<'call'> | null {
  // The channel of the owner's message picks the call, so a live call elsewhere isn't taken for
  // this one. The card found may belong to a call that is over, which is why endCall checks
  // isLive().
  if (ownerMessage) return store.callCard(vorl.id, ownerMessage.channel);
  // With no owner message there is no channel to go by, so the search is for a live call, and null
  // means there is none.
  return store.findMessages(vorl.id, { kind: 'call', status: 'live' })[0] ?? null;
}
