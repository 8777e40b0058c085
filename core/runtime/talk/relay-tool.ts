/*
 * Offers the brain a tool for reaching another vorl and hands the checked input to the relay,
 * which does the actual work. The tool is built once per provider and holds nothing about who uses
 * it: the sender arrives with each run.
 */
import { z } from 'zod';
import { writtenBy } from '../../foundation/text/pasted.ts';
import { defineTool, type Tool, type ToolProvider } from '../../tools/tool.ts';
import { RELAY_CHARS, TITLE_CHARS, type VorlRelay } from './relay.ts';

/**
 * The length limits come from the relay's own constants. A title is accepted without pass_on too,
 * as the schema doesn't tie the two together.
 */
const CONTACT_INPUT = z.object({
  to: z.string().min(1).max(60).describe("The other vorl's name"),
  message: z
    .string()
    .min(1)
    .max(RELAY_CHARS)
    .describe('What to tell or ask them, or the project to pass on, with everything they need'),
  pass_on: z
    .boolean()
    .optional()
    .describe('Pass it on as a project for them to do (it suits them better than you)'),
  title: z.string().max(TITLE_CHARS).optional().describe('A short name for the project, when passing one on'),
});

function vorlTools(relay: VorlRelay): Tool[] {
  const contactVorl = defineTool({
    name: 'contact_vorl',
    description:
      'Message another of their vorls, or pass a project on to the one it suits best (pass_on). The message must stand ' +
      "alone: they can't read your chat. Pass on only what they asked you for.",
    input: CONTACT_INPUT,
    app: 'kelvo',
    effect: 'owner',
    sessions: ['conversation'],
    summarize: ({ to, pass_on }) => (pass_on ? `Passing a project to ${to}` : `Messaging ${to}`),
    async run({ to, message, pass_on, title }, { vorl, ownerMessage }) {
      // Null without an owner message, and also when only blanks are left of it, so the relay
      // never gets an empty string here.
      const ownerWords = (ownerMessage && writtenBy(ownerMessage).trim()) || null;
      return relay.contact(vorl, { to, message, passOn: pass_on, title, ownerWords });
    },
  });
  return [contactVorl];
}

/** Offers the tool only to vorls that have someone to talk to. */
export function vorlProvider(relay: VorlRelay): ToolProvider {
  const tools = vorlTools(relay);
  return {
    sessions: ['conversation'],
    // Looked up on each request, so the tool appears or goes as the list of others changes.
    toolsFor: async (vorlId) => (relay.othersOf(vorlId).length > 0 ? tools : []),
  };
}
