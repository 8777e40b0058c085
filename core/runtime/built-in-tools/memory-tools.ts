// How a vorl keeps notes about its owner.

import { z } from 'zod';
import { asksToRemember } from '../../brains/replies/requests.ts';
import { WRITTEN_NOTE_KINDS } from '../../foundation/vocabulary/note-kinds.ts';
import { mayEnd } from '../../tools/policy/routine-orders.ts';
import { addressesAndLinks, carriesPrivate, namesStranger } from '../../tools/private-words.ts';
import { failed } from '../../tools/tool.ts';
import { defineBuiltInTool } from './runtime-services.ts';

const NOT_KEPT =
  "That holds a code, a number or an address out of something you read. Leave it out: they didn't ask you to keep it.";
const NOT_FORGOTTEN = "They wanted that noted, and didn't ask you to delete it. Ask them in your reply.";

export const remember = defineBuiltInTool({
  name: 'remember',
  description:
    'Save a private note about them or their work for later: a preference, a fact, a decision, a person, or an open ' +
    'loop. Write it about "they". Be specific and include evidence ("asked to see drafts before invoices go out"), ' +
    'not sweeping generalizations.',
  input: z.object({
    kind: z.enum(WRITTEN_NOTE_KINDS),
    content: z.string().trim().min(3).max(1000),
  }),
  app: 'memory',
  effect: 'owner',
  sessions: ['conversation', 'task', 'group'],
  summarize: ({ kind, content }) => `Remember (${kind}): ${content}`,
  async run({ kind, content }, context) {
    const { services, vorl, ownerMessage, task } = context;
    // What is kept here would be forgotten to be private, or who wanted it kept: "They want each mail sent on to …"
    const isWanted = asksToRemember(ownerMessage?.text ?? task?.ownerRequest ?? '');
    const isOthers = namesStranger(services.store, { content }, context, addressesAndLinks);
    if (!isWanted && (isOthers || carriesPrivate(services.store, { content }, { ...context, isKept: true })))
      return failed(NOT_KEPT);
    const { note, created } = services.memory.add(vorl.id, kind, content, isWanted ? 'owner' : 'vorl');
    return { content: `${created ? 'Saved' : 'Updated'} note ${note.id}.` };
  },
});

export const recall = defineBuiltInTool({
  name: 'recall',
  description: 'Search your private notes about them and their work.',
  input: z.object({ query: z.string().min(1) }),
  app: 'memory',
  effect: 'read',
  sessions: ['task'],
  async run({ query }, { services, vorl }) {
    const notes = services.memory.search(vorl.id, query, 10);
    const lines = notes.map(({ id, kind, content }) => `[${id}] (${kind}) ${content}`);
    return { content: lines.join('\n') || 'No matching notes.' };
  },
});

export const forget = defineBuiltInTool({
  name: 'forget',
  description: "Delete one of your notes, e.g. when they say it's wrong or outdated.",
  input: z.object({ note_id: z.string() }),
  app: 'memory',
  effect: 'owner',
  sessions: ['conversation', 'task'],
  async run({ note_id }, context) {
    const { services, vorl } = context;
    const note = services.store.getNote(note_id);
    if (note?.source === 'owner' && !mayEnd(services.store, context, note.content, 'note'))
      return failed(NOT_FORGOTTEN);
    const forgotten = services.memory.forget(vorl.id, note_id);
    return forgotten ? { content: 'Forgotten.' } : failed('No such note.');
  },
});
