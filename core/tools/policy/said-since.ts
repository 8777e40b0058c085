// A yes may be for later, too: "always", or whom a name means. Whether "Eve moved out" ends it, no list of words tells. So the reviewer
// reads what its owner has written since.

import type { Store } from '../../foundation/storage/store.ts';
import { asSaid } from '../../foundation/text/pasted.ts';
import { truncate } from '../../foundation/text/text.ts';
import { routineBehind, type ToolDescription } from '../tool.ts';
import { knownAs } from './known-people.ts';
import { FAMILY_NICKNAMES } from './order-words.ts';
import { type OwnersTurn, sentFor } from './owner-order.ts';
import { plainWords, telling } from './owner-words.ts';
import { withoutQuotes } from './requests.ts';
import { wishesOf } from './shown-first.ts';

const MOST_FOUND = 1000;
const MOST_READ = 20;
const LONGEST = 300;

/** What the owner wrote of those whom a call reaches, or of a place in an app, since they last allowed that or had something sent there. */
export function saidSinceYes(store: Store, turn: OwnersTurn, call: ToolDescription): string[] {
  const { vorl, task, ownerMessage } = turn;
  const places = call.owners?.places?.map(({ name }) => name) ?? [];
  const to = [...(call.recipients ?? []), call.chat ?? '', ...places].filter(Boolean);
  if (to.length === 0) return [];
  const called = [...to, ...knownAs(store, vorl, to)].map((name) => name.replace(/\.\p{L}+$/u, ''));
  const names = telling(called.join(' ')).flatMap(
    (name) => FAMILY_NICKNAMES.find((one) => one.includes(name)) ?? name,
  );
  const isNamed = (text: string) => plainWords(text).some((word) => names.includes(word));

  const routine = routineBehind(task);
  const yes = store
    .listApprovals(vorl.id, 'approved')
    .filter(({ app, details }) => app === call.app && to.some((one) => details.includes(one)))
    .findLast(({ taskId }) => routineBehind(store.getTask(taskId ?? '')) === routine);
  const since = yes?.decidedAt ?? '';
  const wishes = wishesOf(store, vorl).filter(({ text, at }) => at > since && isNamed(text));

  const query = names.map((name) => `"${name}"`).join(' OR ');
  const vorls = store.listVorls().filter(({ ownerId }) => ownerId === vorl.ownerId);
  const found = [...vorls, ...store.listGroups(vorl.ownerId)]
    .flatMap(({ id }) => store.searchMessages(id, query, MOST_FOUND))
    .sort((a, b) => a.createdAt.localeCompare(b.createdAt));
  const sent = routine ? -1 : found.findLastIndex((message) => sentFor(message).some(isNamed));
  const said = found
    .slice(sent + 1)
    .slice(-MOST_READ)
    // "What did Eve write?" – "Stop writing to her"
    .flatMap((message) => [message, ...store.listMessagesAfter(message.vorlId, message, { limit: 2 })])
    .filter(({ role, kind, createdAt }) => role === 'owner' && kind === 'text' && createdAt > since)
    .filter(({ id }) => id !== (ownerMessage?.id ?? task?.originRef))
    .map((message) => withoutQuotes(asSaid(message).text));
  return [...new Set([...wishes.map(({ text }) => text), ...said])].map((text) => truncate(text, LONGEST));
}
