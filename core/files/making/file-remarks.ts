// What a card says of a file that a vorl writes. What is allowed there is written as it stands, and nobody looks at it again: so this
// names whoever could hear what is in it.

import { siteOf } from '../../foundation/text/sites.ts';
import { isEverybodys, sitesShown } from '../../tools/made-up-addresses.ts';
import { listed } from '../../tools/payees-read.ts';
import { namesStranger } from '../../tools/private-words.ts';
import type { DescribeContext } from '../../tools/tool.ts';
import { addressesFetched, addressesLoaded, filesLoaded, linksWritten } from './addresses.ts';
import { isMadeUp } from './made-file.ts';
import { calledIn, guestsIn, reachesOut } from './once-opened.ts';

/** What the card for a file says that `reachesOut`; "" for any other. */
export function whomItReaches(name: string, text: string): string {
  if (!reachesOut(name, text)) return '';
  const sites = [...new Set(addressesFetched(text).map(sitesShown))].filter(Boolean);
  const named = sites.length > 0 ? `, and names ${sites.join(', ')}` : '';
  return `which can tell any site what is in it once you open it${named}`;
}

interface Written {
  text: string;
  /** What stood there before, and the lines of the text that didn't */
  was?: string | undefined;
  fresh?: string | undefined;
}

/** What a card says first of what is new in a file, or all of it. */
export function remarksOn(name: string, written: Written, context: DescribeContext): string[] {
  const { text, was = '', fresh = text } = written;
  const added = (find: (text: string, name: string) => string[]) => {
    const before = new Set(find(was, name));
    return [...new Set(find(text, name))].filter((one) => !before.has(one));
  };
  const called = calledIn(name, fresh);
  const isMade = isMadeUp(context);
  // Else the line above says so.
  const loaded = reachesOut(name, text) ? [] : added(addressesLoaded).filter((link) => !isEverybodys(link));
  const beside = added(filesLoaded);
  const sites = new Set(loaded.map(siteOf));
  const links = added(linksWritten).filter((link) => !sites.has(siteOf(link)) && isMade(link));
  const guests = added(guestsIn).filter((guest) => namesStranger(context.services.store, { guest }, context));
  return [
    called &&
      `I don't know what “${called}” in a formula there does. It could tell others what is in the table.`,
    loaded.length > 0 &&
      `Once you open it, this can tell ${listed(loaded.map(sitesShown))} that you did, and maybe what is in it.`,
    beside.length > 0 &&
      'Once you open it, this takes on a style or a drawing from beside it, which can tell any site what is in it.',
    links.length > 0 &&
      `I can't tell where this is from, and it can tell its site something private: ${listed(links)}`,
    guests.length > 0 && `A calendar may write to ${listed(guests)}.`,
  ].filter((remark) => typeof remark === 'string');
}
