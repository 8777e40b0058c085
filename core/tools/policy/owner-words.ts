// Whether those whom the owner's words name are the ones that a message goes to.

import { wordSet, wordsOf } from '../../foundation/text/text.ts';
import type { ToolDescription } from '../tool.ts';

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

const tellingWords = (text: string) =>
  plainWords(text).filter(
    (word) => ![NAME_STOP_WORDS, EVERYDAY_WORDS, CHAT_WORDS].some((set) => set.has(word)),
  );

const EMAIL_ADDRESS = /[a-z0-9._%+-]{1,64}@(?:[a-z0-9-]+\.)+[a-z0-9-]+/gi;

/** Whoever is named by their address is nobody else, however much of it a stranger takes for a name. */
const namedByWords = (names: string) => names.replace(EMAIL_ADDRESS, '');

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

/**
 * Whether one of the owner's names, a line each, points at the mail that a reply answers. A name or subject stuffed with
 * words would meet whatever they say, so only the ends of a name count, and of a long subject they must have said a
 * quarter. Only "the invoice" can be a subject: a stranger could write "Petra" over theirs.
 */
export function ownerPointedAt(
  names: string,
  { address, name, subject, ours }: NonNullable<ToolDescription['answering']>,
): boolean {
  if (ours || addressesIn(names).includes(plainAddress(address))) return true;

  const lines = namedByWords(names).split('\n');
  const isThing = (line: string) => /^(?:the|this|that) /i.test(line);
  const said = new Set(tellingWords(lines.filter((line) => !/ .* /.test(line) || !isThing(line)).join(' ')));
  const sender = tellingWords(name.trim() || address.replace(/@.*/, ''));
  if (endsOf(sender).some((word) => word.length >= 3 && said.has(word))) return true;

  const things = tellingWords(lines.filter(isThing).join(' '));
  const topic = new Set(tellingWords(subject).filter((word) => word.length >= 4));
  const shared = [...topic].filter((word) => things.includes(word)).length;
  return shared >= Math.max(2, topic.size / 4) || (shared === 1 && topic.size === 1);
}

/**
 * Whether one of the owner's names is that of a chat, also "mum" for Mom or "Sam" for Samantha. As with mail, only the
 * ends of a long name count.
 */
export function chatNamedIn(names: string, chatName: string): boolean {
  const number = chatName.replace(/\D/g, '');
  const isPhoneNumber = number.length >= 7;
  if (isPhoneNumber && names.replace(/\D/g, '').includes(number)) return true;

  const said = tellingWords(namedByWords(names));
  const words = tellingWords(chatName).filter((word) => !(isPhoneNumber && /^\d+$/.test(word)));
  return endsOf(words).some((word) => said.some((name) => standsFor(name, word)));
}

const endsOf = (name: string[]) => [...name.slice(0, 3), ...name.slice(-1)];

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
  const found = text.match(EMAIL_ADDRESS) ?? [];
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
