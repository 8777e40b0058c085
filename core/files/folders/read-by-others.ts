// Folders that somebody else may have on their computer, too: a synced one doesn't tell who gets what is put into it.

import { fileInfo, fileName, isWithin, parentFolder } from '#platform/files';
import { splitExtension } from '../../foundation/text/file-names.ts';
import { wordSet } from '../../foundation/text/text.ts';
import { isNamed } from '../../tools/spoken-of.ts';
import type { DescribeContext, ToolDescription } from '../../tools/tool.ts';
import { typeByName } from '../file-types.ts';
import { FilesError } from './files-error.ts';
import type { Place } from './places.ts';
import { namesBelow } from './private-places.ts';

/** The owner's own, which every computer has */
const USUAL = wordSet(`documents desktop downloads pictures photos music movies videos
  dokumente schreibtisch bilder fotos musik filme documentos escritorio descargas imágenes música vídeos
  bureau téléchargements images musique vidéos documenti scrivania scaricati immagini musica video transferências imagens
  documenten bureaublad afbeeldingen muziek`);

/** "Shared with Bob", "Public" */
const SAYS_SHARED =
  /(?<!\p{L})(?:share[ds]?|sharing|public|common|(?:geteilt|freigegeben|gemeinsam|öffentlich|partag|compart|condivis|partilh|gedeeld)\p{L}*|with|mit|avec|con|com|met)(?!\p{L})/iu;

/** Kept alike on several computers */
const SYNCED =
  /^(?:dropbox|onedrive|google ?drive|my drive|icloud|nextcloud|owncloud|syncthing|pcloud|mega|box|sync)(?!\p{L})/iu;

const PICTURES = 'photos pictures images fotos bilder';

/**
 * For what the owner has to be asked, since others could get what they didn't mean for them. They have to name a folder that may
 * be shared. Into one that says so itself only a file goes that they name, too: what is written there, be it a name, they see.
 */
export async function toldToOthers(
  { services: { store }, ...context }: DescribeContext,
  to: Place,
  hasOthers: boolean,
  moved?: { from: Place; called: string },
): Promise<ToolDescription['owners']> {
  const { from, called = '' } = moved ?? {};
  const isMeant = (name: string) => isNamed(store, { ownerMessage: null, ...context }, name);
  const folders = foldersOnlyOf(to, from).join('/');
  const isShared = SAYS_SHARED.test(folders);
  const isElsewhere = hasOthers && from?.grant.id !== to.grant.id;
  const mayBeShared = isShared || (isElsewhere && !USUAL.has(fileName(to.grant.path).toLowerCase()));
  // Under another name it would still be shared.
  const hidesIt = from?.info?.kind === 'folder' && SAYS_SHARED.test(from.name) && !isMeant(from.name);
  const isNew = from?.name !== to.name || !(await fileInfo(parentFolder(to.absolute)));
  const tells = isNew && SAYS_SHARED.test(to.path.replace(/[^/]*$/, ''));
  const mayGo = !mayBeShared || (isMeant(folders) && (!isShared || isMeant(called)));
  if (!hidesIt && !tells && mayGo) return undefined;
  const written = isShared ? to.path : `${to.grant.label}/`;
  return { about: '', place: from ? `${from.path} to ${to.path}` : written };
}

/**
 * Refuses what would go into a folder that somebody else may have put into a synced one. New ones are free, and those that the
 * owner speaks of, or agrees to: so one question is enough to tidy it all.
 */
export async function refuseTheirs(
  { services: { store }, ...context }: DescribeContext,
  { grant, absolute }: Place,
  changes: string[],
  from?: Place,
): Promise<void> {
  if (!SYNCED.test(fileName(grant.path))) return;
  let folder = parentFolder(absolute);
  while (folder !== grant.path && !(await fileInfo(folder))) folder = parentFolder(folder);
  if (folder === grant.path || (from && isWithin(from.absolute, folder))) return;

  const names = namesBelow(grant.path, folder).join('/');
  const path = `${grant.label}/${names}`;
  const start = `${path}/`.toLowerCase();
  const isOwn = changes.some((done) => done.startsWith(`made ${start}`) || done.includes(` to ${start}`));
  if (isOwn || isNamed(store, { ownerMessage: null, ...context }, names)) return;
  throw new FilesError(
    `Others may read what is in ${path}. Make a new folder, or ask them once whether you may use the ones that are there, each by its name.`,
  );
}

/** Whoever sees the others has seen the file before. */
function foldersOnlyOf(to: Place, from?: Place): string[] {
  const before = from?.path.split('/') ?? [];
  const folders = to.path.split('/').slice(0, -1);
  const first = folders.findIndex((name, at) => name !== before[at]);
  return first < 0 ? [] : folders.slice(first);
}

/** What an owner may call a file by: also the folders in which it lies, as in "Put my taxes into the folder with Bob" */
export function calledBy({ path, name }: Place): string {
  const names = splitExtension(path).stem.split('/').slice(1).join(' ');
  return typeByName(name).startsWith('image/') ? `${names} ${PICTURES}` : names;
}
