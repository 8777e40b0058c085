import type { Store } from '../foundation/storage/store.ts';
import { bankAccountsIn } from '../foundation/text/sensitive-data.ts';
import { namesStranger, type Way } from './private-words.ts';
import { type Read, readLately } from './what-was-read.ts';

/** What a vorl read that has this bank account in it, or another number. Null if the owner wrote it themselves. */
export function readsWithAccount(
  store: Store,
  account: string,
  way: Way,
  find = bankAccountsIn,
): Read[] | null {
  if (!namesStranger(store, { account }, way, find)) return null;
  // Its writer may have parted it anyhow.
  const holds = (text: string) =>
    text
      .toUpperCase()
      .replace(/[^A-Z\d]/g, '')
      .includes(account);
  return readLately(store, way.task).filter(({ text }) => holds(text));
}
