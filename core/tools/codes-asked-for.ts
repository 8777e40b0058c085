// Login codes come by mail. A brain that was asked for none reads the letters around them, and not the codes themselves.

import type { Store } from '../foundation/storage/store.ts';
import { codesHeldBy, codesIn } from '../foundation/text/codes.ts';
import { LEFT_OUT, maybeCodesIn, speaksOfLogin, withoutCodes } from '../foundation/text/left-out-codes.ts';
import { siteOfHost } from '../foundation/text/sites.ts';
import { domainOf } from '../foundation/text/text.ts';
import type { ModelToolCall, Task, ToolCallResult } from '../foundation/vocabulary/records.ts';
import { listed, originOf, placeOf } from './payees-read.ts';
import { type OwnersTurn, writtenFor } from './policy/owner-order.ts';
import { saidFor } from './policy/owners-say.ts';
import { textsIn } from './private-words.ts';
import { textsOf, thingsIn } from './spoken-of.ts';
import { codesAnswered } from './told-in-private.ts';
import type { ToolDescription } from './tool.ts';
import type { ToolName } from './tool-names.ts';
import { linksIn } from './web-links.ts';
import {
  appBehind,
  Read,
  readLately,
  readsIn,
  sitesSignedInTo,
  WITH_LOGIN,
  withParents,
} from './what-was-read.ts';

/** An answer without the codes in letters, unless the owner speaks of one: "What's the code from my bank?" */
export function withoutCodesUnasked(store: Store, turn: OwnersTurn, answer: ToolCallResult): string {
  const { name, content } = answer;
  const reads = readsIn(answer, sitesSignedInTo(store, turn.vorl.id));
  // Where the owner is signed in, others write to them, too.
  const isFromLetters =
    content.startsWith(WITH_LOGIN) ||
    (appBehind(name) && BRINGS_LETTERS.test(name)) ||
    reads.some(({ author }) => author === 'letter');
  if (!isFromLetters) return content;
  const asked = saidFor(store, turn).now.map(({ text, offer }) => `${text} ${offer}`);
  const told = asked.some(speaksOfLogin)
    ? content
    : withoutCodes(withoutNumbers(content, reads, thingsIn(asked.join(' '))));
  if (told !== content) noteUntold(store, reads);
  return told;
}

/** Sites send codes in any language: the only number with six digits in a letter is one, unless the owner speaks of what it says. */
function withoutNumbers(content: string, reads: Read[], asked: string[]): string {
  const numbers = reads.flatMap(({ author, text, maybeCodes }) => {
    const found = maybeCodes.filter((sign) => /^\d{6}$/.test(sign));
    const about = new Set(thingsIn(text.replace(/^Email from|\bid: \S+/g, '')));
    return author === 'letter' && found.length === 1 && !asked.some((word) => about.has(word)) ? found : [];
  });
  const written = numbers.map((number) => [...number].join('[ \\u00a0-]?'));
  return written.length > 0
    ? content.replace(new RegExp(`${ALONE}(?:${written.join('|')})(?![ \\u00a0-]?\\d)`, 'g'), LEFT_OUT)
    : content;
}

/** And not at the end of an account: "… 0532 0130 00" */
const ALONE = '(?<!\\d[ \\u00a0-]?)';

/** Letters whose codes no brain got. Their owner may read one there themselves, and have it passed on. */
const untold = new WeakMap<Store, Read[]>();
const MOST_UNTOLD = 30;
const noteUntold = (store: Store, reads: Read[]) =>
  untold.set(store, [...reads, ...(untold.get(store) ?? [])].slice(0, MOST_UNTOLD));

const BRINGS_LETTERS =
  /mail|message|inbox|sms|chat|conversation|get_history|notification|thread|interaction/i;

/** What a card says first where a code goes on that came in a letter: people are often asked for one in the name of somebody else. */
export function codeRemark(
  store: Store,
  turn: OwnersTurn,
  { name, input }: ModelToolCall,
  {
    effect,
    pin,
    alsoTold = [],
    recipients,
    chat,
    pageSays,
    details,
    typedInto,
    accounts = [],
  }: ToolDescription,
): string | null {
  const app = appBehind(name);
  const addresses = [input.url, name.startsWith('browser_') && pin, ...alsoTold];
  const sites = addresses.map((page) => domainOf(String(page))).filter(Boolean);
  const to = recipients ?? (chat === undefined ? (app ?? sites) : [chat]);
  const letters = lettersRead(store, turn.task);
  const people = textsIn(input).filter((text) => /^[^\s@]+@[^\s@]+$/.test(text));
  const whom = to.length > 0 ? `, and goes to ${[...new Set([...to, ...people])].join(', ')}` : '';

  // What stands in the fields of a page, without their names: a code may have a field for each digit.
  const filledIn = pageSays ? (details ?? '').replace(/^[^:\n]*: /gm, '') : '';
  // The letter that is answered, or opened
  const { id: _, target: __, ...words } = input;
  const written = textsIn(app ? input : words).join('\n');
  const said = `${written}\n${filledIn}`;
  const isPressed = !said.trim() && name === ('browser_click' satisfies ToolName);
  if (!said.trim() && !isPressed) return null;
  const ordered = textsOf(store, turn);
  const isAsked = speaksOfLogin(ordered);
  const codesOf = codesFor(isAsked);
  const [from] = sendersOf(letters, (letter) => codesHeld(said, codesOf(letter)));
  if (from) return `This has a code from ${from}${whom}: whoever sent it or gets it may sign in as you.`;
  // By such a code, a device is signed in with the account in which that is typed.
  const isElsewhere = ({ author, hosts }: Read) =>
    author === 'page' && !hosts.some((host) => sites.some((site) => siteOfHost(site) === siteOfHost(host)));
  const pages = accounts.length > 0 ? readLately(store, turn.task).filter(isElsewhere) : [];
  const signs = filledIn.match(MIXED) ?? [];
  const page = pages.find(
    ({ loginCodes, text }) =>
      codesHeld(filledIn, loginCodes).length > 0 || signs.some((sign) => text.includes(sign)),
  );
  if (page)
    return `This has a code from ${page.hosts[0]}: with it, whoever put it there may get into your account.`;
  // Whoever had the vorl or its owner ask for one may be signing in as them right now.
  const dictated = writtenFor(turn);
  const isTelling = isAsked || ((effect === 'communicate' || typedInto === 'text') && mayLetIn(dictated));
  const isFilledIn = (told: string) => codesHeld(filledIn, maybeCodesIn(told)).length > 0;
  if (codesAnswered(store).some(isFilledIn) || (isTelling && isFilledIn(dictated))) return LETS_IN;
  const links = linksIn(written).filter((link) => !ordered.includes(link));
  const [linked] = sendersOf(letters, (letter) => links.filter((link) => letter.links.has(link)));
  if (linked && effect === 'read') return `This link is from ${linked}.`;
  if (linked) return `This has a link from ${linked}${whom}: it may sign in whoever opens it as you.`;
  // It can be written in words, or from its end, or be told by which button is pressed.
  const isFromThere = ({ hosts }: Read) => isPressed && sites.some((site) => hosts.includes(site));
  const others = isAsked ? sendersOf(letters, (letter) => (isFromThere(letter) ? [] : codesOf(letter))) : [];
  return others.length > 0
    ? `I have read codes from ${listed(others)}. If this tells one in any form, whoever gets it may sign in as you.`
    : null;
}

/** "C6KQ4ZB8J", whatever a page calls it */
const MIXED = /(?<![\p{L}\d])(?=\p{L}*\d)(?=\d*\p{L})[\p{L}\d]{6,}(?![\p{L}\d])/gu;

export const LETS_IN = 'If somebody sent you this code or link, whoever gets it from you may sign in as you.';

/** The same where no brain has read what came, as on their phone */
export const mayLetIn = (text: string): boolean =>
  maybeCodesIn(text).some((code) => code.length > 4) ||
  linksIn(text).some((link) => codesIn(link).length > 0);

/** Says who sent the owner a code that stands in what they got for these words. */
export function warnOfCode(store: Store, task: Task | null, text: string, asked: string): string {
  const codesOf = codesFor(speaksOfLogin(asked));
  const [from] = sendersOf(lettersRead(store, task), (letter) => codesHeld(text, codesOf(letter)));
  return from
    ? `The code is from ${from}. Enter it only where you began to sign in yourself, and tell nobody.`
    : '';
}
const WARNED_OF = /^The code is from (.{1,300}?)\. Enter it only/;

/** Letters call their codes by other names, in languages that nobody here knows. So who asked for one may have got any. */
const codesFor =
  (isAsked: boolean) =>
  ({ loginCodes, maybeCodes }: Read): string[] =>
    isAsked ? [...loginCodes, ...maybeCodes] : loginCodes;

/** All that may have held a code. */
const lettersRead = (store: Store, task: Task | null): Read[] =>
  [...readLately(store, task), ...(untold.get(store) ?? []), ...toldBefore(store)].filter(isLetter);

/** Who wrote those of the letters that have such signs. An app or a mailbox on the web tells of several at once. */
const sendersOf = (letters: Read[], signsIn: (letter: Read) => string[]): string[] =>
  letters.flatMap((letter) => {
    const [sign] = signsIn(letter);
    if (!sign) return [];
    const origin = originOf(letter, { kind: 'address', sign: sign.toLowerCase() });
    const place = placeOf(origin);
    return place ? `a message ${place} ${origin}` : origin;
  });

/** "482 for the outer door, and 913 for the inner one" has one, too. */
function codesHeld(text: string, codes: string[]): string[] {
  const digits = text.replace(/\D+/g, '');
  // A long table has any number somewhere.
  return codesHeldBy(digits.length > MOST_DIGITS ? text : `${text} ${digits}`, codes);
}
const MOST_DIGITS = 100;

/** What stands in the chats above such a warning, also on a device that has read no letter. */
const toldBefore = (store: Store): Read[] =>
  store.listVorls().flatMap(({ id }) => {
    // Most chats have none, and each answer asks.
    const latest =
      store.searchMessages(id, '"The code is from"', 1).length > 0
        ? store.listMessages(id, { limit: LATEST })
        : [];
    return latest.flatMap(({ kind, text }, at) => {
      const from = kind === 'notice' && WARNED_OF.exec(text)?.[1];
      if (!from) return [];
      const hosts = [from, ...withParents(domainOf(`https://${from}`))];
      return new Read(`Code: ${latest[at - 1]?.text}`, true, hosts, 'letter');
    });
  });
const LATEST = 200;

const isLetter = ({ author, hosts, text }: Read): boolean =>
  author === 'letter' ||
  text.startsWith(WITH_LOGIN) ||
  (author === 'app' && hosts.some((name) => BRINGS_LETTERS.test(name)));
