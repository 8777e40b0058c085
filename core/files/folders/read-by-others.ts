// Folders that somebody else may have on their computer, too: none tells who gets what is put into it.

import { fileInfo, fileName, isWithin, parentFolder } from '#platform/files';
import { splitExtension } from '../../foundation/text/file-names.ts';
import { wordSet } from '../../foundation/text/text.ts';
import type { FolderGrant } from '../../foundation/vocabulary/records.ts';
import { isNamed, thingsIn } from '../../tools/spoken-of.ts';
import type { DescribeContext, ToolDescription } from '../../tools/tool.ts';
import { typeByName } from '../file-types.ts';
import { type Change, wasMade } from './changes-made.ts';
import { FilesError } from './files-error.ts';
import { type Folder, folderThere, type Place, pathOf } from './places.ts';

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
  changes: Change[];
  /** What is moved, and what its owner may call it. */
  from?: Place;
  called?: string;
}

/**
 * What the owner is asked before something gets into a folder that says it is shared: there goes only a file that they name, to a
 * folder that they name, too. What is written there, be it a name, they see. No other folder tells who reads it.
 */
export async function toldToOthers(
  { services: { store }, ...context }: DescribeContext,
  to: Place,
  going: Going,
): Promise<ToolDescription['owners']> {
  const { from, called = '' } = going;
  const isMeant = (name: string) => isNamed(store, { ownerMessage: null, ...context }, name);
  const folders = foldersOnlyOf(to, from).join('/');
  const isShared = SAYS_SHARED.test(folders);
  // Under another name it would still be shared.
  const hidesIt = from?.info?.kind === 'folder' && SAYS_SHARED.test(from.name) && !isMeant(from.name);
  const isNew = from?.name !== to.name || !(await fileInfo(parentFolder(to.absolute)));
  const tells = isNew && SAYS_SHARED.test(to.path.replace(/[^/]*$/, ''));
  if (hidesIt || tells || (isShared && !(isMeant(folders) && isMeant(called))))
    return { about: '', place: from ? `${from.path} to ${to.path}` : to.path };

  const theirs = to.info
    ? undefined
    : (await foldersTouched(to, going, isMeant)).find(isSomebodys(going, isMeant));
  if (!theirs) return undefined;
  throw new FilesError(
    `Others may read what is in ${pathOf(theirs)}. Make a new folder, or ask them once whether you may use the ones that are there, each by its name.`,
  );
}

type IsMeant = (name: string) => boolean;

/** Whoever sees a folder also sees what leaves it, and what it is called from then on. A file that the owner names may do both. */
async function foldersTouched(to: Place, { from, called = '' }: Going, isMeant: IsMeant): Promise<Folder[]> {
  const goesTo = { grant: to.grant, absolute: await folderThere(to) };
  if (!from) return [goesTo];
  if (isMeant(called)) return isWithin(from.absolute, goesTo.absolute) ? [] : [goesTo];
  const left = { grant: from.grant, absolute: parentFolder(from.absolute) };
  return [goesTo, left, ...(from.info?.kind === 'folder' ? [from] : [])];
}

/** Whether a folder may be shared with somebody: the vorl hasn't made it, and the owner doesn't speak of it. */
const isSomebodys =
  ({ grants, changes, from }: Going, isMeant: IsMeant) =>
  (folder: Folder): boolean => {
    const { grant, absolute } = folder;
    const path = pathOf(folder);
    if (absolute === grant.path) {
      const isUsual =
        grants.length === 1 || from?.grant.id === grant.id || USUAL.has(fileName(absolute).toLowerCase());
      return !isUsual && !isMeant(path);
    }
    // "Tidy my documents" doesn't speak of "Documents/Documents for Eve".
    const name = thingsIn(path).filter((word) => !thingsIn(grant.label).includes(word));
    return !wasMade(path, changes) && !isMeant(name.join(' '));
  };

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
