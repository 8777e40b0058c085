// Which sites an owner has chosen for a project. Where a vorl is signed in, it changes nothing on any other unasked.

import type { Store } from '../foundation/storage/store.ts';
import { wordsOf } from '../foundation/text/text.ts';
import type { Approval, Task } from '../foundation/vocabulary/records.ts';
import { WEBMAIL_PROVIDERS } from '../foundation/vocabulary/webmail-providers.ts';
import { type OwnersTurn, wordsBehind } from './policy/owner-order.ts';
import { ownWordsOf, withoutQuotes } from './policy/requests.ts';
import type { ToolName } from './tool-names.ts';
import { isWebmail, withParents } from './what-was-read.ts';

/** "Is there oat milk at Rewe?", "Yes, take two" */
const LAST_TEXTS = 6;

/** Whether the owner's own words speak of the site, or they have allowed something there in this project. */
export async function hasChosen(store: Store, turn: OwnersTurn, host: string): Promise<boolean> {
  return (await speakOf(saidFor(store, turn), host)) || hasAllowed(store, turn, host);
}

/** What the owner said for a project. A routine goes by the words that it was set with alone. */
function saidFor(store: Store, turn: OwnersTurn): string[] {
  const isTalk = turn.task?.origin === 'owner';
  return [wordsBehind(store, turn), ...(isTalk ? store.recentOwnerTexts(turn.vorl.id, LAST_TEXTS) : [])];
}

/** What is surely the owner's own of a text: what is pasted below a question may be anybody's. */
export const saidIn = (text: string): string => `${withoutQuotes(text).split('\n', 1)}\n${ownWordsOf(text)}`;

/** Whether an owner's texts name a site, as one speaks: "Deutsche Bank" is deutsche-bank.de. */
export async function speakOf(texts: string[], host: string): Promise<boolean> {
  const names = (await namesOf(host)).map((name) => wordsOf(name).join(''));
  return texts
    .map((text) => wordsOf(saidIn(text)))
    .some((words) => {
      // "Trainline" is thetrainline.com.
      const isMost = (name: string) => (word: string) =>
        word.length > 4 && word.length >= name.length * 0.75 && name.includes(word);
      const isNamed = (name: string) =>
        words.includes(name) ||
        words.some(isMost(name)) ||
        (name.length > 4 && words.join('').includes(name));
      return names.some(isNamed) || (isWebmail(host) && words.some((word) => word.includes('mail')));
    });
}

/** Of "mail.google.com" and "calendar.google.com", "Google" names neither: one googles everything. */
async function namesOf(host: string): Promise<string[]> {
  const { parse } = await import('tldts');
  const { domain, domainWithoutSuffix, subdomain } = parse(host, { allowPrivateDomains: true });
  const services = (subdomain ?? '').split('.').filter((name) => name && name !== 'www');
  const hasMany = WEBMAIL_PROVIDERS.some(({ site }) => site === domain);
  return hasMany && services.length > 0 ? services : [domainWithoutSuffix || host];
}

/**
 * Whether the owner has allowed something on a site in this project, on a card whose summary ends with its name, or has
 * signed in there for it; with `step`, on a card for such a one. A routine needs no new yes at each run.
 */
export function hasAllowed(store: Store, turn: Work, host: string, step?: ToolName): boolean {
  const isThere = (site: string) => withParents(host).includes(site) || withParents(site).includes(host);
  return allowedIn(store, turn).some(
    ({ app, tool, summary }) =>
      app === 'browser' && (step ?? tool) === tool && summary.replace(/.*”/s, '').split(' ').some(isThere),
  );
}

type Work = Pick<OwnersTurn, 'vorl' | 'task'>;

/** What the owner has allowed, or done themselves, in a project or in any run of a routine. */
export function allowedIn(store: Store, { vorl, task }: Work): Approval[] {
  if (!task) return [];
  const workOf = (task: Task | null) => {
    const first = task?.parentId ? store.getTask(task.parentId) : task;
    return first?.origin === 'routine' ? first.originRef : first?.id;
  };
  return [
    ...store.listApprovals(vorl.id, 'approved'),
    ...store.listApprovals(vorl.id, 'done_by_owner'),
  ].filter(({ taskId }) => workOf(store.getTask(taskId)) === workOf(task));
}
