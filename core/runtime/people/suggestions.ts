// What a vorl offers to do: rarely, and only what follows from the owner's own words.

import { DAY_MS, isRecent } from '../../foundation/clock.ts';
import { RuntimeError } from '../../foundation/errors.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { collapseSpaces, truncate, wordSet, wordsOf } from '../../foundation/text/text.ts';
import type { Message, Task, Vorl } from '../../foundation/vocabulary/records.ts';
import type { Writing } from '../../foundation/writing.ts';
import { ideaTakenUp } from '../../tools/policy/owner-order.ts';
import type { Projects } from '../work/projects.ts';

/** An owner who wrote less is too little known to suggest anything to. */
const FEWEST_TEXTS = 6;

/** Words that turn up in every suggestion and so tie it to nothing. */
const GROUNDING_STOP_WORDS = wordSet(
  `about also been chat could from have into just like mentioned need notes owner said should that their them then
  they this told want what when will with would your instructions responsibility responsibilities asked keep
  eyes`,
);

export interface SuggestionsOptions {
  store: Store;
  writing: Writing;
  projects: Pick<Projects, 'begin'>;
  learning: {
    /** Takes up what it offered on a card. */
    accept(card: Message<'suggestion'>): void;
    dismiss(card: Message): void;
  };
}

/** Takes the owner's answers to the cards on which vorls offer something. */
export class Suggestions {
  readonly #needs: SuggestionsOptions;

  constructor(options: SuggestionsOptions) {
    this.#needs = options;
  }

  /** Starts what was suggested; null when the card offered to learn something. */
  accept(messageId: string): Task | null {
    const { store, writing, learning } = this.#needs;
    const card = this.#cardWith(messageId);
    if (card.data.status !== 'open') throw new RuntimeError('This suggestion was already handled.', 409);
    if (card.data.learn) {
      learning.accept(card);
      writing.mergeMessageData(card, { status: 'accepted' });
      return null;
    }
    return store.transaction(() => {
      const task = this.#start(card);
      writing.mergeMessageData(card, { status: 'accepted', taskId: task.id });
      return task;
    });
  }

  dismiss(messageId: string): Message {
    const card = this.#cardWith(messageId);
    if (card.data.status !== 'open') return card;
    if (card.data.learn) this.#needs.learning.dismiss(card);
    return this.#needs.writing.mergeMessageData(card, { status: 'dismissed' });
  }

  #cardWith(messageId: string): Message<'suggestion'> {
    const card = this.#needs.store.getMessage(messageId);
    if (card?.kind !== 'suggestion') throw new RuntimeError('Suggestion not found.', 404);
    return card;
  }

  #start({ id, vorlId, text, data }: Message<'suggestion'>): Task {
    const title = String(data.title || 'Suggested project');
    return this.#needs.projects.begin({
      vorlId,
      title,
      goal: String(data.goal || text),
      origin: 'owner',
      originRef: id,
      ownerRequest: ideaTakenUp(collapseSpaces(title), truncate(collapseSpaces(text), 300)),
    });
  }
}

/** The cards that set the pace of the vorl's offers, oldest first: those that are open, or else the last few. */
export function suggestionsOf(store: Store, vorlId: string): Message<'suggestion'>[] {
  const isOffer = ({ data }: Message<'suggestion'>) => !data.learn;
  const open = store.findMessages(vorlId, { kind: 'suggestion', status: 'open' }).filter(isOffer);
  if (open.length > 0) return open;
  for (let limit = 2; ; limit *= 4) {
    const newest = store.findMessages(vorlId, { kind: 'suggestion', limit });
    const offers = newest.filter(isOffer);
    if (offers.length >= 2 || newest.length < limit) return offers;
  }
}

/** Why the vorl may not suggest anything now; null when it may. */
export function suggestionPace(
  cards: Message<'suggestion'>[],
  now: Date,
): 'waiting' | 'paused' | 'today' | null {
  if (cards.some(({ data }) => data.status === 'open')) return 'waiting';
  const last = cards.at(-1);
  if (!last) return null;

  const turnedDown = cards.slice(-2).filter(({ data }) => data.status === 'dismissed').length;
  if (turnedDown === 2 && isRecent(7 * DAY_MS, last.createdAt, now)) return 'paused';
  return isRecent(DAY_MS, last.createdAt, now) ? 'today' : null;
}

/** All that the owner told a vorl, where a suggestion can come from. */
export interface SuggestionGrounds {
  instructions: string;
  responsibilities: string[];
  notes: string[];
  said: string[];
}

export function suggestionGrounds(store: Store, vorl: Vorl): SuggestionGrounds {
  const notes = store.listNotes(vorl.id).filter(({ kind }) => kind !== 'lesson');
  return {
    instructions: vorl.instructions,
    responsibilities: vorl.responsibilities,
    notes: notes.map(({ content }) => content),
    said: store.recentOwnerTexts(vorl.id, 80),
  };
}

export function hasGrounds(store: Store, { id, instructions, responsibilities }: Vorl): boolean {
  return (
    instructions.trim() !== '' ||
    responsibilities.length > 0 ||
    store.hasNotes(id) ||
    store.recentOwnerTexts(id, FEWEST_TEXTS).length === FEWEST_TEXTS
  );
}

/** Whether the words that a suggestion rests on are really the owner's: most of them stand together in one place. */
export function isGrounded(because: string, grounds: SuggestionGrounds): boolean {
  const words = [...keywordsOf(because)];
  if (words.length === 0) return false;
  const { instructions, responsibilities, notes, said } = grounds;
  return [instructions, ...responsibilities, ...notes, ...said].some((text) => {
    const told = keywordsOf(text);
    const shared = words.filter((word) => told.has(word)).length;
    return shared >= Math.min(2, words.length) && shared >= 0.6 * words.length;
  });
}

function keywordsOf(text: string): Set<string> {
  return new Set(wordsOf(text).filter((word) => word.length >= 4 && !GROUNDING_STOP_WORDS.has(word)));
}
