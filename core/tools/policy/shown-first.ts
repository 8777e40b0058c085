// An owner may want to see each message before it goes out. Then none does without a card, as long as that stands in the vorl's settings
// or notes.

import type { Store } from '../../foundation/storage/store.ts';
import type { Vorl } from '../../foundation/vocabulary/records.ts';
import type { ToolDescription } from '../tool.ts';
import { GIVES_ELSEWHERE, MAIL } from './order-words.ts';
import { says, sentencesOf } from './requests.ts';

const MOST_NOTES = 1000;

export interface Wish {
  text: string;
  at: string;
}

const speaksOfSending = says(
  `${MAIL}|sen[dt]|sending|goes? out|read them|${GIVES_ELSEWHERE}|\\p{L}*(?:schick|send|nachricht)\\p{L}*|mensa\\p{L}+|messagg\\p{L}+|bericht\\p{L}*`,
);
const wantsDrafts = says(
  'drafts?|approv\\p{L}*|by yourself|on your own|without (?:asking|showing|me|my (?:ok|yes|approval))|entw[uü]rfe?|brouillons?|borrador(?:es)?|bozz[ae]|rascunhos?|concept',
);
const looks = says(
  '(?:show|ask|check with|let) me|asking me|see|read|(?:zeig|frag|les|seh|ens[eé]ña|mu[eé]stra|preg[uú]nta|chied)\\p{L}*|(?:montre|demande|mostra|pergunta)(?:-?m\\p{L}+)?|laat|vraag',
);
const comesFirst = says(
  'before (?:you|it|they|any|sending)|first(?! thing)|bevor|erst|vorher|ohne|avant|sans|antes|sin|sem|prima|senza|eerst|voor|zonder',
);
const isForGood = says(
  'always|never(?! mind)|from now on|stop \\p{L}+ing|immer|nie|ab jetzt|toujours|jamais|siempre|nunca|sempre|mai|altijd|nooit',
);

/** "I always send drafts to my boss", but not "I want to read them first" */
const TELLS =
  /^(?:i|ich|je|yo|io|eu|ik) (?!.*(?:want|need|like|prefer|möchte|will|veux|voudrais|quiero|quero|voglio|vorrei|wil|graag))/i;

/** "Show me drafts before anything goes out" */
const isWish = (sentence: string): boolean =>
  !TELLS.test(sentence) &&
  speaksOfSending(sentence) &&
  (wantsDrafts(sentence) || (looks(sentence) && comesFirst(sentence)));

/** What of a text says that from now on, and not only of one message. */
export const lastingWishIn = (text: string): string =>
  isForGood(text) ? sentencesOf(text).filter(isWish).join(' ') : '';

/** How the owner likes things done, sentence by sentence. */
export function wishesOf(store: Store, { id, instructions, updatedAt }: Vorl): Wish[] {
  const notes = store.listNotes(id, 'preference', MOST_NOTES);
  return [{ content: instructions, updatedAt }, ...notes].flatMap((kept) =>
    sentencesOf(kept.content.replace(/^They said.*?: |"/g, '')).map((text) => ({ text, at: kept.updatedAt })),
  );
}

/** In which words the owner wants to see such a message first. A command writes to nobody. */
export const wishToSee = (
  store: Store,
  vorl: Vorl,
  { effect, app }: Pick<ToolDescription, 'effect' | 'app'>,
) =>
  effect === 'communicate' && app !== 'computer'
    ? wishesOf(store, vorl).find(({ text }) => isWish(text))?.text
    : undefined;
