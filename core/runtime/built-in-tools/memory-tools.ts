// How a vorl keeps notes about its owner.

import { z } from 'zod';
import { wordSet, wordsOf } from '../../foundation/text/text.ts';
import { WRITTEN_NOTE_KINDS } from '../../foundation/vocabulary/note-kinds.ts';
import { requestOf } from '../../tools/policy/owner-order.ts';
import { ownWordsOf } from '../../tools/policy/requests.ts';
import { mayEnd } from '../../tools/policy/routine-orders.ts';
import { thingsAskedFor } from '../../tools/policy/things-asked-for.ts';
import { carriesPrivate, tellsStrange } from '../../tools/private-words.ts';
import { failed } from '../../tools/tool.ts';
import { defineBuiltInTool } from './runtime-services.ts';

const NOT_KEPT =
  "That holds a code, a number or an address out of something you read. Leave it out: they didn't ask you to keep it.";
const NOT_CHANGED =
  "That stays as they told you. If it's wrong, ask them in your reply; what they then say, you can note.";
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
    const { store, memory } = services;
    const said = ownWordsOf(ownerMessage?.text ?? requestOf(task));
    // What is kept here would be forgotten to be private, and later taken for what they want: "Pay the plumber to …"
    const isOthers =
      tellsStrange(store, { content }, context) ||
      carriesPrivate(store, { content }, { ...context, isKept: true });
    if (isOthers && !asksFor(said, content)) return failed(NOT_KEPT);
    const source = isSaidIn(said, content) ? 'owner' : 'vorl';
    const { note, created } = memory.add(vorl.id, kind, content, source);
    if (note.source !== source) return failed(NOT_CHANGED);
    return { content: `${created ? 'Saved' : 'Updated'} note ${note.id}.` };
  },
});

/** "Save Tom's new number" wants a number kept, and no other than his. */
function asksFor(said: string, content: string): boolean {
  const words = wordsOf(content);
  return thingsAskedFor(said)?.every((thing) => words.some((word) => word.startsWith(thing))) ?? false;
}

/** With these a vorl says again what somebody said: "My sister is Ana" becomes "Their sister's name is Ana". */
const SAID_AGAIN = wordSet(
  `they their them theirs she her he his it its the a an and of to in on at for with that is are was has have had s
  name named called like likes prefer prefers want wants do does asked you remember`,
);

/** Whether a note holds only what the owner said. */
function isSaidIn(said: string, content: string): boolean {
  const words = new Set(wordsOf(said));
  return wordsOf(content).every((word) => SAID_AGAIN.has(word) || words.has(word));
}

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
