// What owners and their vorls told each other. A brain knows it without having read it lately, also from another device.

import type { Store } from '../foundation/storage/store.ts';
import { speaksOfCode } from '../foundation/text/codes.ts';
import { isSlackThread } from '../foundation/vocabulary/channels.ts';
import type { Vorl } from '../foundation/vocabulary/records.ts';
import { LONGEST_ORDER } from './policy/orders.ts';
import { Read } from './what-was-read.ts';

/** The vorls' notes and instructions, and how the mail begins that they waited for. */
export const notesIn = (store: Store): string[] => [
  ...store
    .listVorls()
    .flatMap(({ id, instructions, bio }) => [
      instructions,
      bio,
      ...store.listNotes(id).map(({ content }) => content),
    ]),
  ...store.db
    .all<{ heard: string }>('SELECT heard_json AS heard FROM mail_watches WHERE heard_json IS NOT NULL')
    .map(({ heard }) => heard),
];

/** So many messages ago, a letter was pasted for what is being done: "Put that in my notes" */
const JUST_PASTED = 3;

/** A code, or a letter that the owner pasted, in any chat. What they said last to this vorl is there to be used. */
export const confidedBy = (store: Store, vorl?: Vorl): string[] =>
  [...store.listVorls(), ...store.listGroups()].flatMap(({ id }) => {
    const said = store.listMessages(id).filter(({ role, kind }) => role === 'owner' && kind === 'text');
    const end = id === vorl?.id ? said.length : Number.POSITIVE_INFINITY;
    return said
      .map(({ text }) => text)
      .filter(
        (text, at) =>
          (at < end - 1 && speaksOfCode(text)) || (at < end - JUST_PASTED && text.length > LONGEST_ORDER),
      );
  });

/** So many messages back, in each chat. */
const MOST_TOLD = 1000;

/** What was looked through last, by its text: some replies are long. */
let keptTold = new Map<string, Read>();

/** What vorls told their owners in the chats, which travel to all devices, and when. Its links are there to be opened. */
export function toldBy(store: Store): { at: string; read: Read }[] {
  const kept = new Map<string, Read>();
  const told = store
    .listVorls()
    .flatMap(({ id }) => store.listMessages(id, { limit: MOST_TOLD }))
    .filter(({ role, channel }) => role === 'vorl' && !isSlackThread(channel))
    .map(({ text, createdAt }) => {
      const read = keptTold.get(text) ?? new Read(text.replace(/https?:\S+/g, ' '));
      kept.set(text, read);
      return { at: createdAt, read };
    });
  keptTold = kept;
  return told;
}

/** Those that hold a number which stands on none of the public pages among these. */
export function withNumbers(told: Read[], reads: Read[]): Read[] {
  const numbered = told.filter(({ codes }) => codes.length > 0);
  if (numbered.length === 0) return [];
  const published = new Set(reads.flatMap(({ isPrivate, codes }) => (isPrivate ? [] : codes)));
  return numbered.filter(({ codes }) => !codes.every((code) => published.has(code)));
}
