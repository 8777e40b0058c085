/*
 * Imports the modules beside it, takes each exported value with a `run` as a tool, and names those
 * missing from BUILTIN_TOOLS. The count check keeps an empty search from passing.
 */
import { globSync } from 'node:fs';
import { expect, test } from 'vitest';
import type { Tool } from '../../tools/tool.ts';
import { BUILTIN_TOOLS } from './catalogue.ts';

test('every tool that is written in this folder is one that vorls have', async () => {
  const files = globSync('*.ts', { cwd: import.meta.dirname, exclude: ['*.test.ts'] });
  const modules = await Promise.all(files.map((file) => import(`./${file}`)));
  const tools = modules.flatMap<Partial<Tool>>(Object.values).filter(({ run }) => run);
  expect(tools.length).toBeGreaterThan(0);
  expect(tools.filter((tool) => !BUILTIN_TOOLS.includes(tool as Tool)).map(({ name }) => name)).toEqual([]);
});
