import type { Store } from '../../foundation/storage/store.ts';
import type { Vorl } from '../../foundation/vocabulary/records.ts';
import { notePeople } from './known-people.ts';

/** The vorl has written to these for its owner, who said yes to the card: an address or a chat by each name. */
export const hasMet = (store: Store, vorl: Vorl, people: Record<string, string>, since?: string): void =>
  notePeople(
    store,
    vorl,
    Object.entries(people).map(([name, to]) => ({
      name,
      to,
      isChat: !to.includes('@'),
      ...(since && { since }),
    })),
  );
