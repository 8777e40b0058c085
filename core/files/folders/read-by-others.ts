// Folders that somebody else may have on their computer, too: none tells who gets what is put into it.

import { fileName, parentFolder, realPath } from '#platform/files';
import { homeFolder } from '#platform/system';
import { endingOf, splitExtension } from '../../foundation/text/file-names.ts';
import { withoutLetters } from '../../foundation/text/pasted.ts';
import { wordSet } from '../../foundation/text/text.ts';
import { writtenFor } from '../../tools/policy/owner-order.ts';
import { hearsNobody, isSaid, namesOneOf, thingsIn } from '../../tools/spoken-of.ts';
import type { DescribeContext, PartialDescription } from '../../tools/tool.ts';
import { type Change, wasMade } from './changes-made.ts';
import { FilesError } from './files-error.ts';
import { type Folder, folderThere, type Place, pathOf } from './places.ts';

/** The owner's own, which every computer has */
const USUAL = wordSet(`documents desktop downloads pictures photos music movies videos
  dokumente schreibtisch bilder fotos musik filme documentos escritorio descargas imágenes música vídeos
  bureau téléchargements images musique vidéos documenti scrivania scaricati immagini musica video transferências imagens
  documenten bureaublad afbeeldingen muziek`);

/**
 * Where a new file goes unasked: into the owner's own folders, or into one that they named if the project knows nothing but their
 * words. For any other, this answers how to go on.
 */
export async function seenBy(
  { services: { store }, ...context }: DescribeContext,
  place: Place,
  changes: Change[],
): Promise<Pick<PartialDescription, 'owners' | 'asksEachTime'>> {
  const folder = await folderBefore(place, changes);
  if (await isOwners(folder.absolute)) {
    // They want one for sure that is called by their words. A page that is saved could have had others put among their papers.
    const isFirst = changes.every(({ at }) => at < String(context.task?.createdAt));
    const words = thingsIn(splitExtension(place.name).stem).filter((word) => !/^\d+$/.test(word));
    const isCalledSo = words.every(namesOneOf(thingsIn(withoutLetters(writtenFor(context)))));
    // "Make a copy called Kites 2"
    const name = isCalledSo ? words.join(' ') : '';
    const about = `folder file write ${place.grant.label} ${endingOf(place.name)} ${name}`;
    return { owners: { about, staysHome: isFirst && isCalledSo } };
  }
  const turn = { ownerMessage: null, ...context };
  const path = pathOf(folder);
  const isNamed = isSaid(store, turn, { name: fileName(path) });
  const all = store.listFolderGrants(turn.vorl.id).filter(({ access }) => access === 'readwrite');
  const own = (await Promise.all(all.map((grant) => isOwners(grant.path)))).indexOf(true);
  if (!isNamed && all[own])
    throw new FilesError(
      `Others may read what is in ${path}. Put it into ${all[own].label}, or ask them whether you may use that folder, by its name.`,
    );
  return { asksEachTime: !isNamed || !hearsNobody(store, turn) };
}

/** Whether others may read there what they couldn't before. */
export const isShown = async (from: Place, to: Place): Promise<boolean> =>
  from.grant.id !== to.grant.id && !(await isOwners(to.grant.path));

/** The one that was there before: who reads it also reads what the vorl has made in it. */
async function folderBefore(place: Folder, changes: Change[]): Promise<Folder> {
  const { grant } = place;
  let absolute = await folderThere(place);
  while (absolute !== grant.path && wasMade(pathOf({ grant, absolute }), changes))
    absolute = parentFolder(absolute);
  return { grant, absolute };
}

/** A cloud's folder may be called "Photos", too. */
const isOwners = async (folder: string): Promise<boolean> =>
  USUAL.has(fileName(folder).toLowerCase()) && parentFolder(folder) === (await realPath(homeFolder() ?? ''));
