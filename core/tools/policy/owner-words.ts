// Whom the owner's own words name: only they let a message go out without asking.

import { HOUR_MS, timeAfter } from '../../foundation/clock.ts';
import { wholeWords, wordSet, wordsOf } from '../../foundation/text/text.ts';
import { voiceNoteOf } from '../../foundation/vocabulary/message-data.ts';
import type { Message, Task, Vorl } from '../../foundation/vocabulary/records.ts';
import type { CallContext } from '../context.ts';
import type { ToolDescription } from '../tool.ts';

/** Begins the request of a project that came from a suggestion. The rest of its line is what the vorl wrote. */
export const TAKEN_SUGGESTION = 'Yes, go ahead with your suggestion';

/** The request of a project that drafts a reply to a flagged message. The owner only pressed a button. */
export const TAPPED_REPLY =
  "I tapped Reply on a message you flagged for me. Write a reply for me to look at. Don't send anything until I say so.";

const RECENT_MS = 6 * HOUR_MS;
const CHAT_MESSAGES_READ = 40;
const OWNER_MESSAGES_KEPT = 6;

/** Words that never name anyone. */
const NAME_STOP_WORDS = wordSet(
  `the and for with from that this your you are was has have will not about regarding please thanks thank hello
  dear mail email message reply forward info team support admin service services sales contact office accounts
  billing help news noreply update request`,
);

/** How anyone asks about their mail. A sender chooses their name and subject, and could choose these. */
const EVERYDAY_WORDS = wordSet(
  `inbox inboxes mailbox mails emails gmail outlook messages replies answer answers respond read unread send sent
  sender write wrote check look see show tell open search find summary summarise summarize spam junk folder
  attachment important urgent new newest latest last recent recently now today tonight tomorrow yesterday morning
  afternoon evening night overnight day days week weekend month since yet just still any anything anyone anybody
  something someone everything all there what whats which who when how did does can could would should got get
  come came need needs know them they`,
);

/** How anyone asks about their chats. A stranger can name a group, and could name it with these. */
const CHAT_WORDS = wordSet(
  `whatsapp chat chats group groups text texts say said ask let back hi hey ok me my we us he him his she her it its
  is am be do if or so to of on in at up`,
);

const isTelling = (word: string) => !NAME_STOP_WORDS.has(word) && !EVERYDAY_WORDS.has(word);

/** Words of one line stand for the same person. */
const FAMILY_NICKNAMES = [
  'mom mum mommy mummy mama mamma mother mam ma mommie',
  'dad daddy dada papa pa pops father',
  'bro brother bruh bruv boet',
  'sis sister sissy',
  'gran granny grandma grandmother nan nana nanna gogo ouma oumie',
  'grandpa granddad grandad grandfather gramps oupa',
  'wife wifey',
  'husband hubby',
].map((line) => line.split(' '));

export interface OwnersTurn {
  vorl: Vorl;
  task: Task | null;
  ownerMessage: Message | null;
}

/** All that the owner said or typed towards this turn; empty when it is not their doing. */
export function ownerWordsFor(
  context: Pick<CallContext, 'store' | 'clock'>,
  { vorl, task, ownerMessage }: OwnersTurn,
): string {
  if (task?.origin === 'proactive') return '';
  const startedByOwner = !task || task.origin === 'owner';
  const words = [
    ownerMessage?.text,
    ownLines(task?.ownerRequest ?? ''),
    ...(startedByOwner ? recentlyTyped(context, vorl.id) : []),
  ];
  return words.filter(Boolean).join('\n');
}

/** Neither a file's name, nor what a vorl suggested, nor what a button stands for is what the owner said. */
function ownLines(request: string): string {
  return request
    .split('\n')
    .filter(
      (line) => !['[Attached: ', TAKEN_SUGGESTION, TAPPED_REPLY].some((start) => line.startsWith(start)),
    )
    .join('\n');
}

/** Speech is left out: what was heard may not be what was said. */
function recentlyTyped({ store, clock }: Pick<CallContext, 'store' | 'clock'>, vorlId: string): string[] {
  const since = timeAfter(clock.now(), -RECENT_MS);
  return store
    .listMessages(vorlId, { limit: CHAT_MESSAGES_READ })
    .filter(
      ({ role, kind, channel, data, createdAt }) =>
        role === 'owner' &&
        kind === 'text' &&
        !channel.startsWith('call:') &&
        !voiceNoteOf(data) &&
        createdAt >= since,
    )
    .map(({ text }) => text)
    .filter(Boolean)
    .slice(-OWNER_MESSAGES_KEPT);
}

/**
 * Whether the owner's words point at the mail that a reply answers. A name or subject stuffed with words would meet
 * whatever they say, so only the ends of a name count, and of a long subject they must have said a quarter.
 */
export function ownerPointedAt(
  words: string,
  { address, name, subject, ours }: NonNullable<ToolDescription['answering']>,
): boolean {
  if (ours) return true;
  const said = new Set(plainWords(words));
  if (addressesIn(words).includes(plainAddress(address))) return true;

  const sender = plainWords(name.trim() || address.replace(/@.*/, ''));
  if (endsOf(sender).some((word) => word.length >= 3 && isTelling(word) && said.has(word))) return true;

  const topic = new Set(plainWords(subject).filter((word) => word.length >= 4 && isTelling(word)));
  const shared = [...topic].filter((word) => said.has(word)).length;
  return shared >= Math.max(2, topic.size / 4) || (shared === 1 && topic.size === 1);
}

/**
 * Whether the owner's words name a chat, also as "mum" for Mom or "Sam" for Samantha. As with mail, only the ends of
 * a long name count.
 */
export function chatNamedIn(words: string, chatName: string): boolean {
  const number = chatName.replace(/\D/g, '');
  const isPhoneNumber = number.length >= 7;
  if (isPhoneNumber && words.replace(/\D/g, '').includes(number)) return true;

  const tellingWords = (text: string) =>
    plainWords(text).filter((word) => isTelling(word) && !CHAT_WORDS.has(word));
  const said = tellingWords(words);
  const names = tellingWords(chatName).filter((name) => !(isPhoneNumber && /^\d+$/.test(name)));
  return endsOf(names).some((name) => said.some((word) => standsFor(word, name)));
}

const endsOf = (name: string[]) => [...name.slice(0, 3), ...name.slice(-1)];

const READING = wholeWords([
  'what (?:did|does|has|is)',
  'wrote|written|said|read|unread|check|summari[sz]e|summary|catch me up',
  '(?:anything|news|messages?) from',
]);
const SENDING = wholeWords([
  'send|reply|respond|answer|forward|thank|remind|wish|invite|ping|confirm',
  'tell(?! me)|ask|let (?:\\w+ ){1,3}know|(?:write|get|text) back',
  '(?<=^|[,.;!?] |(?:and|then|please|you|to) )(?:say|write|text|message|whatsapp)',
]);

/** "What did Ana write?" names Ana, but asks for nothing to go to her: only her own words could then. */
export function onlyAsksToRead(request: string): boolean {
  return READING.test(request) && !SENDING.test(request);
}

function standsFor(word: string, name: string): boolean {
  if (word === name) return name.length >= 2;
  const family = FAMILY_NICKNAMES.find((names) => names.includes(name));
  if (family) return family.includes(word);
  if (name.startsWith(word)) return word.length >= 3;
  return word.startsWith(name) && name.length >= 3 && word.length - name.length <= 4;
}

/** The words for comparing names: lower case, without accents. */
function plainWords(text: string): string[] {
  return wordsOf(text.normalize('NFD').replace(/\p{M}/gu, ''));
}

/** The distinct email addresses in a text. */
export function addressesIn(text: string): string[] {
  const found = text.match(/[a-z0-9._%+-]{1,64}@(?:[a-z0-9-]+\.)+[a-z0-9-]+/gi) ?? [];
  return [...new Set(found.map(plainAddress))];
}

/** Whether every recipient is among the named; nobody named or nobody written to is a no. */
export function allNamed(named: string[] = [], recipients: string[] = []): boolean {
  const known = new Set(named.map(plainAddress));
  return recipients.length > 0 && recipients.every((address) => known.has(plainAddress(address)));
}

function plainAddress(address: string): string {
  return address.trim().toLowerCase();
}
