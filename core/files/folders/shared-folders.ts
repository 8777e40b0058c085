/*
 * Keeps the grants that let a vorl read, or read and write, chosen folders, and looks up, lists,
 * searches and opens what lies under them. A grant is checked and labelled first, then stored
 * together with its activity line through one shared helper. Paths from a vorl are resolved
 * against the grants as they stand at that moment, so the class holds nothing but its options and
 * the store remains the one record of what is shared. For changes to files it only hands back an
 * approved place; the change itself is left to the caller.
 */
import { fileName, isLink, isWithin, openFile, realPath, resolvePath } from '#platform/files';
import { codeFolder, homeFolder } from '#platform/system';
import type { Clock } from '../../foundation/clock.ts';
import { newId } from '../../foundation/identifiers.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { collapseSpaces, firstChars, wordsOf } from '../../foundation/text/text.ts';
import type { ActivityType } from '../../foundation/vocabulary/activity.ts';
import type { FolderAccess, FolderGrant } from '../../foundation/vocabulary/records.ts';
import type { Writing } from '../../foundation/writing.ts';
import { typeByName } from '../file-types.ts';
import { FilesError, onDisk } from './files-error.ts';
import { type Entry, entriesOf, fileAt, infoOf, locate, type Place } from './places.ts';
import { refuseOverlap, shareableFolder } from './shareable.ts';

const USUAL_FOLDERS = ['Documents', 'Desktop', 'Downloads', 'Pictures'];

/** A search ends after so many finds, or after looking at so many names. One folder of photos doesn't use them up. */
const SEARCH = { finds: 50, names: 50_000, countedOfOneFolder: 5000 };

export interface SharedFoldersOptions {
  store: Store;
  clock: Clock;
  config: { dataDir: string };
  writing: Pick<Writing, 'requireVorl' | 'recordActivity'>;
}

export interface FolderSuggestion {
  label: string;
  path: string;
}

/**
 * Here path is the vorl's view, beginning with the grant's label, while absolute is where the file
 * lies on disk.
 */
export interface FileFacts {
  path: string;
  name: string;
  bytes: number;
  type: string;
  modifiedMs: number;
  absolute: string;
}

/** What a vorl may do in a shared folder, in words. */
export function accessWords(access: FolderAccess): string {
  return access === 'readwrite' ? 'read and write' : 'read';
}

/** The folders of this computer that the owner shares with their vorls, and the files in them. */
export class SharedFolders {
  readonly #needs: SharedFoldersOptions;

  constructor(options: SharedFoldersOptions) {
    this.#needs = options;
  }

  grants(vorlId: string): FolderGrant[] {
    return this.#needs.store.listFolderGrants(vorlId);
  }

  /** The usual folders that are there and could be shared next. */
  async suggestions(vorlId: string): Promise<FolderSuggestion[]> {
    const home = homeFolder();
    if (!home) return [];
    // A folder that is refused rejects only its own promise, so the others are still offered, in
    // the order of USUAL_FOLDERS.
    const tried = await Promise.allSettled(
      USUAL_FOLDERS.map(async (label) => {
        const path = await shareableFolder(resolvePath(home, label), this.#needs.config.dataDir);
        // This throws inside the async callback, so a folder that overlaps an existing grant
        // becomes a rejection and drops out below.
        refuseOverlap(path, this.grants(vorlId));
        return { label, path };
      }),
    );
    return tried.flatMap((each) => (each.status === 'fulfilled' ? [each.value] : []));
  }

  async addGrant(vorlId: string, typedPath: string, wanted = 'read'): Promise<FolderGrant> {
    const { store, clock, config } = this.#needs;
    const access = checkedAccess(wanted);
    const path = await shareableFolder(typedPath, config.dataDir);
    // Read after the await on purpose: from here to the insert nothing is awaited, so two calls at
    // once can't both pass the overlap check or take the same label.
    const grants = this.grants(vorlId);
    refuseOverlap(path, grants);
    const label = freeLabel(path, grants);
    const grant = { id: newId('fld'), vorlId, path, label, access, createdAt: clock.now().toISOString() };
    const told = (name: string) => `You shared the folder ${label} with ${name} (${accessWords(access)}).`;
    this.#change(vorlId, 'folder_shared', told, () => store.insertFolderGrant(grant));
    return grant;
  }

  setGrantAccess(vorlId: string, grantId: string, wanted: string): FolderGrant {
    // Throws unless the grant belongs to this vorl, so a grant id alone is not enough to change
    // it.
    const grant = this.#grant(vorlId, grantId);
    const access = checkedAccess(wanted);
    const told = (name: string) => `${name} may now ${accessWords(access)} in ${grant.label}.`;
    this.#change(vorlId, 'folder_changed', told, () => this.#needs.store.setFolderAccess(grantId, access));
    // The store isn't read again; the answer is the earlier grant with its access replaced.
    return { ...grant, access };
  }

  removeGrant(vorlId: string, grantId: string): void {
    // The label has to be read before the grant is deleted, as the activity line still names it.
    const { label } = this.#grant(vorlId, grantId);
    const told = (name: string) => `You stopped sharing the folder ${label} with ${name}.`;
    this.#change(vorlId, 'folder_unshared', told, () => this.#needs.store.deleteFolderGrant(grantId));
  }

  async fileInfo(vorlId: string, path: string): Promise<FileFacts> {
    return factsOf(await this.#locate(vorlId, path));
  }

  /** The body has no more bytes than the facts say, even of a file that grows. */
  async openRead(vorlId: string, path: string): Promise<FileFacts & { body: ReadableStream<Uint8Array> }> {
    // The facts supply the path to open. Their size may be out of date by then, so the opened
    // file's own size replaces it in the result.
    const facts = await this.fileInfo(vorlId, path);
    const file = await onDisk(facts.path, () => openFile(facts.absolute));
    try {
      // A link may have been put in its way since it was looked at.
      const now = await this.#locate(vorlId, path);
      // Compares the file now at the path with the one already open. If the path was switched
      // between the look-up and the opening, the identities differ and nothing is handed out.
      if (now.info?.identity !== file.info.identity) throw new FilesError(`${facts.path} changed just now.`);
      return { ...facts, bytes: file.info.bytes, body: file.stream() };
    } catch (error) {
      // On success the file stays open for the stream, so only this failing way closes it.
      await file.close();
      throw error;
    }
  }

  async list(vorlId: string, path: string): Promise<Entry[]> {
    const place = await this.#locate(vorlId, path);
    if (infoOf(place).kind !== 'folder') throw new FilesError(`${place.path} is a file, not a folder.`);
    return entriesOf(place, await this.#dataDir());
  }

  /** What has all these words in its name, the nearest first. */
  async find(
    vorlId: string,
    query: string,
    signal: AbortSignal,
  ): Promise<{ found: Entry[]; isAll: boolean }> {
    // Names are normalized in the same way below, so an é stored as one character matches one
    // stored as e plus an accent.
    const words = wordsOf(query.normalize());
    const dataDir = await this.#dataDir();
    const roots = await Promise.allSettled(
      this.grants(vorlId).map(({ label }) => this.#locate(vorlId, label)),
    );
    const folders: { path: string; absolute: string }[] = roots.flatMap((root) =>
      root.status === 'fulfilled' ? [root.value] : [],
    );
    const found: Entry[] = [];
    // A shared folder that can't be located is skipped, but then the result no longer claims to be
    // complete.
    let isAll = folders.length === roots.length;
    let seen = 0;
    // The list grows while it is walked: subfolders join the end, so all shared folders are read
    // before anything deeper.
    for (const folder of folders) {
      if (seen >= SEARCH.names || signal.aborted) return { found, isAll: false };
      const entries = await entriesOf(folder, dataDir).catch(() => null);
      if (!entries) isAll = false;
      // A folder of 20,000 photos counts as 5000, so it takes ten that large to use up the 50,000.
      // The limit is tested only between folders, so a folder once begun is gone through unless
      // the finds run out.
      seen += Math.min(entries?.length ?? 0, SEARCH.countedOfOneFolder);
      for (const entry of entries ?? []) {
        if (entry.isFolder) folders.push(entry);
        const name = entry.name.normalize().toLowerCase();
        if (words.every((word) => name.includes(word))) found.push(entry);
        // Stops at the 50th find and reports isAll as false, even if there happened to be no more.
        if (found.length === SEARCH.finds) return { found, isAll: false };
      }
    }
    return { found, isAll };
  }

  /** A place where this vorl may make, replace, move or remove something. */
  async changeable(vorlId: string, path: string): Promise<Place> {
    const place = await this.#locate(vorlId, path);
    const { grant, absolute } = place;
    if (grant.access !== 'readwrite') {
      throw new FilesError(
        `${grant.label} is shared for reading only. They can change that in your settings.`,
      );
    }
    if (absolute === grant.path || isWithin(await this.#dataDir(), absolute)) {
      throw new FilesError(`The folder ${place.path} itself can't be changed.`);
    }
    // A new file is written unasked, and there Kelvo might run it.
    if (isWithin(absolute, codeFolder) || isWithin(codeFolder, absolute)) {
      throw new FilesError(`${place.path} is or holds a part of Kelvo itself, so it's left alone.`);
    }
    // The owner would be asked about the link, and lose what it points at.
    if (await isLink(resolvePath(grant.path, ...place.path.split('/').slice(1)))) {
      // The test swaps the label at the front of place.path for the grant's folder:
      // Documents/a/b.txt is checked as a/b.txt under grant.path.
      throw new FilesError(`${place.path} is a link to something else, so it's left alone.`);
    }
    return place;
  }

  async #locate(vorlId: string, path: string): Promise<Place> {
    return locate(this.grants(vorlId), await this.#dataDir(), path);
  }

  async #dataDir(): Promise<string> {
    const { dataDir } = this.#needs.config;
    // Falls back to the configured path, made absolute, when no real path is found.
    return (await realPath(dataDir)) ?? resolvePath(dataDir);
  }

  #grant(vorlId: string, grantId: string): FolderGrant {
    const grant = this.#needs.store.getFolderGrant(grantId);
    // An unknown id gives undefined here, so it fails with the same error as another vorl's grant.
    if (grant?.vorlId !== vorlId) throw new FilesError("That folder isn't shared with this vorl.", 'missing');
    return grant;
  }

  /** Writes a change together with its line on the activity page. */
  #change(vorlId: string, type: ActivityType, told: (vorlName: string) => string, write: () => void): void {
    const { store, writing } = this.#needs;
    // Comes before the transaction, so if this throws, nothing has been written.
    const { name } = writing.requireVorl(vorlId);
    store.transaction(() => {
      // Nothing awaits write, so it must finish its work synchronously to stay inside the
      // transaction.
      write();
      writing.recordActivity(vorlId, null, type, told(name));
    });
  }
}

function checkedAccess(access: string): FolderAccess {
  if (access === 'read' || access === 'readwrite') return access;
  throw new FilesError('Choose read, or read and write.');
}

/** "Documents", or "Documents 2" beside another of that name. */
function freeLabel(path: string, grants: FolderGrant[]): string {
  // Trimmed again after the cut, which may leave a space at the end. A name with nothing left
  // becomes Drive.
  const name = firstChars(collapseSpaces(fileName(path).replace(/[\\:,]/g, ' ')), 60).trim() || 'Drive';
  const taken = new Set(grants.map(({ label }) => label.toLowerCase()));
  let label = name;
  // Case is ignored: with "documents" and "Documents 2" taken, the result is "Documents 3". Labels
  // must differ because a vorl's paths begin with them.
  for (let count = 2; taken.has(label.toLowerCase()); count++) label = `${name} ${count}`;
  return label;
}

function factsOf(place: Place): FileFacts {
  const { bytes, modifiedMs } = fileAt(place);
  const { path, name, absolute } = place;
  // The type is judged by the name alone; the content isn't read.
  return { path, name, bytes, type: typeByName(name), modifiedMs, absolute };
}
