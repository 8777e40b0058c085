// Login codes come by mail. A brain that was asked for none reads the letters around them, and not the codes themselves.

import type { Store } from '../foundation/storage/store.ts';
import { codesHeldBy } from '../foundation/text/codes.ts';
import { speaksOfLogin, withoutCodes } from '../foundation/text/left-out-codes.ts';
import { domainOf } from '../foundation/text/text.ts';
import type { ModelToolCall, Task, ToolCallResult } from '../foundation/vocabulary/records.ts';
import { originOf } from './payees-read.ts';
import type { OwnersTurn } from './policy/owner-order.ts';
import { saidFor } from './policy/owners-say.ts';
import { textsIn } from './private-words.ts';
import type { ToolDescription } from './tool.ts';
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
  const isAsked = saidFor(store, turn).now.some(({ text, offer }) => speaksOfLogin(`${text} ${offer}`));
  const told = isAsked ? content : withoutCodes(content);
  if (told !== content) noteUntold(store, reads);
  return told;
}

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
  { task }: OwnersTurn,
  { name, input }: ModelToolCall,
  { pin, alsoTold = [], recipients, chat, pageSays, details }: ToolDescription,
): string | null {
  const pages = [input.url, name.startsWith('browser_') && pin, ...alsoTold];
  const sites = pages.map((page) => domainOf(String(page))).filter(Boolean);
  const to = recipients ?? (chat === undefined ? (appBehind(name) ?? sites) : [chat]);
  // What stands in the fields of a page, without their names: a code may have a field for each digit.
  const filledIn = pageSays && details?.replace(/^[^:\n]*: /gm, '');
  const from = senderOfCode(store, task, [...textsIn(input), filledIn].join('\n'), to);
  const whom = to.length > 0 ? `, and goes to ${to.join(', ')}` : '';
  return from && `This has a code from ${from}${whom}: whoever sent it or gets it may sign in as you.`;
}

/** Who sent the owner a code that stands in a text, unless that only goes back there. */
export function senderOfCode(
  store: Store,
  task: Task | null,
  text: string,
  to: string[] = [],
): string | null {
  const isTheirs = ({ hosts }: Read) =>
    to.length > 0 && to.every((one) => hosts.flatMap(withParents).includes(one));
  for (const read of [...readLately(store, task), ...(untold.get(store) ?? []), ...toldBefore(store)]) {
    const [code] = isLetter(read) && !isTheirs(read) ? codesHeldBy(text, read.loginCodes) : [];
    if (code) return originOf(read, { kind: 'address', sign: code.toLowerCase() });
  }
  return null;
}

/** Below what chats have told, also on another device, a line says whose code that was. */
const toldBefore = (store: Store): Read[] =>
  store.listVorls().flatMap(({ id }) =>
    store.listMessages(id, { limit: LATEST }).flatMap(({ kind, text }, at, chat) => {
      const from = kind === 'notice' && TOLD_FROM.exec(text)?.[1];
      const hosts = from ? [from, ...withParents(domainOf(`https://${from}`))] : [];
      return from ? new Read(`Code: ${chat[at - 1]?.text}`, true, hosts, 'letter') : [];
    }),
  );
const LATEST = 200;
/** As `warnOfAccounts` writes it */
const TOLD_FROM = /^The code is from (.{1,300}?)\. Enter it only/;

const isLetter = ({ author, hosts, text }: Read): boolean =>
  author === 'letter' ||
  text.startsWith(WITH_LOGIN) ||
  (author === 'app' && hosts.some((name) => BRINGS_LETTERS.test(name)));
