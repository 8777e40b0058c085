// How a project goes on with what an earlier one made. It sees no other files: a page may have had somebody leave them there for
// it, and what it makes or sends could carry them along.

import { z } from 'zod';
import { truncate } from '../../foundation/text/text.ts';
import type { Task } from '../../foundation/vocabulary/records.ts';
import { hearsNobody, isNamed } from '../../tools/spoken-of.ts';
import { answered, failed } from '../../tools/tool.ts';
import { defineBuiltInTool, type RuntimeServices } from './runtime-services.ts';

const MOST_PROJECTS = 20;
const MOST_NAMED = 10;
const COPY_MS = 120_000;
const NONE_LEFT = 'No such project left files.';

export const takeUpFiles = defineBuiltInTool({
  name: 'take_up_files',
  description:
    'Your workspace has the files of this project alone. To go on with what an earlier one made, copy its files there with this, ' +
    'before you make any yourself. Without task_id, it tells which projects left files.',
  input: z.object({ task_id: z.string().optional() }),
  app: 'computer',
  effect: 'workspace',
  sessions: ['task'],
  async describe({ task_id }, { services, vorl, task, ownerMessage = null }) {
    if (!task_id) return { summary: 'Look which projects left files' };
    const left = (await filesLeft(services, vorl.id, task)).find(({ id }) => id === task_id);
    if (!left) throw new Error(NONE_LEFT);
    const { ownerRequest, title, names } = left;
    const turn = { vorl, task, ownerMessage };
    const isMeant = hearsNobody(services.store, turn) || isNamed(services.store, turn, ownerRequest ?? '');
    const asked = truncate(ownerRequest || title, 80);
    return { summary: `Go on with the files of “${asked}”: ${names}`, asksEachTime: !isMeant };
  },
  run: ({ task_id }, { services, vorl, task }) =>
    answered(async () => {
      const left = await filesLeft(services, vorl.id, task);
      if (!task_id)
        return left.map(({ id, title, names }) => `${id} · ${title}: ${names}`).join('\n') || NONE_LEFT;
      const taken = left.find(({ id }) => id === task_id);
      if (!taken || !task) return failed(NONE_LEFT);
      const to = services.computers.folderOf(task);
      const copy = `mkdir -p ${to} && cp -Rp ${services.computers.folderOf(taken)}/. ${to}`;
      const { exitCode, stderr } = await services.computers.for(vorl.id).exec(copy, { timeoutMs: COPY_MS });
      return exitCode === 0 ? `In your workspace now: ${taken.names}` : failed(stderr);
    }),
});

/** The latest projects whose files this one doesn't see. */
async function filesLeft({ store, computers }: RuntimeServices, vorlId: string, task: Task | null) {
  const computer = computers.for(vorlId);
  const folders = new Set((await computer.listFiles('.', 1)).map(({ path }) => path));
  if (task) folders.delete(computers.folderOf(task));
  const left: (Task & { names: string })[] = [];
  for (const one of store.listTasks(vorlId)) {
    const folder = computers.folderOf(one);
    if (left.length === MOST_PROJECTS || !folders.delete(folder)) continue;
    const files = (await computer.listFiles(folder, 1)).map(({ path }) => path.slice(folder.length + 1));
    const more = files.length > MOST_NAMED ? ` and ${files.length - MOST_NAMED} more` : '';
    if (files.length > 0) left.push({ ...one, names: files.slice(0, MOST_NAMED).join(', ') + more });
  }
  return left;
}
