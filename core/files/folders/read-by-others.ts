// Folders that somebody else may have on their computer, too: none tells who gets what is put into it.

import { fileInfo, fileName, isWithin, parentFolder } from '#platform/files';
import { splitExtension } from '../../foundation/text/file-names.ts';
import { wordSet } from '../../foundation/text/text.ts';
import type { FolderGrant } from '../../foundation/vocabulary/records.ts';
import { isNamed, thingsIn } from '../../tools/spoken-of.ts';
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

const PICTURES = 'photos pictures images fotos bilder';

interface Going {
  /** All that the vorl may read or change. */
  grants: FolderGrant[];
  /** What it has done there lately. */
  changes: string[];
  /** What is moved, and what its owner may call it. */
  from?: Place;
  called?: string;
}

/**
 * Into a folder that was there before, nothing goes unless the owner speaks of it: whoever shares it with them reads that, and
 * its name needn't say so. One that does say so gets only a file that they name, too. What is written there, be it a name, they
 * see: so this answers what to ask them. All other folders are refused, and one question is then enough to tidy it all.
 */
export async function toldToOthers(
  { services: { store }, ...context }: DescribeContext,
  to: Place,
  { grants, changes, from, called = '' }: Going,
): Promise<ToolDescription['owners']> {
  const isMeant = (name: string) => isNamed(store, { ownerMessage: null, ...context }, name);
  const folders = foldersOnlyOf(to, from).join('/');
  const isShared = SAYS_SHARED.test(folders);
  // Under another name it would still be shared.
  const hidesIt = from?.info?.kind === 'folder' && SAYS_SHARED.test(from.name) && !isMeant(from.name);
  const isNew = from?.name !== to.name || !(await fileInfo(parentFolder(to.absolute)));
  const tells = isNew && SAYS_SHARED.test(to.path.replace(/[^/]*$/, ''));
  if (hidesIt || tells || (isShared && !(isMeant(folders) && isMeant(called))))
    return { about: '', place: from ? `${from.path} to ${to.path}` : to.path };

  const folder = await folderThere(to);
  if (to.info || (from && isWithin(from.absolute, folder))) return undefined;
  const isTop = folder === to.grant.path;
  if (isTop && (grants.length === 1 || USUAL.has(fileName(folder).toLowerCase()))) return undefined;
  const path = [to.grant.label, ...namesBelow(to.grant.path, folder)].join('/');
  const start = `${path}/`.toLowerCase();
  const isOwn =
    !isTop && changes.some((done) => done.startsWith(`made ${start}`) || done.includes(` to ${start}`));
  // "Tidy my documents" doesn't speak of "Documents/Documents for Eve".
  const name = isTop
    ? path
    : thingsIn(path)
        .filter((word) => !thingsIn(to.grant.label).includes(word))
        .join(' ');
  if (isOwn || isMeant(name)) return undefined;
  throw new FilesError(
    `Others may read what is in ${path}. Make a new folder, or ask them once whether you may use the ones that are there, each by its name.`,
  );
}

/** The nearest folder above that isn't new */
async function folderThere({ grant, absolute }: Place): Promise<string> {
  let folder = parentFolder(absolute);
  while (folder !== grant.path && !(await fileInfo(folder))) folder = parentFolder(folder);
  return folder;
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
