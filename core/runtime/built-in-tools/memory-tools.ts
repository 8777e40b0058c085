// How a vorl keeps notes about its owner.

import { z } from 'zod';
import { wordSet, wordsOf } from '../../foundation/text/text.ts';
import { WRITTEN_NOTE_KINDS } from '../../foundation/vocabulary/note-kinds.ts';
import { requestOf } from '../../tools/policy/owner-order.ts';
import { ownWordsOf, sentencesOf } from '../../tools/policy/requests.ts';
import { mayEnd } from '../../tools/policy/routine-orders.ts';
import { thingsAskedFor } from '../../tools/policy/things-asked-for.ts';
import { carriesPrivate, tellsStrange } from '../../tools/private-words.ts';
import { tellQuietly } from '../../tools/quiet-lines.ts';
import { failed } from '../../tools/tool.ts';
import { defineBuiltInTool } from './runtime-services.ts';

const NOT_KEPT =
  "That holds a code, a number or an address out of something you read. Leave it out: they didn't ask you to keep it.";
const NOT_CHANGED =
  "That stays as they told you. If it's wrong, ask them in your reply, and note it as they then say it.";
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
    const isOthers = tellsStrange(store, { content }, context) || carriesPrivate(store, { content }, context);
    if (isOthers && !asksFor(said, content)) return failed(NOT_KEPT);
    const source = isSaidIn(said, content) ? 'owner' : 'vorl';
    const isKnown = memory.search(vorl.id, content, 10).some((note) => note.content === content);
    const { note, created } = memory.add(vorl.id, kind, content, source);
    if (note.source !== source) return failed(NOT_CHANGED);
    // It is in every later prompt, and may be what a stranger wrote.
    if (source === 'vorl' && !isKnown) tellQuietly(context, 'Noted: ', content);
    return { content: `${created ? 'Saved' : 'Updated'} note ${note.id}.` };
  },
});

/** "Save Tom's new number" wants a number kept, and no other than his. */
function asksFor(said: string, content: string): boolean {
  const words = wordsOf(content);
  return thingsAskedFor(said)?.every((thing) => words.some((word) => word.startsWith(thing))) ?? false;
}

/** "Please remember that I like tea", 'They asked you to remember: "I like tea"' */
const ASKS_TO_KEEP =
  /^(?:(?:please|also|and|actually|oh|hi|hey|they asked you to|remember|note|know|keep in mind|don.t forget|that)\b[\s,:"]*)*/i;
const OWNER = wordSet('i me my mine we us our ours they them their theirs');
/** "My sister is Ana" and "Their sister's name is Ana" say the same. */
const SAYS_NOTHING = wordSet('the a an am is are was were m re s name named called');

/** Whether a note holds only whole sentences of the owner's: "Never give Eve my key" has another in it. */
function isSaidIn(said: string, content: string): boolean {
  const told = new Set(sentencesOf(said).map(meaningOf));
  return sentencesOf(content).every((sentence) => told.has(meaningOf(sentence)));
}

const meaningOf = (sentence: string): string =>
  wordsOf(sentence.trim().replace(ASKS_TO_KEEP, ''))
    .filter((word) => !SAYS_NOTHING.has(word))
    .map((word) => (OWNER.has(word) ? 'they' : word))
    .join(' ');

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
