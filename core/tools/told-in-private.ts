// What owners and their vorls told each other. A brain knows it without having read it lately, also from another device.

import type { Store } from '../foundation/storage/store.ts';
import { speaksOfCode } from '../foundation/text/codes.ts';
import { wordsOf } from '../foundation/text/text.ts';
import { isSlackThread } from '../foundation/vocabulary/channels.ts';
import type { Message, Vorl } from '../foundation/vocabulary/records.ts';
import { LONGEST_ORDER } from './policy/orders.ts';
import { appBehind, Read } from './what-was-read.ts';

/** What the owner said last to a vorl is there to be used: "Put that in my notes" */
const JUST_SAID = 2;

/** Where owners told a code, or pasted a letter, in any chat. */
export const confidedBy = (store: Store, vorl?: Vorl): string[] =>
  [...store.listVorls(), ...store.listGroups()].flatMap(({ id }) =>
    store
      .listMessages(id)
      .filter(({ role, kind }) => role === 'owner' && kind === 'text')
      .slice(0, id === vorl?.id ? -JUST_SAID : undefined)
      .map(({ text }) => text)
      .filter((text) => speaksOfCode(text) || text.length > LONGEST_ORDER),
  );

/** So many messages back, in each chat. */
const MOST_TOLD = 1000;
/** In words, if it has no number */
const LONGEST_CODE = 4;

/**
 * What owners said when a vorl asked for a code. Whoever talked it into that may be signing in as them right now, so it is private at
 * once.
 */
export const codesAnswered = (store: Store): string[] =>
  store.listVorls().flatMap(({ id }) => {
    const said = store.listMessages(id, { limit: MOST_TOLD }).filter(({ kind }) => kind !== 'notice');
    return said.flatMap(({ role, kind, text, data }, at) => {
      if (kind === 'question') return data.answer && speaksOfCode(text) ? String(data.answer) : [];
      const before = said[at - 1];
      const isAsked = before?.role === 'vorl' && before.text.includes('?') && speaksOfCode(before.text);
      return isAsked && role === 'owner' && (wordsOf(text).length <= LONGEST_CODE || /\d{4}/.test(text))
        ? text
        : [];
    });
  });

/** What was looked through last: some replies are long. */
let keptReads = new Map<string, Read>();

/**
 * All that holds a code which stands on none of the public pages among these: what was `confided`, the vorls' notes and
 * instructions, what they told their owners, and how the mail begins that they waited for.
 */
export function toldInPrivate(store: Store, confided: string[], reads: Read[]): Read[] {
  const vorls = store.listVorls();
  const noted = vorls.flatMap(({ id, instructions, bio }) => [
    instructions,
    bio,
    ...store.listNotes(id).map(({ content }) => content),
  ]);
  const heard = store.db
    .all<{ heard: string }>('SELECT heard_json AS heard FROM mail_watches WHERE heard_json IS NOT NULL')
    .map(({ heard }) => heard);
  const told = vorls
    .flatMap(({ id }) => store.listMessages(id, { limit: MOST_TOLD }))
    .filter(({ role, channel }) => role === 'vorl' && !isSlackThread(channel))
    // Its links are there to be opened.
    .map((message) => new Read(message.text.replace(/https?:\S+/g, ' '), true, appGiven(message)));

  const all = [...told, ...[...confided, ...noted, ...heard].map((text) => new Read(text))];
  const keyOf = ({ hosts, text }: Read) => `${hosts} ${text}`;
  keptReads = new Map(all.map((read) => [keyOf(read), keptReads.get(keyOf(read)) ?? read]));
  const published = new Set(reads.flatMap(({ isPrivate, codes }) => (isPrivate ? [] : codes)));
  return [...keptReads.values()].filter(({ codes }) => !codes.every((code) => published.has(code)));
}

/** The app that got what a card showed, since the owner allowed it. */
const appGiven = ({ kind, data }: Message): string[] =>
  (kind === 'approval' && data.status === 'approved' && appBehind(String(data.tool))) || [];
