// How a vorl keeps notes about its owner.

import { z } from 'zod';
import { REMEMBER } from '../../brains/replies/requests.ts';
import { wordsOf } from '../../foundation/text/text.ts';
import { undated } from '../../foundation/text/they-said.ts';
import { WRITTEN_NOTE_KINDS } from '../../foundation/vocabulary/note-kinds.ts';
import { writtenFor } from '../../tools/policy/owner-order.ts';
import { withoutQuotes } from '../../tools/policy/requests.ts';
import { CHANGES } from '../../tools/policy/routine-words.ts';
import { fitting, tellingWords } from '../../tools/policy/telling-words.ts';
import { tellQuietly } from '../../tools/quiet-lines.ts';
import { failed } from '../../tools/tool.ts';
import { defineBuiltInTool } from './runtime-services.ts';
import { saidAbout } from './words-to-note.ts';

/**
 * Notes go in, come out and go away through services.memory, which is called with the vorl's id
 * each time. Writing and deleting are first held against what was said in the turn: describe
 * returns asksEachTime when the words don't bear the change out, and run is called afterwards. For
 * a new note the outcome also decides its text and source, since an approved one keeps the brain's
 * wording and another takes the words that saidAbout finds. The ids that recall prints are what
 * forget takes as note_id.
 */
const NOT_CHANGED =
  "That stays as they told you. If it's wrong, ask them in your reply, and note it as they then say it.";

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
  // It is in every later prompt, so what a stranger wrote would be obeyed for ever.
  describe: ({ content }, context) => ({ asksEachTime: !saidAbout(content, context) }),
  async run({ kind, content }, context) {
    const { services, vorl, approved } = context;
    // Without approval the brain's own wording is dropped for what saidAbout returns. This relies
    // on describe, which sets asksEachTime exactly when saidAbout finds nothing for the same
    // content.
    const [text, source] = approved
      ? [content, 'vorl' as const]
      : [saidAbout(content, context), 'owner' as const];
    const { note, created } = services.memory.add(vorl.id, kind, text, source);
    // The note that comes back may bear another source than the one passed in. That counts as a
    // refusal, so the brain isn't told "Saved" or "Updated".
    if (note.source !== source) return failed(NOT_CHANGED);
    return { content: `${created ? 'Saved' : 'Updated'} note ${note.id}: ${text}` };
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

/** "Forget that the key is under the mat" is about all of "Remember that the key is under the mat". */
const ASKED_FOR = new RegExp(`^They said: "(?:${REMEMBER})?`, 'i');

/** Whether somebody ends a note: all that it says, or one that they call so. "Leo can't have nuts, delete them" is about the nuts. */
function isEnded(about: string, said: string): boolean {
  // Words before the first match of CHANGES don't count. Without a match the split gives one
  // piece, slice(1) drops it, and no words are left to end a note with.
  const ended = wordsOf(said.split(CHANGES).slice(1).join(' '));
  const isNote = ended.some((word) => /^(?:note|notiz|nota)/.test(word));
  return (
    ended.join(' ').includes(wordsOf(about).join(' ')) || (isNote && tellingWords(about).some(fitting(ended)))
  );
}

export const forget = defineBuiltInTool({
  name: 'forget',
  description: "Delete one of your notes, e.g. when they say it's wrong or outdated.",
  input: z.object({ note_id: z.string() }),
  app: 'memory',
  effect: 'owner',
  sessions: ['conversation', 'task'],
  // An unknown id gives an empty note, for which asksEachTime stays false. The date and the "They
  // said" opening are taken off before comparing, because nobody repeats those when they want a
  // note gone.
  describe({ note_id }, { services: { store }, ownerMessage = null, ...turn }) {
    const note = store.getNote(note_id)?.content ?? '';
    const said = withoutQuotes(writtenFor({ ...turn, ownerMessage }));
    const about = undated(note).replace(ASKED_FOR, '');
    return {
      summary: `Forget: ${note}`,
      touches: { note_id: note },
      asksEachTime: note !== '' && !isEnded(about, said),
    };
  },
  async run({ note_id }, context) {
    const { services, vorl } = context;
    // Read before the deletion, because the line about what was forgotten needs the text
    // afterwards.
    const note = services.store.getNote(note_id);
    const forgotten = services.memory.forget(vorl.id, note_id);
    if (note && forgotten) tellQuietly(context, 'Forgotten: ', note.content);
    return forgotten ? { content: 'Forgotten.' } : failed('No such note.');
  },
});
