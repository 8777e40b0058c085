// What a message may tell besides its owner's own words: names and figures of what they have just heard from the vorl.

import type { Store } from '../foundation/storage/store.ts';
import { wordsOf } from '../foundation/text/text.ts';
import { strangePayeesIn } from './payees-read.ts';
import { figuresIn } from './policy/message-writer.ts';
import { type Ordered, saidBefore, wordsBefore } from './policy/owner-order.ts';
import { says, sentencesOf } from './policy/requests.ts';
import { thingsAskedFor, thingsOrdered } from './policy/things-asked-for.ts';
import { wordsShown } from './policy/yes.ts';
import { carriesPrivate } from './private-words.ts';
import type { ToolTurn } from './tool.ts';

/**
 * Names and figures out of what the vorl told its owner who now wants somebody else to know them: "Send Tom the address", after
 * "It's Rua do Alecrim 47." No sentence goes along: a stranger could have had the vorl put more into it. The vorl's own text has to
 * have the same figures, since it may have looked up something else.
 */
export function factTold(store: Store, turn: ToolTurn, { message, words }: Ordered, text: string): string {
  const things = thingsOrdered(words);
  const said = [message, ...saidBefore(store, message)].filter(({ role }) => role === 'owner');
  const told = said.map((message, at) => ({
    question: said[at + 1]?.text ?? '',
    answer: wordsBefore(store, message),
  }));
  const isMeant = ({ question, answer }: (typeof told)[number]) =>
    wordsOf(`${question} ${answer}`).some((word) =>
      things.some((thing) => word.startsWith(thing.slice(0, 4))),
    );
  const { question = '', answer = '' } = (things.length > 0 ? told.find(isMeant) : told[0]) ?? {};

  const figures = figuresIn(text);
  const hasAll = (fact: string) => figures.every((figure) => figuresIn(fact).includes(figure));
  const fact = figures.length > 0 && factsIn(wordsShown(answer)).find(hasAll);
  const way = { ...turn, order: words, wanted: thingsAskedFor(`${question}\n${words}`), isKept: true };
  // The owner may take an account for theirs, or a friend's, that somebody merely wrote to them.
  const isOthers = strangePayeesIn(store, fact || '', turn).some(({ reads }) => reads.length > 0);
  return fact && !isOthers && !carriesPrivate(store, { fact }, way) ? fact.trim() : '';
}

/**
 * "Friday at 6", where they say "That's fine" to "Eve asks whether Friday at 6 suits you": the message has to tell what is. Only
 * what somebody asked who gets it.
 */
export function factAsked(
  store: Store,
  turn: ToolTurn,
  { message, words }: Ordered,
  names: string[],
): string {
  if (!agrees(words) || figuresIn(words).length > 0 || thingsAskedFor(words)) return '';
  const isTheirs = (clause: string) =>
    ASKS.test(clause) &&
    (/^(?:he|she|they) /i.test(clause) || wordsOf(clause).some((word) => names.includes(word)));
  const fact = sentencesOf(wordsShown(wordsBefore(store, message)))
    .flatMap((sentence) => sentence.split(/[,;] /))
    .filter(isTheirs)
    .flatMap((clause) => clause.match(NAMES_AND_FIGURES) ?? [])
    .filter((found) => figuresIn(found).length > 0)
    .join(', ');
  return fact && !carriesPrivate(store, { fact }, { ...turn, order: words }) ? fact : '';
}

const agrees = says(
  "yes|no|ok(?:ay)?|fine|good|great|perfect|sure|deal|agreed?|works?|suits?|can(?:'t|not)?|ja|nein|passt|geht|oui|non|d'accord|sí|vale|va bene|sim|não",
);
const ASKS =
  / (?:asks?|wants?|wonders?|invites?|suggests?|proposes?|offers?|fragt|demande|pregunta|chiede|pergunta) /;
const NAMES_AND_FIGURES = /(?:\p{Lu}|\d)[^\s,;!?]*(?: (?:\p{Ll}{1,3} )?(?:\p{Lu}|\d)[^\s,;!?]*)*(?<!\.)/gu;

/**
 * "Taberna do Rio, Rua do Alecrim 47", "Thursday at 19:00, pitch 3": words with a capital or a figure, those beside a figure, and
 * small ones, up to a comma or the like.
 */
function factsIn(text: string): string[] {
  const isPart = (word: string, at: number, all: string[]) =>
    /^\P{L}*(?:\p{Lu}|\p{L}{1,3}(?!\p{L}))|\d/u.test(word) ||
    /\d$/.test(all[at - 1] ?? '') ||
    /\d/.test(all[at + 1] ?? '');
  const words = text.split(/\s+/);
  const runs = words
    .map((word, at) => (isPart(word, at, words) ? word : '\n'))
    .join(' ')
    .split('\n');
  return runs.map((run, at) => (at === runs.length - 1 ? run : (/^.*[.,;!?]/.exec(run)?.[0] ?? '')));
}
