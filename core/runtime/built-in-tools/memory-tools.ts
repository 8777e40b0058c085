// How a vorl keeps notes about its owner.

import { z } from 'zod';
import { localDay } from '../../foundation/text/local-time.ts';
import { shownText } from '../../foundation/text/markdown/shown-text.ts';
import { asSaid, lacksPasted, partsPasted, writtenBy } from '../../foundation/text/pasted.ts';
import { truncate, wordsOf } from '../../foundation/text/text.ts';
import { inEnglish } from '../../foundation/text/time-words.ts';
import { WRITTEN_NOTE_KINDS } from '../../foundation/vocabulary/note-kinds.ts';
import type { Task } from '../../foundation/vocabulary/records.ts';
import { isForOwner, peopleIn } from '../../tools/policy/orders.ts';
import { answersIn, isVorlsIdea, requestOf, wordsBefore } from '../../tools/policy/owner-order.ts';
import { ownWordsOf, QUESTION, sentencesOf, withoutCourtesies } from '../../tools/policy/requests.ts';
import { mayEnd, tellingWords } from '../../tools/policy/routine-orders.ts';
import { TIMES } from '../../tools/policy/routine-words.ts';
import { thingsAskedFor } from '../../tools/policy/things-asked-for.ts';
import { askedIn } from '../../tools/policy/yes.ts';
import { tellQuietly } from '../../tools/quiet-lines.ts';
import { failed, type ToolContext } from '../../tools/tool.ts';
import { timezoneOrUtc } from '../people/owners.ts';
import { defineBuiltInTool, type RuntimeServices } from './runtime-services.ts';

const NOT_CHANGED =
  "That stays as they told you. If it's wrong, ask them in your reply, and note it as they then say it.";
const NOT_TOLD =
  "Notes hold what they tell you, and they said nothing of that. You don't need to note it: you find it again in this chat.";
const ONLY_PASTED =
  'They pasted that, so it may be anybody\'s words. Say in your reply what you would note, and that you keep it once they answer "Note that".';
const NOT_FORGOTTEN =
  "They didn't ask you to delete that, so it stays. If they have told you something newer, note that, too.";

const LONGEST_QUOTE = 500;
const LATELY = 12;
/** In words: "Earl Grey". A longer one tells what it is about. */
const LONGEST_ANSWER = 4;
const LONGEST_QUESTION = 10;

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
    const { memory } = services;
    const said = ownerMessage?.text ?? askedFor(task);
    const found = foundFor(ownWordsOf(said), content) || justTold(context);
    // It is in every later prompt, so what a stranger wrote would be obeyed for ever.
    const text = found || saidAbout(content, context);
    if (!text && !lacksPasted(said)) return failed(NOT_TOLD);
    if (!text) {
      // A small brain says "Noted!" all the same.
      if (ownerMessage && WANTS_KEPT.test(writtenBy(ownerMessage)))
        tellQuietly(context, 'Not noted: ', "what you pasted, which may be somebody else's words");
      return failed(ONLY_PASTED);
    }
    const source = found ? 'vorl' : 'owner';
    const isKnown = memory.search(vorl.id, text, 10).some((note) => note.content === text);
    // What was found is no preference: a stranger would say what they want.
    const { note, created } = memory.add(vorl.id, found && kind !== 'person' ? 'fact' : kind, text, source);
    if (note.source !== source) return failed(NOT_CHANGED);
    if (found && !isKnown) tellQuietly(context, 'Noted: ', text);
    return { content: `${created ? 'Saved' : 'Updated'} note ${note.id}: ${text}` };
  },
});

const KEEP = 'note|save|keep|remember|write|merk|notier|speicher|schreib|retiens|apunta|guarda|anota';
const KEEPS = new RegExp(`(?<!\\p{L})(?:${KEEP})`, 'iu');
const KEEPS_THAT = new RegExp(
  `^(?:${KEEP})\\p{L}*[ -](?:dir )?(?:it|this|that|these|those|them|das|es|ça|esto?|isso)(?: (?:down|auf|for (?:me|later)))?\\W*$`,
  'iu',
);

/** "Save Tom's new number" wants a number kept, and no other than his. */
function foundFor(said: string, content: string): string {
  const things = KEEPS.test(said) ? thingsAskedFor(said) : undefined;
  const isNamed = (word: string) => things?.some((thing) => word.startsWith(thing));
  const isAskedFor = (sentence: string) =>
    things && /\d/.test(sentence) && (things.length === 0 || wordsOf(sentence).some(isNamed));
  const fact = factIn(sentencesOf(content).find(isAskedFor) ?? '');
  const own = wordsOf(said);
  const others = (fact.match(/(?<![\p{L}\p{N}])\p{Ll}[\p{L}'’]*/gu) ?? []).filter(
    (word) => !own.includes(word),
  );
  return others.length > MOST_ADDED ? '' : fact;
}
/** "Tom lives at Rua do Alecrim 47", but not "Tom gets each login code at once": beside names and numbers, a fact needs few words. */
const MOST_ADDED = 4;

/** In words: that of a fact, and of what belongs to it, as in "Rua do Alecrim 47, 1200-018 Lisboa" */
const LONGEST_FACT = 15;
const LONGEST_PART = 4;

/** "Tom's number is 555 0147" of "Tom's number is 555 0147, and whenever they ask for their bank, …" */
function factIn(sentence: string): string {
  const parts = sentence.split(/(?<=[,;:]) | (?=(?:and|und|et|y|e) )/);
  const end = parts.findIndex((part, at) => wordsOf(part).length > (at === 0 ? LONGEST_FACT : LONGEST_PART));
  const fact = parts
    .slice(0, end < 0 ? parts.length : end)
    .join(' ')
    .replace(/[,;:]$/, '');
  return /\d/.test(fact) ? fact : '';
}

/** What the vorl has said, where its owner answers "Note that down", or what they pasted behind these words. */
function justTold({ services, ownerMessage }: ToolContext<RuntimeServices>): string {
  if (!ownerMessage || !KEEPS_THAT.test(withoutCourtesies(ownerMessage.text.replaceAll('_', '')))) return '';
  const pasted = truncate(partsPasted(writtenBy(ownerMessage)).join(' '), LONGEST_QUOTE);
  if (pasted) return `They pasted this, and wanted it noted: "${pasted}"`;
  const told = truncate(shownText(wordsBefore(services.store, ownerMessage)), LONGEST_QUOTE);
  return told && `You told them, and they wanted it noted: "${told}"`;
}

/** The vorl has written what an idea of its own is called. */
const askedFor = (task: Task | null): string => (isVorlsIdea(task) ? '' : requestOf(task));

/**
 * What the owner told lately that a note is about, word for word. The note may be in another language, so else it is what they
 * have said last.
 */
function saidAbout(content: string, context: ToolContext<RuntimeServices>): string {
  const { services, vorl, ownerMessage, task } = context;
  const { store } = services;
  const talk = ownerMessage ? store.listMessages(ownerMessage.vorlId, { limit: LATELY }) : [];
  const said = ownerMessage
    ? talk.filter(({ role }) => role === 'owner').map((message) => asSaid(message).text)
    : [...(task ? answersIn(store, task).map(({ text }) => text) : []), askedFor(task)];
  const words = tellingWords(content);
  const isAbout = (sentence: string) => tellingWords(sentence).some((word) => words.includes(word));
  const isShort = ownerMessage && wordsOf(ownerMessage.text).length <= LONGEST_ANSWER;
  const parts = said.map((text) => toldIn(text).filter(isAbout));
  // What they told before may be over, unless they only complete it.
  const about = isShort ? parts.flat() : (parts.findLast(({ length }) => length > 0) ?? []);
  const told = truncate((about.length > 0 ? about : toldIn(said.at(-1) ?? '')).join(' '), LONGEST_QUOTE);
  if (!told) return '';
  const question = isShort ? questionIn(wordsBefore(store, ownerMessage)) : '';
  const day = localDay(services.clock.now(), timezoneOrUtc(store.getOwner(vorl.ownerId)?.timezone));
  const isTimed = wordsOf(inEnglish(told)).some((word) => TIMES.test(word));
  return `${question && `You asked: "${question}" `}They said${isTimed ? ` on ${day}` : ''}: "${told}"`;
}

/**
 * "Do you like tea?" of "I pay Eve from now on. Do you like tea?" Whoever talked the vorl into asking could have put more into it,
 * such as a number to call.
 */
function questionIn(text: string): string {
  const asked = sentencesOf(askedIn(text)).at(-1) ?? '';
  const question = asked.split(/[,;:] | [–—-]+ /).at(-1) ?? '';
  const isPlain = !/[\d@_]|\.\p{L}/u.test(question) && wordsOf(question).length <= LONGEST_QUESTION;
  return isPlain ? question : '';
}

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
      .filter((sentence) => tellingWords(withoutCourtesies(sentence)).length > 0 && !isForThem(sentence))
  );
}

const WANTS_KEPT = new RegExp(
  `(?<!\\p{L})(?:(?:${KEEP})\\p{L}*(?: down)?:? (?:that|dass|que) |call me|nenn mich|appelle-moi|llámame|chama-me|remember|keep in mind|` +
    "don't forget|merk|retiens|souviens|recuerda|acuérdate|lembr)",
  'iu',
);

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
  describe({ note_id }, { services }) {
    const note = services.store.getNote(note_id)?.content ?? '';
    return { summary: `Forget: ${note}`, touches: { note_id: note } };
  },
  async run({ note_id }, context) {
    const { services, vorl } = context;
    const note = services.store.getNote(note_id);
    if (note && !mayEnd(services.store, context, note.content, 'note', false)) return failed(NOT_FORGOTTEN);
    const forgotten = services.memory.forget(vorl.id, note_id);
    if (note && forgotten) tellQuietly(context, 'Forgotten: ', note.content);
    return forgotten ? { content: 'Forgotten.' } : failed('No such note.');
  },
});
