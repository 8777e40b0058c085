// A skill is know-how for a kind of task: a Markdown file with a small header, and the files beside it.

import { fileInfo, fileName, listFolder, parentFolder, readText, resolvePath } from '#platform/files';
import { asPhrase } from '../foundation/text/text.ts';
import type { Skill } from '../foundation/vocabulary/records.ts';

export const SKILL_FILE = 'SKILL.md';

const DEEPEST_FOLDER = 3;
const LARGEST_FILE_BYTES = 200_000;

/** What joins the indented lines below a header's key, by the sign that stands in place of its value. */
const BLOCK_JOINS = new Map([
  ['|', '\n'],
  ['|-', '\n'],
  ['>', ' '],
  ['>-', ' '],
]);

export function parseFrontmatter(text: string): { data: Record<string, string>; body: string } {
  const [whole, header] = /^---\r?\n([\s\S]*?)\r?\n---(?:\r?\n|$)/.exec(text) ?? [];
  if (!whole || header === undefined) return { data: {}, body: text };

  const fields = header.replaceAll('\r\n', '\n').matchAll(/^([\w-]+):(.*)((?:\n[ \t].*)*)/gm);
  const data = [...fields].map(([, key, value = '', below = '']) => {
    const join = BLOCK_JOINS.get(value.trim());
    const [first = '', ...more] = [value, ...below.split('\n').slice(1)].map((line) => line.trim());
    return [
      key,
      join
        ? more.join(join)
        : [first, ...more]
            .join(' ')
            .trim()
            .replace(/^(["'])(.*)\1$/, '$2'),
    ];
  });
  return { data: Object.fromEntries(data), body: text.slice(whole.length) };
}

/** The skill that a file or folder is, or else those of the folders in it. What can't be read is left out. */
export async function findSkills(path: string): Promise<Skill[]> {
  const info = await fileInfo(path).catch(() => null);
  if (info?.kind === 'file') return readSkill(path);
  if (info?.kind !== 'folder') return [];

  const names = (await listFolder(path).catch(() => [])).map(({ name }) => name);
  const folders = names.includes(SKILL_FILE) ? ['.'] : names.sort((a, b) => a.localeCompare(b));
  return (await Promise.all(folders.map((name) => readSkill(resolvePath(path, name, SKILL_FILE))))).flat();
}

async function readSkill(path: string): Promise<Skill[]> {
  try {
    const { name, description = '' } = parseFrontmatter(await readText(path)).data;
    return [{ name: asPhrase(name || fileName(parentFolder(path)), 40), description, path }];
  } catch {
    return [];
  }
}

/** The small text files that come with a skill. Links are passed over: they could lead to anything private. */
export async function* filesOfSkill(
  skill: Skill,
  within: string[] = [],
): AsyncGenerator<{ path: string; text: string }> {
  const folder = resolvePath(parentFolder(skill.path), ...within);
  for (const { name, kind } of await listFolder(folder)) {
    const path = resolvePath(folder, name);
    if (name.startsWith('.') || name === 'node_modules' || path === skill.path) continue;
    if (kind === 'folder' && within.length < DEEPEST_FOLDER) yield* filesOfSkill(skill, [...within, name]);
    if (kind !== 'file' || ((await fileInfo(path))?.bytes ?? 0) > LARGEST_FILE_BYTES) continue;
    const text = await readText(path);
    if (!text.includes('\0')) yield { path: [...within, name].join('/'), text };
  }
}
