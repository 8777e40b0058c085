// How a vorl keeps notes about its owner.

import { z } from 'zod';
import { localDay } from '../../foundation/text/local-time.ts';
import { asSaid, lacksPasted } from '../../foundation/text/pasted.ts';
import { truncate, wordsOf } from '../../foundation/text/text.ts';
import { inEnglish } from '../../foundation/text/time-words.ts';
import { isSlackChannel } from '../../foundation/vocabulary/channels.ts';
import { WRITTEN_NOTE_KINDS } from '../../foundation/vocabulary/note-kinds.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';
import { isForOwner, peopleIn } from '../../tools/policy/orders.ts';
import { typedFor } from '../../tools/policy/owner-order.ts';
import { QUESTION, sentencesOf, withoutCourtesies } from '../../tools/policy/requests.ts';
import { mayEnd, tellingWords } from '../../tools/policy/routine-orders.ts';
import { TIMES } from '../../tools/policy/routine-words.ts';
import { isYes } from '../../tools/policy/yes.ts';
import { tellQuietly } from '../../tools/quiet-lines.ts';
import { type DescribeContext, failed } from '../../tools/tool.ts';
import { timezoneOrUtc } from '../people/owners.ts';
import { defineBuiltInTool, type RuntimeServices } from './runtime-services.ts';

const NOT_CHANGED =
  "That stays as they told you. If it's wrong, ask them in your reply, and note it as they then say it.";

const LONGEST_QUOTE = 500;
const LATELY = 12;
/** In words: "Earl Grey". What that means hangs on a question, which a stranger may have had the vorl ask. */
const LONGEST_NAME = 2;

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
    const [text, source] = approved
      ? [content, 'vorl' as const]
      : [saidAbout(content, context), 'owner' as const];
    const { note, created } = services.memory.add(vorl.id, kind, text, source);
    if (note.source !== source) return failed(NOT_CHANGED);
    return { content: `${created ? 'Saved' : 'Updated'} note ${note.id}: ${text}` };
  },
});

/**
 * What the owner typed lately that a note is about, word for word. The note may be in another language, so else it is what they
 * have said last.
 */
function saidAbout(
  content: string,
  { services, vorl, task, ownerMessage }: DescribeContext<RuntimeServices>,
): string {
  const { store } = services;
  const talk = ownerMessage ? store.listMessages(ownerMessage.vorlId, { limit: LATELY }) : [];
  const said = ownerMessage ? talk.filter(isTyped).map((message) => asSaid(message).text) : [typedFor(task)];
  const words = tellingWords(content);
  const isAbout = (sentence: string) => tellingWords(sentence).some((word) => words.includes(word));
  // What they told before may be over. "I order everything there" is no word of theirs without "Imagine I was rich".
  const about = said.map(toldIn).findLast((sentences) => sentences.some(isAbout));
  const told = truncate((about ?? toldIn(said.at(-1) ?? '')).join(' '), LONGEST_QUOTE);
  const day = localDay(services.clock.now(), timezoneOrUtc(store.getOwner(vorl.ownerId)?.timezone));
  const isTimed = wordsOf(inEnglish(told)).some((word) => TIMES.test(word));
  return told && `They said${isTimed ? ` on ${day}` : ''}: "${told}"`;
}

/** Slack doesn't tell what its owner pasted. */
const isTyped = ({ role, channel }: Message): boolean => role === 'owner' && !isSlackChannel(channel);

/** Not what they ask, want to hear or tell others, nor a letter that they pasted. */
function toldIn(text: string): string[] {
  const isForThem = (sentence: string) =>
    QUESTION.test(sentence) ||
    peopleIn(withoutCourtesies(sentence)) !== null ||
    (isForOwner(withoutCourtesies(sentence)) && !WANTS_KEPT.test(sentence));
  const isPasted = lacksPasted(text) || /[:?]\s*\n/.test(text) || (isForThem(text) && /[:\n]/.test(text));
  if (isPasted) return [];
  return (
    sentencesOf(text)
      // "Ana comes on Friday, what can I cook?"
      .flatMap((sentence) => (sentence.includes('?') ? sentence.split(', ').slice(0, -1) : sentence))
      .filter(
        (sentence) =>
          tellingWords(withoutCourtesies(sentence).replace(/^\S+/, '')).length > 0 && !isForThem(sentence),
      )
      .filter(
        (sentence) => wordsOf(sentence).length > LONGEST_NAME || /^(?:I|Ich|Je|Puedo|Posso)\b/.test(sentence),
      )
      .filter((sentence) => !isYes(sentence))
  );
}

const WANTS_KEPT =
  /(?<!\p{L})(?:(?:note|save|keep|write|notier|speicher|schreib|apunta|guarda|anota)\p{L}*(?: down)?:? (?:that|dass|que) |call me|nenn mich|appelle-moi|llámame|chama-me|remember|keep in mind|don't forget|merk|retiens|souviens|recuerda|acuérdate|lembr)/iu;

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
  describe({ note_id }, { services: { store }, ownerMessage = null, ...turn }) {
    const note = store.getNote(note_id)?.content ?? '';
    const isMeant = !note || mayEnd(store, { ...turn, ownerMessage }, note, 'note notiz nota', false, true);
    return { summary: `Forget: ${note}`, touches: { note_id: note }, asksEachTime: !isMeant };
  },
  async run({ note_id }, context) {
    const { services, vorl } = context;
    const note = services.store.getNote(note_id);
    const forgotten = services.memory.forget(vorl.id, note_id);
    if (note && forgotten) tellQuietly(context, 'Forgotten: ', note.content);
    return forgotten ? { content: 'Forgotten.' } : failed('No such note.');
  },
});
