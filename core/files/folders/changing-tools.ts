// How a project makes, replaces, moves and removes files in shared folders. What the owner is asked about is pinned:
// a file that changed since its card was shown is left alone.

import { z } from 'zod';
import {
  createFile,
  isWithin,
  listFolder,
  moveFile,
  moveToTrash,
  replaceFile,
  resolvePath,
} from '#platform/files';
import { changedLines } from '../../foundation/text/changed-lines.ts';
import { decodeText } from '../../foundation/text/decode-text.ts';
import { endingOf } from '../../foundation/text/file-names.ts';
import { quoted } from '../../foundation/text/quoted.ts';
import { collapseSpaces, counted, sizeText, truncate } from '../../foundation/text/text.ts';
import { writeFileList } from '../../foundation/vocabulary/cards/file-list.ts';
import { holdsBlank } from '../../tools/check-call.ts';
import { tellQuietly } from '../../tools/quiet-lines.ts';
import { answered, defineTool, SUMMARY_ROOM, type Tool } from '../../tools/tool.ts';
import type { ToolName } from '../../tools/tool-names.ts';
import { readFileText } from '../file-text.ts';
import { typeByName } from '../file-types.ts';
import { remarksOn, whomItReaches } from '../making/file-remarks.ts';
import { asItStood } from '../making/own-lines.ts';
import { fileContent, writtenFile } from '../making/written-file.ts';
import { COULD_RUN, isPlain } from '../plain-files.ts';
import { changesMade, isVorls, noteChange, wasLeft } from './changes-made.ts';
import { FilesError, onDisk } from './files-error.ts';
import { sharedPath } from './looking-tools.ts';
import { fileAt, foldersToMake, infoOf, type Place } from './places.ts';
import { isShown, seenBy } from './read-by-others.ts';
import type { SharedFolders } from './shared-folders.ts';

/** Looked through before one is moved with all in it */
const MOST_FOLDERS = 200;

/**
 * Told on the card when the old file has bytes but no text to compare with, as with a PDF, unless
 * isVorls finds its name among those that vorls wrote.
 */
const ALL_GOES = 'Nothing that is in the old one stays, such as pictures.';
/**
 * Begins with a space because it is joined straight to the remark before it.
 */
const OLD_ONE = ' The old one is in the trash.';
/**
 * In bytes of the old file; a longer one is not read for comparison.
 */
const LONGEST_COMPARED = 200_000;
const IS_TEXT = /^text\/|json|xml/;
/** Signs of tags, styles, formulas, links and fields */
const MORE_THAN_WORDS = /[<{\\=]|\]\(|\/\/|@import/;

/**
 * Also serves as a marker: the card for moves searches its lines for these words to choose the
 * files whose beginnings it shows.
 */
const READ_BY_OTHERS = 'where others may read it';

/**
 * These tools work out their places twice, in describe for the card and again in run, because the
 * disk may have changed between the question and the answer.
 */
export function changingTools(files: SharedFolders): Tool[] {
  return [
    writingTool(files, {
      name: 'files_write',
      description:
        'Write a text file in a shared folder; missing folders are made. They are asked before a file is replaced.',
      pathOf: (path) => path,
    }),
    writingTool(files, {
      name: 'make_pdf',
      description:
        'Make a PDF from Markdown and save it in a shared folder. They are asked before a file is replaced.',
      // "report" becomes "report.pdf", and "notes.txt" becomes "notes.txt.pdf".
      pathOf: (path) => (endingOf(path) === 'pdf' ? path : `${path}.pdf`),
    }),
    movingTool(files),
    removingTool(files),
  ];
}

/**
 * All that differs between the two writing tools. pathOf is applied in placeOf, so the card and
 * the run speak of the same path.
 */
interface Writing {
  name: ToolName;
  description: string;
  pathOf(written: string): string;
}

function writingTool(files: SharedFolders, { name, description, pathOf }: Writing): Tool {
  const placeOf = async (vorlId: string, path: string) => {
    const place = await files.changeable(vorlId, pathOf(path));
    // Only a new name is checked for oddness, so a file that already has an odd one can still be
    // replaced.
    if (place.info) fileAt(place);
    else refuseOddName(place);
    return place;
  };
  /** The text that stands there, if it is one and not too long to compare, and what comes in its place */
  const textsAt = async (vorlId: string, { path, info }: Place, content: string) => {
    // A new path, a PDF and a file over the limit are not opened, and go on with no bytes.
    const isCompared = info && info.bytes <= LONGEST_COMPARED && endingOf(path) !== 'pdf';
    const bytes = isCompared
      ? await new Response((await files.openRead(vorlId, path)).body).bytes()
      : new Uint8Array();
    // An empty file also counts as having no text to compare.
    const was = bytes.length > 0 ? decodeText(bytes) : null;
    // Callers have to go on with text, not with content: asItStood works from the old text, so the
    // two can differ.
    return was === null ? { text: content } : { was, bytes, text: asItStood(was, content) };
  };
  // The effect given here is only the general one; describe returns a stricter one for a
  // replacement or for something that could run.
  return defineTool({
    name,
    description,
    input: z.object({ path: sharedPath, content: fileContent }),
    app: 'files',
    effect: 'modify',
    sessions: ['task'],
    async describe({ path, content }, context) {
      const { services, vorl } = context;
      const place = await placeOf(vorl.id, path);
      const changes = changesMade(services, vorl.id);
      const seen = place.info ? {} : await seenBy(context, place, changes);
      const { was, text } = await textsAt(vorl.id, place, content);
      const changed = was === undefined ? undefined : changedLines(was, text);
      // Leaves just the new words: "− 10 euros" is emptied and "+ 12 euros" becomes "12 euros".
      // Remarks can then tell what is new from what stood there before.
      const fresh = changed?.replace(/^−.*|^\+ /gm, '');
      const remarks = remarksOn(place.name, { text, was, fresh }, context);
      const details = [
        ...remarks,
        changed ?? (place.info?.bytes && !isVorls(services.store, place) && ALL_GOES),
        changed === undefined ? text : `All of it:\n${text}`,
      ];
      // Shared by the three outcomes below. What seenBy found is spread last, so it wins over a
      // key of the same name.
      const asked = {
        details: details.filter(Boolean).join('\n\n'),
        pin: pinOf([place]),
        touches: { path: place.path },
        roomy: true,
        ...seen,
      };
      // A name that is not plain is enough to say the file could run; for a plain one the text
      // decides.
      const runs = isPlain(place.name) ? whomItReaches(place.name, text) : COULD_RUN;
      const isRead = !place.info && !seen.owners && READ_BY_OTHERS;
      // Parts that are false or empty drop out, so an ordinary file is told by its path alone.
      const what = [place.path, runs, isRead].filter(Boolean).join(', ');
      // Nothing stands at the path now, but if the vorl moved a file or a folder above it away,
      // writing here completes a replacement. It is asked about as one; otherwise a move followed
      // by a write would pass as making a new file.
      if (!place.info) {
        return wasLeft(place, changes)
          ? { ...asked, effect: 'delete', summary: `Replace ${what}, which was moved away` }
          : { ...asked, effect: runs ? 'install' : 'modify', summary: `Make ${what}` };
      }
      const { bytes } = place.info;
      // A brain that has read only a part of it writes no more.
      const isShorter = IS_TEXT.test(typeByName(place.name)) && text.length < (was?.length ?? bytes) * 0.8;
      // With an old text of 1000 characters, 799 are called shorter and 800 are not. Where no old
      // text was read, the file's bytes stand in for its length.
      const by = isShorter ? ` with a shorter text (${sizeText(text.length)})` : '';
      // Looks at changed rather than fresh, so a removed line with a tag or a link counts too.
      // With nothing to compare, the whole text is tested.
      const isOnlyWords = !runs && remarks.length === 0 && !MORE_THAN_WORDS.test(changed ?? text);
      return {
        ...asked,
        effect: 'delete',
        summary: `Replace ${what} (${sizeText(bytes)})${by}`,
        // A password that no brain reads goes back only where nobody hears of it.
        putsBack: isOnlyWords && !holdsBlank(text),
      };
    },
    run: ({ path, content }, context) =>
      answered(async () => {
        const { services, vorl, approved } = context;
        const place = await placeOf(vorl.id, path);
        // A file may have turned up at the path since describe looked. Without an approval it is
        // not replaced.
        if (place.info && !approved)
          throw new FilesError(`${place.path} is there already, so it was left alone.`);
        // Read anew, so that the text is fitted to what stands there now and not to what the card
        // was made from.
        const { bytes: was, text } = await textsAt(vorl.id, place, content);
        const { bytes, remark } = await writtenFile(place.name, text, context, was);
        // Building the bytes can take a while, so the place is looked up once more right before
        // writing. A different size or time of change, or a file that has appeared or gone, stops
        // it.
        if (pinOf([await placeOf(vorl.id, path)]) !== pinOf([place])) {
          throw new FilesError(`${place.path} changed just now, so it was left alone.`);
        }
        // Worked out before the file is written and noted with the change, which is where wasMade
        // looks for folders.
        const folders = await foldersToMake(place);
        await onDisk(place.path, () => (place.info ? replaceFile : createFile)(place.absolute, bytes));
        // Reached only if the disk step did not throw, so a failed write leaves no trace. isVorls
        // relies on this list later.
        noteChange(services, vorl.id, { to: place.path, folders });
        tellQuietly(context, 'Made: ', place.path);
        return `${place.info ? 'Replaced' : 'Made'} ${place.path} (${sizeText(bytes.length)}).${remark}${place.info ? OLD_ONE : ''}`;
      }),
  });
}

/** How texts begin: nobody knows what "scan_0043" is, and a new name may be a stranger's idea. */
async function begins(files: SharedFolders, vorlId: string, places: Place[]): Promise<string[]> {
  // Only the first places are read, so the order in which a caller passes them matters.
  const texts = places.slice(0, MOST_BEGUN).map(async ({ path }) => {
    const file = await files.openRead(vorlId, path);
    const { text } = await readFileText(file, new AbortController().signal, LONGEST_BEGIN);
    // With its spaces collapsed, each beginning stays on one line of the card.
    return `${path} says: ${quoted(truncate(collapseSpaces(text), LONGEST_BEGIN))}`;
  });
  // A picture has no words, and what can't be read has none here.
  return (await Promise.allSettled(texts)).flatMap((one) => (one.status === 'fulfilled' ? one.value : []));
}
/**
 * Declared after begins, which is fine because they are read only when it is called, once the
 * module has loaded.
 */
const MOST_BEGUN = 20;
const LONGEST_BEGIN = 300;

/**
 * One shape for the first move and for those in "also", so both go through the same checks.
 */
const aMove = z.object({ from: sharedPath, to: sharedPath.describe('The whole new path, with its name') });

function movingTool(files: SharedFolders): Tool {
  const placesOf = async (vorlId: string, paths: z.infer<typeof aMove>) => {
    const [from, to] = [await files.changeable(vorlId, paths.from), await files.changeable(vorlId, paths.to)];
    infoOf(from);
    if (to.info)
      throw new FilesError(`${to.path} is there already. Give the whole new path, with a free name.`);
    // Moving "Plans" to "Plans/old" would put the folder inside itself.
    if (isWithin(to.absolute, from.absolute))
      throw new FilesError(`${from.path} can't be moved into itself.`);
    // Only the new name is checked, so an oddly named file can still be renamed to a plain one.
    refuseOddName(to);
    return { from, to };
  };
  return defineTool({
    name: 'files_move',
    description:
      'Move or rename files or folders in the shared folders. It never replaces anything. They are asked first, so give all at once.',
    input: aMove.extend({ also: z.array(aMove).max(200).optional().describe('All others to move') }),
    app: 'files',
    effect: 'modify',
    sessions: ['task'],
    async describe({ also = [], ...first }, context) {
      // One refused move rejects them all, so a card is shown only when each of them could be done
      // as the disk stands.
      const all = await Promise.all([first, ...also].map((paths) => placesOf(context.vorl.id, paths)));
      // Among many, one would overlook what gets another name or goes elsewhere.
      const isOdd = ({ from, to }: (typeof all)[number]) =>
        from.name !== to.name || from.grant.id !== to.grant.id;
      // Moves with a new name or another shared folder come first; within both groups the given
      // order stays.
      const moves = [...all.filter(isOdd), ...all.filter((move) => !isOdd(move))];
      const lines = await Promise.all(
        moves.map(async ({ from, to }) => {
          const isRead = (await isShown(from, to)) && READ_BY_OTHERS;
          const runs = (await mayRun(from, to)) && COULD_RUN;
          // The order of the parts matters: COULD_RUN has to stand last, because the effect below
          // is chosen by how a line ends. With it elsewhere, such a move would count as a mere
          // "modify".
          return [`${from.path} to ${to.path}`, isRead, runs].filter(Boolean).join(', ');
        }),
      );
      // A single move is told in full in the summary; several are only counted there and listed in
      // the details.
      const isOne = lines.length === 1;
      // Lines and moves share their index, since Promise.all keeps the order.
      const shown = moves.flatMap(({ from }, at) => (lines[at]?.includes(READ_BY_OTHERS) ? from : []));
      // Only the files to be moved are pinned. Their targets have to be free, which placesOf
      // checks again in run.
      return {
        effect: lines.some((line) => line.endsWith(COULD_RUN)) ? 'install' : 'modify',
        summary: `Move ${isOne ? lines[0] : counted(lines.length, 'file')}`,
        details:
          [...(isOne ? [] : lines), ...(await begins(files, context.vorl.id, shown))].join('\n') || null,
        pin: pinOf(moves.map(({ from }) => from)),
        asksEachTime: true,
        asksForAll: true,
        roomy: true,
      };
    },
    run: ({ also = [], ...first }, { services, vorl }) =>
      answered(async () => {
        const done: string[] = [];
        // One after another, as a later move may depend on what an earlier one did to the disk.
        for (const paths of [first, ...also]) {
          const move = async () => {
            // Two moves to the same new path both pass describe, but here the second finds it
            // taken and is refused.
            const { from, to } = await placesOf(vorl.id, paths);
            const folders = await foldersToMake(to);
            await onDisk(from.path, () => moveFile(from.absolute, to.absolute));
            noteChange(services, vorl.id, { from: from.path, to: to.path, folders });
            done.push(`Moved ${from.path} to ${to.path}.`);
          };
          // A failure ends the loop. If the third of five fails, the error names its reason and
          // the two moves already done, and the last two are not tried.
          await move().catch((error: Error) => {
            throw new FilesError([error.message, ...done].join('\n'));
          });
        }
        return done.join('\n');
      }),
  });
}

function removingTool(files: SharedFolders): Tool {
  const placesOf = async (vorlId: string, paths: string[]) => {
    const places = await Promise.all(paths.map((path) => files.changeable(vorlId, path)));
    for (const place of places) fileAt(place);
    // Two spellings that lead to the same file count once; otherwise the second would look for a
    // file already in the trash.
    return [...new Map(places.map((place) => [place.absolute, place])).values()];
  };
  return defineTool({
    name: 'files_delete',
    description:
      'Move files of the shared folders to the trash. They are asked first, so name them all at once.',
    input: z.object({ paths: z.array(sharedPath).min(1).max(100) }),
    app: 'files',
    effect: 'delete',
    sessions: ['task'],
    async describe({ paths }, { vorl }) {
      const places = await placesOf(vorl.id, paths);
      const summary = named('Move to the trash', places);
      // The summary has to name all the files, so a list that is too long is refused and not cut
      // short, which would hide some of what goes.
      if (summary.length > SUMMARY_ROOM) {
        throw new FilesError("That's more than one question can show them. Remove fewer files at a time.");
      }
      return {
        summary,
        details: (await begins(files, vorl.id, places)).join('\n') || null,
        roomy: true,
        pin: pinOf(places),
      };
    },
    run: ({ paths }, { vorl }) =>
      answered(async () => {
        const places = await placesOf(vorl.id, paths);
        // Moved singly, so that the index is also the number already in the trash. If the third
        // fails, done is 2 and the error names the first two.
        for (const [done, { path, absolute }] of places.entries()) {
          await onDisk(path, () => moveToTrash([absolute])).catch((error: Error) => {
            const gone =
              done > 0
                ? named('Only these went to the trash', places.slice(0, done))
                : 'Nothing was removed.';
            throw new FilesError(`${error.message} ${gone}`);
          });
        }
        return named('Moved to the trash', places);
      }),
  });
}

/**
 * The question, the answer and the report of a failure all list files in this one form.
 */
function named(lead: string, places: Place[]): string {
  return writeFileList(
    lead,
    places.map(({ path }) => path),
  );
}

function pinOf(places: Place[]): string {
  // JSON writes undefined in a list as null, so a free path has a pin too, and it changes once a
  // file appears there. The order of the places is part of the pin.
  return JSON.stringify(places.map(({ absolute, info }) => [absolute, info?.bytes, info?.modifiedMs]));
}

/** Whether a text becomes a page, a folder an app, or a program gets into another shared folder. */
async function mayRun(from: Place, to: Place): Promise<boolean> {
  const [was, is] = [from.name, to.name].map(endingOf);
  const staysThere = from.grant.id === to.grant.id;
  // Renaming the folder "Tools" to "Tools.app" counts, as does taking a folder with programs into
  // another shared folder. An ending without letters, as in "Trip 2.5", does not.
  if (from.info?.kind === 'folder')
    return (was !== is && /[a-z]/.test(is ?? '')) || (!staysThere && holdsPrograms(from));
  // The same name in the same shared folder gives nobody a new way to open it.
  if (staysThere && from.name === to.name) return false;
  // "notes.txt" renamed to "notes.html" counts, since the new type is neither plain text nor the
  // old one. Going from "notes.md" to "notes.txt" is no change of that kind, as plain text is
  // accepted from any type.
  return !isPlain(to.name) || !['text/plain', typeByName(from.name)].includes(typeByName(to.name));
}

async function holdsPrograms({ absolute }: Place): Promise<boolean> {
  const folders = [absolute];
  // The list grows while it is walked, so folders found on the way get their turn after those
  // already waiting, without recursion.
  for (const folder of folders) {
    for (const { name, kind } of await listFolder(folder).catch(() => [])) {
      if (kind === 'folder' && folders.length < MOST_FOLDERS) folders.push(resolvePath(folder, name));
      // The first such file settles it, and the rest is not looked through.
      if (kind === 'file' && !isPlain(name)) return true;
    }
  }
  return false;
}

/** Some systems read such a name as that of another file, and nobody can tell it from its looks. Programs take "-x" for an option. */
function refuseOddName({ path, name }: Place): void {
  // Refuses "-x.txt" and "notes.txt." but allows "my-notes.txt", as a dash matters only at the
  // start. Invisible control characters and those that turn the direction of writing are refused
  // anywhere in the name.
  if (/^-|[<>:"|?*\p{Cc}\p{Bidi_Control}]|[. ]$/u.test(name)) {
    throw new FilesError(
      `${path} can't be a file's name. Begin with a letter or number, and use only those, spaces and dashes.`,
    );
  }
}
