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
 * Nothing tells who reads a folder. So one that was there before is left as it is unless the owner speaks of it, and one question is
 * enough to tidy them all. Into one that says that it is shared goes only a file that they name, too: this answers what to ask them
 * about all else, be it a new name.
 */
export async function toldToOthers(
  { services: { store }, ...context }: DescribeContext,
  to: Place,
  going: Going,
): Promise<ToolDescription['owners']> {
  const { from, called = '' } = going;
  const isMeant = (name: string) => isNamed(store, { ownerMessage: null, ...context }, name);
  const touched = to.info ? [] : await foldersTouched(to, from, isMeant(called));
  const theirs = touched.find((folder) => !isFree(folder, going) && !isMeant(nameOf(folder)));
  if (theirs)
    throw new FilesError(
      `Others may read what is in ${pathOf(theirs)}. Make a new folder, or ask them once whether you may use the ones that are there, each by its name.`,
    );

  if (!SAYS_SHARED.test(to.path.replace(/[^/]*$/, ''))) return undefined;
  const staysSame = from?.name === to.name && (await fileInfo(parentFolder(to.absolute)));
  if (staysSame && isMeant(called)) return undefined;
  return { about: '', place: from ? `${from.path} to ${to.path}` : to.path };
}

/** Whoever sees a folder also sees what leaves it, and what it is called from then on. A file that the owner names may do both. */
async function foldersTouched(to: Place, from: Place | undefined, isNamed: boolean): Promise<Folder[]> {
  const goesTo = { grant: to.grant, absolute: await folderThere(to) };
  if (!from) return [goesTo];
  if (isNamed) return isWithin(from.absolute, goesTo.absolute) ? [] : [goesTo];
  const left = { grant: from.grant, absolute: parentFolder(from.absolute) };
  return [goesTo, left, ...(from.info?.kind === 'folder' ? [from] : [])];
}

/** Whether a folder is the vorl's own, or the place where the owner has it keep things. */
function isFree(folder: Folder, { grants, changes, from }: Going): boolean {
  const { grant, absolute } = folder;
  if (absolute !== grant.path) return wasMade(pathOf(folder), changes);
  return grants.length === 1 || from?.grant.id === grant.id || USUAL.has(fileName(absolute).toLowerCase());
}

/** "Tidy my documents" doesn't speak of "Documents/Documents for Eve". */
function nameOf({ grant, absolute }: Folder): string {
  if (absolute === grant.path) return grant.label;
  const above = thingsIn(grant.label);
  return thingsIn(pathOf({ grant, absolute }))
    .filter((word) => !above.includes(word))
    .join(' ');
}

/** What an owner may call a file by: also the folders in which it lies, as in "Put my taxes into the folder with Bob" */
export function calledBy({ path, name }: Place): string {
  const names = splitExtension(path).stem.split('/').slice(1).join(' ');
  return typeByName(name).startsWith('image/') ? `${names} ${PICTURES}` : names;
}
