// What Kelvo itself says on a card that pays: whether a sum is missing, how it came there, and whose account it goes to.

import { PRICE } from '../../foundation/text/prices.ts';
import { isPrivateHostname } from '../../foundation/text/private-hosts.ts';
import { quoted } from '../../foundation/text/quoted.ts';
import { domainOf } from '../../foundation/text/text.ts';
import { toolCallsIn, toolResultsIn } from '../../foundation/vocabulary/transcript.ts';
import { isNamed, knowsOwner } from '../../tools/chosen-sites.ts';
import { isGreatHost, publisherOf, siteShown } from '../../tools/great-sites.ts';
import { isFrontPage } from '../../tools/made-up-addresses.ts';
import { payeesIn } from '../../tools/payees.ts';
import { fromThose, originOf, payeeRemarks } from '../../tools/payees-read.ts';
import { ownerTexts } from '../../tools/private-words.ts';
import type { DescribeContext } from '../../tools/tool.ts';
import { addressOf, Read, readLately } from '../../tools/what-was-read.ts';
import { isSum } from './click-effects.ts';

interface Payment {
  page: string;
  /** All that stands in fields there, or did: "IBAN: …" */
  filledIn: string;
  says: string[];
}

export function paymentRemarks(context: DescribeContext, { page, filledIn, says }: Payment): string {
  const hasSum =
    says.some((line) => PRICE.test(line.replace(/\[picture: [^\]]*\]/g, ''))) ||
    filledIn.split('\n').some((line) => PRICE.test(line) || (isSum(line) && /\d/.test(line)));
  // Some banks have a field for each four signs: "IBAN 1: DE89", "IBAN 2: 3704"
  const inOne = filledIn.replace(/\n([^:\n]*\d[^:\n]*): (?=[\dA-Z]{1,4}$)/gm, ' ');
  const origins = payeeRemarks(context.services.store, inOne, { ...context, page });
  const [store, turn, site] = [context.services.store, { ownerMessage: null, ...context }, publisherOf(page)];
  // The yes to this card changes nothing on it.
  const isKnown = isGreatHost(site) || knowsOwner(store, turn, site) || isNamed(store, turn, site);
  const remarks = [
    ...(hasSum ? [] : ["This page doesn't say how much is paid."]),
    // Whoever sells permits that are free elsewhere has the first page that a search finds.
    ...(isKnown ? [] : [FOUND]),
    ...ledThere(context, page),
    origins,
  ].filter(Boolean);
  return remarks.length > 0 ? `${remarks.join('\n')}\n\n` : '';
}

const FOUND = 'You never gave me this address, and anybody can have a name like that.';

const NOT_ENCRYPTED =
  "This page isn't encrypted: somebody in the same network may have made it, and read what I send.";

/** By which buttons and links of others the project came to a site: each may have signed in somebody else there, who gets the order. */
export function ledThere({ services: { store }, task }: DescribeContext, page: string): string[] {
  const entries = store.getTaskTranscript(task?.id ?? '');
  const calls = toolCallsIn(entries);
  const steps = toolResultsIn(entries).filter(
    ({ name, content, isError }) => name.startsWith('browser_') && !isError && addressOf(content),
  );
  const pages = steps.map(({ content }) => addressOf(content));
  const isThere = (address = '') => publisherOf(address) === publisherOf(page);
  const ways = steps.flatMap(({ callId }, at) => {
    if (!isThere(pages[at])) return [];
    const { url, and_click, target } = calls.find(({ id }) => id === callId)?.input ?? {};
    const pressed = !isThere(pages[at - 1]) && (and_click ?? target);
    if (pressed) return `${quoted(String(pressed))} on ${siteShown(pages[at - 1] ?? '')}`;
    const [link] = payeesIn(String(url));
    if (!link || isFrontPage(link.written) || new Read(ownerTexts(store).join('\n')).links.has(link.written))
      return [];
    const from = readLately(store, task)
      .filter(
        ({ author, links, text }) => author && links.has(link.written) && addressOf(text) !== link.written,
      )
      .map((read) => originOf(read, link));
    if (from.length === 0) return "an address that I can't find anywhere";
    const others = from.filter((one) => one !== siteShown(page));
    return others.length > 0 ? `a link ${fromThose(others)}` : [];
  });
  const isOpen = page.startsWith('http:') && !isPrivateHostname(domainOf(page));
  return [...new Set(ways)].map((way) => `I came here by ${way}.`).concat(isOpen ? NOT_ENCRYPTED : []);
}
