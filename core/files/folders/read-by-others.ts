// Folders that somebody else may have on their computer, too: none tells who gets what is put into it.

import { fileName, isWithin, parentFolder } from '#platform/files';
import type { Store } from '../../foundation/storage/store.ts';
import { splitExtension } from '../../foundation/text/file-names.ts';
import { wordSet } from '../../foundation/text/text.ts';
import type { FolderGrant } from '../../foundation/vocabulary/records.ts';
import { saysWhere } from '../../tools/places-allowed.ts';
import type { OwnersTurn } from '../../tools/policy/owner-order.ts';
import { orderedNow, saidFor } from '../../tools/policy/owners-say.ts';
import { isKind, isNamed, namesOneOf, thingsIn } from '../../tools/spoken-of.ts';
import { namesNothing } from '../../tools/tidying-orders.ts';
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
 * Who may see what is put there or moved, as far as one can tell, and what to ask the owner then. A folder that was there before is
 * left as it is unless they speak of it: this answers how to go on, and one question is enough to tidy them all. Once a project has
 * read files, a text goes there only after a yes, and so does a file of another folder that they didn't name.
 */
export async function seenBy(
  { services: { store }, ...context }: DescribeContext,
  to: Place,
  { grants, changes, from, called = '' }: Going,
): Promise<Pick<NonNullable<ToolDescription['owners']>, 'staysHome' | 'about'>> {
  const turn = { ownerMessage: null, ...context };
  const isOwn = ({ grant, absolute }: Folder) =>
    absolute === grant.path
      ? grants.length === 1 || from?.grant.id === grant.id || isUsual(grant)
      : wasMade(pathOf({ grant, absolute }), changes);

  const goesTo = { grant: to.grant, absolute: await folderThere(to) };
  const touched = from ? [goesTo, ...foldersLeft(from)] : [goesTo];
  // Whoever sees a folder also sees what leaves it, and what it is called from then on. A file that the owner names may do both.
  const isNamedFile = from !== undefined && isNamed(store, turn, called);
  const stays = to.info !== null || (isNamedFile && isWithin(from.absolute, goesTo.absolute));
  const changed = stays ? [] : isNamedFile ? [goesTo] : touched;
  const theirs = changed.find((folder) => !isOwn(folder) && !nameOf(folder).some(saysWhere(store, turn)));
  if (theirs)
    throw new FilesError(
      `Others may read what is in ${pathOf(theirs)}. Make a new folder, or ask them once whether you may use the ones that are there, each by its name.`,
    );
  // A new name or folder could tell something, too.
  const staysSame = from?.name === to.name && goesTo.absolute === parentFolder(to.absolute);
  const isSameGrant = from?.grant.id === to.grant.id;
  const isMeant = isNamedFile || meansAllIn(to.grant, turn, store);
  const isFree = isOwn(goesTo) || (isNamedFile && staysSame) || (isMeant && isSameGrant);
  return {
    staysHome: touched.every((folder) => isUsual(folder.grant) && isOwn(folder)),
    ...(!isFree && { about: '' }),
  };
}

/** "Tidy my papers", "Sort my documents into the folders Taxes and Letters" */
function meansAllIn({ label }: FolderGrant, turn: OwnersTurn, store: Store): boolean {
  const isLabel = namesOneOf(thingsIn(label));
  const isWhere = saysWhere(store, turn);
  const isNoFile = (word: string) => isKind(word) || isLabel(word) || isWhere(word);
  return orderedNow(saidFor(store, turn)).some((order) => namesNothing(order, isNoFile));
}

const isUsual = ({ path }: FolderGrant): boolean => USUAL.has(fileName(path).toLowerCase());

const foldersLeft = (from: Place): Folder[] => [
  { grant: from.grant, absolute: parentFolder(from.absolute) },
  ...(from.info?.kind === 'folder' ? [from] : []),
];

/** "Tidy my documents" doesn't speak of "Documents/Documents for Eve". */
function nameOf({ grant, absolute }: Folder): string[] {
  if (absolute === grant.path) return thingsIn(grant.label);
  const above = thingsIn(grant.label);
  return thingsIn(fileName(absolute)).filter((word) => !above.includes(word));
}

/** What an owner may call a file by: also the folders in which it lies, as in "Put my taxes into the folder with Bob" */
export function calledBy({ path, name }: Place): string {
  const names = splitExtension(path).stem.split('/').slice(1).join(' ');
  return typeByName(name).startsWith('image/') ? `${names} ${PICTURES}` : names;
}
