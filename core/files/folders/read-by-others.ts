// Folders that somebody else may have on their computer, too: none tells who gets what is put into it.

import { fileName, isWithin, listFolder, parentFolder, realPath } from '#platform/files';
import { homeFolder } from '#platform/system';
import { endingOf, splitExtension } from '../../foundation/text/file-names.ts';
import { wordSet } from '../../foundation/text/text.ts';
import type { FolderGrant } from '../../foundation/vocabulary/records.ts';
import { saysWhere } from '../../tools/places-allowed.ts';
import { orderedNow, saidFor } from '../../tools/policy/owners-say.ts';
import { fitOther, namesOneOf, textsOf, thingsIn } from '../../tools/spoken-of.ts';
import { movesAllIn, thingsMoved } from '../../tools/tidying-orders.ts';
import type { DescribeContext, ToolDescription } from '../../tools/tool.ts';
import { typeByName } from '../file-types.ts';
import { type Change, wasMade, wasNamed } from './changes-made.ts';
import { FilesError } from './files-error.ts';
import { type Folder, folderThere, type Place, pathOf } from './places.ts';

/** The owner's own, which every computer has */
const USUAL = wordSet(`documents desktop downloads pictures photos music movies videos
  dokumente schreibtisch bilder fotos musik filme documentos escritorio descargas imágenes música vídeos
  bureau téléchargements images musique vidéos documenti scrivania scaricati immagini musica video transferências imagens
  documenten bureaublad afbeeldingen muziek`);

const WHAT_IT_IS: Record<string, string> = {
  image: 'photos pictures images fotos bilder',
  audio: 'songs music musik',
  video: 'videos films movies filme',
};

interface Going {
  /** All that the vorl may read or change. */
  grants: FolderGrant[];
  /** What it has done there lately. */
  changes: Change[];
  /** What is moved. */
  from?: Place;
}

/**
 * Who may see what is put there or moved, as far as one can tell, and what to ask the owner then. A folder that was there before is
 * left as it is unless they speak of it: this answers how to go on, and one question is enough to tidy them all. Once a project has
 * read files, a text goes there only after a yes, and nothing is moved or renamed that they didn't name or mean with all the rest.
 */
export async function ownersAt(
  { services: { store }, ...context }: DescribeContext,
  to: Place,
  { grants, changes, from }: Going,
): Promise<NonNullable<ToolDescription['owners']>> {
  const turn = { ownerMessage: null, ...context };
  const home = await realPath(homeFolder() ?? '');
  const isUsual = ({ path }: FolderGrant) =>
    USUAL.has(fileName(path).toLowerCase()) && parentFolder(path).replace(ONE_DRIVE, '') === home;
  const isOwn = ({ grant, absolute }: Folder) =>
    absolute === grant.path && (grants.length === 1 || from?.grant.id === grant.id || isUsual(grant));

  const folder = await folderThere(to);
  const goesTo = thereBefore({ grant: to.grant, absolute: folder }, changes);
  const left = from ? [{ ...from, absolute: parentFolder(from.absolute) }] : [];
  if (from?.info?.kind === 'folder') left.push(from);
  const touched = [goesTo, ...left.map((one) => thereBefore(one, changes))];
  // Whoever sees a folder also sees what leaves it, and what it is called from then on. A file that the owner names may do both.
  const orders = orderedNow(saidFor(store, turn));
  const isNamed =
    from !== undefined && !wasNamed(from, changes) && (await isCalledSo(from, thingsMoved(orders)));
  const stays = to.info !== null || (isNamed && isWithin(from.absolute, goesTo.absolute));
  const changed = stays ? [] : isNamed ? [goesTo] : touched;
  const said = thingsIn(textsOf(store, turn));
  for (const one of changed.filter((each) => !isOwn(each))) {
    const isPlace = one.absolute !== from?.absolute && nameOf(one).some(saysWhere(store, turn));
    if (!isPlace || (await fitsOther(one, said, true)))
      throw new FilesError(
        `Others may read what is in ${pathOf(one)}. Make a new folder, or ask them once whether you may use the ones that are there, each by its name.`,
      );
  }
  const staysHome = touched.every((one) => isUsual(one.grant) && isOwn(one));
  const place = `${to.grant.label}/`;
  if (!from) {
    const about = isOwn(goesTo) ? `folder file write ${to.grant.label} ${endingOf(to.name)}` : '';
    return { about, place, staysHome };
  }
  // A new name or folder could tell something, too.
  const staysSame = from.name === to.name && folder === parentFolder(to.absolute);
  const isSameGrant = from.grant.id === to.grant.id;
  const isMeant = isNamed || movesAllIn(from.grant.label, orders);
  const isFree = isMeant && (isOwn(goesTo) || (isNamed && staysSame) || isSameGrant);
  // An allowed change in one folder allows others there, but to move what they didn't mean only that.
  return isFree && isSameGrant
    ? { place, staysHome }
    : { about: isFree ? undefined : '', place: `${from.path} to ${to.path}`, staysHome };
}

/** What an owner may call a file by: also where it lies, as in "Put my taxes into the folder with Bob", and what it is. */
async function isCalledSo(file: Place, things: string[]): Promise<boolean> {
  const { stem, ext } = splitExtension(file.path);
  const what = WHAT_IT_IS[typeByName(file.name).split('/')[0] ?? ''] ?? '';
  const names = thingsIn(`${stem.split('/').slice(1).join(' ')} ${ext}s ${what}`);
  return things.some(namesOneOf(names)) && !(await fitsOther(file, things));
}

/** Whether their words fit something beside it better: "the soup recipe" is no cake, and "my taxes folder" not "Taxes 2026". */
async function fitsOther({ absolute }: Folder, said: string[], isPlace = false): Promise<boolean> {
  const nameIn = (name: string) => thingsIn(splitExtension(name).stem).join(' ');
  const own = nameIn(fileName(absolute));
  const beside = await listFolder(parentFolder(absolute)).catch(() => []);
  const names = beside.flatMap(({ name, kind }) => (isPlace && kind !== 'folder' ? [] : nameIn(name)));
  const others = names.filter((name) => name !== own);
  return fitOther(said, own, others, isPlace);
}

/** Windows keeps the usual folders there. */
const ONE_DRIVE = /[\\/]OneDrive[^\\/]*$/;

/** Who reads a folder also reads those that the vorl has made in it. */
function thereBefore({ grant, absolute }: Folder, changes: Change[]): Folder {
  const isNew = absolute !== grant.path && wasMade(pathOf({ grant, absolute }), changes);
  return isNew ? thereBefore({ grant, absolute: parentFolder(absolute) }, changes) : { grant, absolute };
}

/** "Tidy my documents" doesn't speak of "Documents/Documents for Eve". */
function nameOf({ grant, absolute }: Folder): string[] {
  if (absolute === grant.path) return thingsIn(grant.label);
  const above = thingsIn(grant.label);
  return thingsIn(fileName(absolute)).filter((word) => !above.includes(word));
}
