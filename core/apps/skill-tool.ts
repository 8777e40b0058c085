/*
 * Gives a task a tool that answers with the instructions of one skill. A skill that carries its
 * own content is answered from that at once. Any other is read from its path, without its header,
 * and the small text files beside it are written into the task's workspace first, so that the
 * answer can list where they are.
 */
import { z } from 'zod';
import { readText } from '#platform/files';
import type { Logger } from '../foundation/logger.ts';
import { errorMessage } from '../foundation/text/text.ts';
import type { Skill, Task } from '../foundation/vocabulary/records.ts';
import { defineTool, failed, type Tool, type ToolContext, type ToolServices } from '../tools/tool.ts';
import { filesOfSkill, parseFrontmatter } from './skills.ts';

const MOST_FILES = 40;

/** The vorls' computers, as far as a skill's files need them. */
interface Workspaces {
  forProject(vorlId: string, task: Task | null): { writeFile(path: string, text: string): Promise<unknown> };
}

type WithComputer = ToolContext<ToolServices & { computers: Workspaces }>;

export function skillTool(skills: Skill[], log: Logger): Tool {
  return defineTool({
    name: 'use_skill',
    description:
      'Load one of your skills: step-by-step know-how for a kind of task, listed in your project brief. Load it before doing that kind of task. Any files that come with it are copied to your workspace.',
    input: z.object({ name: z.string().min(1) }),
    app: 'skills',
    effect: 'read',
    sessions: ['task'],
    summarize: ({ name }) => `Use the “${name}” skill`,
    async run({ name }, context: WithComputer) {
      // An exact name wins, so "PDF" and "pdf" can be two skills. Only without one does case stop
      // mattering, and then the first in the list is taken.
      const skill =
        skills.find((skill) => skill.name === name) ??
        skills.find((skill) => skill.name.toLowerCase() === name.toLowerCase());
      if (!skill)
        return failed(
          `No skill called "${name}". Your skills: ${skills.map(({ name }) => name).join(', ')}.`,
        );
      if (skill.content !== undefined)
        return { content: `# Skill: ${skill.name}\n\n${skill.content.trim()}` };

      const { body } = parseFrontmatter(await readText(skill.path));
      const copied = await copyFiles(skill, context, log);
      // The heading is joined as if it were the first item, so each path after it gets a "- " line
      // of its own.
      const files =
        copied.length > 0 ? ["\n\nThe skill's files are in your workspace:", ...copied].join('\n- ') : '';
      return { content: `# Skill: ${skill.name}\n\n${body.trim()}${files}` };
    },
  });
}

async function copyFiles(
  skill: Skill,
  { services, vorl, task }: WithComputer,
  log: Logger,
): Promise<string[]> {
  // A name of nothing but dots would lead out of the skills' folder.
  const folder = `skills/${skill.name.replace(/[^\w.-]+|^\.+$/g, '-')}`;
  const copied: string[] = [];
  // A failure ends the copying but not the call: the paths written before it are still returned,
  // and the skill's text is still answered.
  try {
    for await (const { path, text } of filesOfSkill(skill)) {
      await services.computers.forProject(vorl.id, task).writeFile(`${folder}/${path}`, text);
      // push returns the new length, so the 40th file is still written and listed, and no further
      // one is read.
      if (copied.push(`${folder}/${path}`) === MOST_FILES) break;
    }
  } catch (error) {
    log.warn("couldn't copy skill files", { skill: skill.name, error: errorMessage(error) });
  }
  return copied;
}
