// How a project makes, replaces, moves and removes files in shared folders. What the owner is asked about is pinned:
// a file that changed since its card was shown is left alone.

import { z } from 'zod';
import { createFile, isWithin, moveFile, moveToTrash, replaceFile } from '#platform/files';
import { DAY_MS, timeAfter } from '../../foundation/clock.ts';
import { endingOf } from '../../foundation/text/file-names.ts';
import { sizeText } from '../../foundation/text/text.ts';
import { writeFileList } from '../../foundation/vocabulary/cards/file-list.ts';
import type { Effect } from '../../foundation/vocabulary/effects.ts';
import { tellQuietly } from '../../tools/quiet-lines.ts';
import {
  answered,
  type DescribeContext,
  defineTool,
  SUMMARY_ROOM,
  type Tool,
  type ToolDescription,
  type ToolServices,
} from '../../tools/tool.ts';
import type { ToolName } from '../../tools/tool-names.ts';
import { isActiveContent, runsWhenOpened, typeByName, UNKNOWN_TYPE } from '../file-types.ts';
import { fileContent, REACHES_OUT, reachesOut, sealed, textFile } from '../making/made-file.ts';
import { FilesError, onDisk } from './files-error.ts';
import { sharedPath } from './looking-tools.ts';
import { fileAt, infoOf, type Place } from './places.ts';
import { isProgram, isProgramWanted } from './program-files.ts';
import type { SharedFolders } from './shared-folders.ts';

/** In which it is looked for what was moved. */
const MOST_STEPS = 2000;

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
      pathOf: (path) => (endingOf(path) === 'pdf' ? path : `${path}.pdf`),
    }),
    movingTool(files),
    removingTool(files),
  ];
}

interface Writing {
  name: ToolName;
  description: string;
  pathOf(written: string): string;
}

function writingTool(files: SharedFolders, { name, description, pathOf }: Writing): Tool {
  const placeOf = async (vorlId: string, path: string) => {
    const place = await files.changeable(vorlId, pathOf(path));
    if (place.info) fileAt(place);
    else refuseOddName(place);
    return place;
  };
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
      const touches = { path: place.path };
      const asked = { details: content, pin: pinOf([place]), owners: ownersAt(place), touches };
      const isOpen = reachesOut(place.name, content);
      const what = place.path + (isOpen ? `, ${REACHES_OUT}` : '');
      if (place.info)
        return { ...asked, effect: 'delete', summary: `Replace ${what} (${sizeText(place.info.bytes)})` };
      if (wasLeft(place, services, vorl.id))
        return { ...asked, effect: 'delete', summary: `Replace ${what}, which was moved away` };
      const effect = isOpen ? 'install' : effectOfNaming(place, context);
      return { ...asked, effect, summary: `Make ${what}` };
    },
    run: ({ path, content }, context) =>
      answered(async () => {
        const { vorl, approved } = context;
        const place = await placeOf(vorl.id, path);
        if (place.info && !approved)
          throw new FilesError(`${place.path} is there already, so it was left alone.`);
        const made = await textFile(place.name, content, context);
        // A yes to replacing a file says nothing of what the new one loads.
        const isAllowed = approved && reachesOut(place.name, content);
        const { bytes, remark } = isAllowed ? made : await sealed(place.name, made, context);
        if (pinOf([await placeOf(vorl.id, path)]) !== pinOf([place])) {
          throw new FilesError(`${place.path} changed just now, so it was left alone.`);
        }
        await onDisk(place.path, () => (place.info ? replaceFile : createFile)(place.absolute, bytes));
        return `${place.info ? 'Replaced' : 'Made'} ${place.path} (${sizeText(bytes.length)}).${remark}`;
      }),
  });
}

function movingTool(files: SharedFolders): Tool {
  const placesOf = async (vorlId: string, paths: { from: string; to: string }) => {
    const [from, to] = [await files.changeable(vorlId, paths.from), await files.changeable(vorlId, paths.to)];
    infoOf(from);
    if (to.info)
      throw new FilesError(`${to.path} is there already. Give the whole new path, with a free name.`);
    if (isWithin(to.absolute, from.absolute))
      throw new FilesError(`${from.path} can't be moved into itself.`);
    refuseOddName(to);
    return { from, to };
  };
  return defineTool({
    name: 'files_move',
    description: 'Move or rename a file or folder in the shared folders. It never replaces anything.',
    input: z.object({ from: sharedPath, to: sharedPath.describe('The whole new path, with its name') }),
    app: 'files',
    effect: 'modify',
    sessions: ['task'],
    async describe(paths, context) {
      const { services, vorl } = context;
      const { from, to } = await placesOf(vorl.id, paths);
      const isNewKind = endingOf(from.name) !== endingOf(to.name);
      // What is in the file isn't looked at.
      const isPage = isNewKind && isActiveContent(typeByName(to.name));
      const replaces = wasLeft(to, services, vorl.id);
      const named = from.name === to.name ? 'modify' : effectOfNaming(to, context);
      const effect = replaces ? 'delete' : isPage ? 'install' : named;
      const owners = ownersAt(from, to);
      const touches = { from: from.path, to: to.path };
      return { effect, summary: `Move ${from.path} to ${to.path}`, pin: pinOf([from]), owners, touches };
    },
    run: (paths, context) =>
      answered(async () => {
        const { from, to } = await placesOf(context.vorl.id, paths);
        await onDisk(from.path, () => moveFile(from.absolute, to.absolute));
        const inShort = `more from ${folderOf(from)} to ${folderOf(to)}`;
        tellQuietly(context, 'Moved: ', `${from.path} to ${to.path}`, inShort);
        return `Moved ${from.path} to ${to.path}.`;
      }),
  });
}

function removingTool(files: SharedFolders): Tool {
  const placesOf = async (vorlId: string, paths: string[]) => {
    const places = await Promise.all(paths.map((path) => files.changeable(vorlId, path)));
    for (const place of places) fileAt(place);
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
      if (summary.length > SUMMARY_ROOM) {
        throw new FilesError("That's more than one question can show them. Remove fewer files at a time.");
      }
      return { summary, roomy: true, pin: pinOf(places) };
    },
    run: ({ paths }, { vorl }) =>
      answered(async () => {
        const places = await placesOf(vorl.id, paths);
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

/** An allowed change in one folder allows others there, but not to take a file elsewhere. */
function ownersAt({ path, grant }: Place, to?: Place): ToolDescription['owners'] {
  const isElsewhere = to && to.grant.label !== grant.label;
  const about = `folder file write rename ${to ? path : grant.label}`;
  return { about, place: isElsewhere ? `${path} to ${to.path}` : `${grant.label}/` };
}

/** Whether a vorl has just moved away what was there: another file in its place replaces it. */
function wasLeft({ path }: Place, { store, clock }: ToolServices, vorlId: string): boolean {
  const since = timeAfter(clock.now(), -DAY_MS);
  const names = path.split('/');
  const places = names.map((_, at) => `moved ${names.slice(0, at + 1).join('/')} to `.toLowerCase());
  return store
    .listActivity({ vorlId, since, limit: MOST_STEPS })
    .some(
      ({ data }) =>
        data.tool === ('files_move' satisfies ToolName) &&
        places.some((place) => String(data.output).toLowerCase().startsWith(place)),
    );
}

const folderOf = ({ path, name }: Place): string => path.slice(0, -name.length - 1);

function named(lead: string, places: Place[]): string {
  return writeFileList(
    lead,
    places.map(({ path }) => path),
  );
}

function pinOf(places: Place[]): string {
  return JSON.stringify(places.map(({ absolute, info }) => [absolute, info?.bytes, info?.modifiedMs]));
}

/** Making something that runs is like installing it. */
function effectOfNaming({ name }: Place, context: DescribeContext): Effect {
  const runs = runsWhenOpened(name) && typeByName(name) === UNKNOWN_TYPE;
  return runs || (isProgram(name) && !isProgramWanted(name, context)) ? 'install' : 'modify';
}

/** Some systems read such a name as that of another file, and nobody can tell it from its looks. */
function refuseOddName({ path, name }: Place): void {
  if (/[<>:"|?*\p{Cc}\p{Bidi_Control}]|[. ]$/u.test(name)) {
    throw new FilesError(`${path} can't be a file's name. Use letters, numbers, spaces and dashes.`);
  }
}
