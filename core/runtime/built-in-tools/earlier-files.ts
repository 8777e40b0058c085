// How a project goes on with what an earlier one made. It sees no other files: a page may have had somebody leave them there for
// it, and what it makes or sends could carry them along.

import { z } from 'zod';
import { COULD_RUN, isPlain } from '../../files/plain-files.ts';
import { truncate } from '../../foundation/text/text.ts';
import type { Task } from '../../foundation/vocabulary/records.ts';
import { answered, failed } from '../../tools/tool.ts';
import type { Computer, WorkspaceEntry } from '../../web/computers/computer.ts';
import { HAS_FILES, MOST_ENTRIES } from '../../web/computers/workspace-files.ts';
import { defineBuiltInTool, type RuntimeServices } from './runtime-services.ts';

/**
 * Counts projects with a folder of their own, even those that turn out to be empty. The entry for
 * older projects comes on top, so a list can have 21.
 */
const MOST_PROJECTS = 20;
const MOST_NAMED = 10;
const DEEPEST = 20;
/**
 * Serves both as the answer to an empty list and as the error for an unknown id.
 */
const NONE_LEFT = 'No such project left files.';

/**
 * One tool with two uses: without `task_id` it lists, with one it copies. It is declared as
 * reading, and `describe` raises that to “install” once programs would come along.
 */
export const earlierFiles = defineBuiltInTool({
  name: 'earlier_files',
  description:
    'Your workspace has the files of this project alone. This copies those of an earlier one there, before you make any yourself. ' +
    'Without task_id, it tells which projects left files. Programs stay behind, unless you ask for them: then the owner has to agree.',
  input: z.object({ task_id: z.string().optional(), with_programs: z.boolean().default(false) }),
  app: 'computer',
  effect: 'read',
  sessions: ['task'],
  activeOnly: true,
  // An unknown id already throws here, through `filesOf`.
  async describe({ task_id, with_programs }, { services, vorl, task }) {
    if (!task_id) return { summary: 'Look which projects left files' };
    const { title, files } = await filesOf(task_id, services, vorl.id, task);
    const summary = `Go on with the files of “${title}”`;
    const programs = with_programs ? files.filter(couldRun) : [];
    // Asking for programs where there are none changes nothing: the call stays a read.
    if (programs.length === 0) return { summary };
    const own = services.computers.forProject(vorl.id, task);
    // Looked up before the card is described, so the owner isn't asked about programs for a
    // workspace that has files already.
    if ((await own.listFiles('.', 1)).length > 0) throw new Error(HAS_FILES);
    // The summary names ten programs at most, while `pin` holds every one of them, each on its own
    // line.
    return {
      summary: `${summary}, ${COULD_RUN}: ${named(programs)}`,
      effect: 'install',
      roomy: true,
      pin: programs.join('\n'),
    };
  },
  run: ({ task_id, with_programs }, { services, vorl, task }) =>
    answered(async () => {
      if (!task_id) {
        const left = await filesLeft(services, vorl.id, task);
        return (
          left.map(({ id, title, files }) => `${id} · ${title}: ${named(files)}`).join('\n') || NONE_LEFT
        );
      }
      // Comes after the listing, which works without a project too.
      if (!task) return failed('Only a project has a workspace.');
      // The files are looked up anew, so this goes by what is there now, not by what `describe`
      // saw.
      const { folder, files } = await filesOf(task_id, services, vorl.id, task);
      const copied = with_programs ? files : files.filter(isPlain);
      const behind = with_programs ? [] : files.filter(couldRun);
      await services.computers.forProject(vorl.id, task).beginWith?.(folder, copied);
      const more = behind.length > 0 ? `. Left behind: ${named(behind)}` : '';
      return `In your workspace now: ${named(copied) || 'nothing'}${more}`;
    }),
});

/**
 * Matches “.git/config” and “app/.git/HEAD”, but neither “.gitignore” nor “.github/ci.yml”.
 */
const isGits = (file: string): boolean => /(?:^|\/)\.git\//.test(file);
const couldRun = (file: string): boolean => !isPlain(file);
/** Git's own files, of which there are many, come last. */
const named = (files: string[]): string =>
  [...files.filter((file) => !isGits(file)), ...files.filter(isGits)].slice(0, MOST_NAMED).join(', ') +
  (files.length > MOST_NAMED ? ` and ${files.length - MOST_NAMED} more` : '');

interface Left {
  id: string;
  title: string;
  folder: string;
  /** With each folder that is too full to be looked through. */
  files: string[];
}

/**
 * Searches the same list that the model is shown, so a project beyond its limit can't be reached
 * by id either. “older” is a valid id here.
 */
async function filesOf(id: string, ...where: Parameters<typeof filesLeft>): Promise<Left> {
  const left = (await filesLeft(...where)).find((one) => one.id === id);
  if (!left) throw new Error(NONE_LEFT);
  return left;
}

/** The latest projects whose files this one doesn't see. */
async function filesLeft(
  { store, computers }: RuntimeServices,
  vorlId: string,
  task: Task | null,
): Promise<Left[]> {
  const computer = computers.for(vorlId);
  const entries = await computer.listFiles('.', 1);
  const folders = new Set(entries.map(({ path }) => path));
  // Without this, a project would be offered its own files as those of an earlier one.
  if (task) folders.delete(computers.folderOf(task));
  const left: Left[] = [];
  for (const one of store.listTasks(vorlId)) {
    const folder = computers.folderOf(one);
    // `delete` answers two questions at once: whether the folder exists, and whether an earlier
    // round has already taken it. So no folder is listed twice.
    if (left.length === MOST_PROJECTS || !folders.delete(folder)) continue;
    const files = await filesIn(computer, await computer.listFiles(folder, 1));
    const title = truncate(one.ownerRequest || one.title, 80);
    // Paths become relative to the folder: with the folder “task_1”, “task_1/notes.md” turns into
    // “notes.md”.
    left.push({ id: one.id, title, folder, files: files.map((path) => path.slice(folder.length + 1)) });
  }
  // From before each project had a folder of its own
  const older = entries.filter(({ path }) => !/^\.?(?:task|rtn|trg)_/.test(path));
  // Here the folder is the top of the workspace, so the paths stay whole.
  left.push({ id: 'older', title: 'All older projects', folder: '.', files: await filesIn(computer, older) });
  return left.filter(({ files }) => files.length > 0);
}

async function filesIn(computer: Computer, entries: WorkspaceEntry[]): Promise<string[]> {
  const files: string[] = [];
  for (const { path, type } of entries) {
    const inside = type === 'dir' ? await computer.listFiles(path, DEEPEST) : [];
    // A listing of exactly `MOST_ENTRIES` is taken as cut short, so the folder itself is named,
    // with a slash at its end, instead of a part of its files. What is neither a file nor a folder
    // adds nothing.
    if (type === 'file') files.push(path);
    else if (inside.length === MOST_ENTRIES) files.push(`${path}/`);
    else files.push(...inside.filter((entry) => entry.type === 'file').map((entry) => entry.path));
  }
  return files;
}
