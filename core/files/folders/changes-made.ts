// What a vorl has lately made and moved in the shared folders. It is kept apart from what is told of that, where a name could
// pass for anything.

import { fileName } from '#platform/files';
import { type Clock, DAY_MS, isRecent } from '../../foundation/clock.ts';
import { ROW_KEYS } from '../../foundation/storage/row-keys.ts';
import type { Store } from '../../foundation/storage/store.ts';
import type { Place } from './places.ts';

export interface Change {
  at: string;
  /** Where it lay before, if it was moved. */
  from?: string;
  to: string;
  /** Those that were made on the way. */
  folders: string[];
}

interface Needs {
  store: Store;
  clock: Clock;
}

const MOST = 5000;

const allMade = (store: Store, vorlId: string): Change[] => store.getKvList(ROW_KEYS.filesChanged + vorlId);

export const changesMade = ({ store, clock }: Needs, vorlId: string): Change[] =>
  allMade(store, vorlId).filter(({ at }) => isRecent(DAY_MS, at, clock.now()));

/** Whether any vorl has ever given a file that name, in whatever folder: it may have written what is in it. */
export function isVorls(store: Store, { absolute }: Pick<Place, 'absolute'>): boolean {
  const name = `/${fileName(absolute)}`.normalize().toLowerCase();
  return store
    .listVorls()
    .some(({ id }) => allMade(store, id).some(({ to }) => to.normalize().endsWith(name)));
}

/** All paths as the vorl writes them */
export function noteChange(needs: Needs, vorlId: string, change: Omit<Change, 'at'>): void {
  const { from, to, folders } = change;
  const made = {
    at: needs.clock.now().toISOString(),
    from: from?.toLowerCase(),
    to: to.toLowerCase(),
    folders: folders.map((folder) => folder.toLowerCase()),
  };
  needs.store.setKvJson(ROW_KEYS.filesChanged + vorlId, [...allMade(needs.store, vorlId), made].slice(-MOST));
}

/** Whether it moved away what was there: another file in its place replaces it. */
export const wasLeft = (place: Place, changes: Change[]): boolean =>
  waysTo(place).some((path) => changes.some(({ from }) => from === path));

export const wasMade = (folder: string, changes: Change[]): boolean =>
  changes.some(({ folders }) => folders.includes(folder.toLowerCase()));

/** The path with those of all folders above */
function waysTo({ path }: Pick<Place, 'path'>): string[] {
  const names = path.toLowerCase().split('/');
  return names.map((_, at) => names.slice(0, at + 1).join('/'));
}
