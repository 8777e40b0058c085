import { expect, test } from 'vitest';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import type { Plugin } from '../foundation/vocabulary/records.ts';
import type { ToolContext } from '../tools/tool.ts';
import { appTool } from './app-tool.ts';

test.each([
  ['Added.', 'Changed in Lists: add item (Oat milk)'],
  ['{"id": 7, "error": null}', 'Changed in Lists: add item (Oat milk)'],
  ['Error: no such list', undefined],
  ['{"success": false}', undefined],
  ['{"error": {"code": 404}}', undefined],
])('after an app has answered %j, the chat tells: %s', async (content, line) => {
  const { context, vorl, store } = testRuntime();
  const lists = { name: 'lists', title: 'Lists', effects: {} } as Plugin;
  const tool = appTool('lists__add_item', lists, { name: 'add_item' }, async () => ({ content }));
  const result = await tool.run({ name: 'Oat milk' }, {
    ...context,
    vorl,
    task: null,
  } as unknown as ToolContext);
  expect(result.isError ?? false).toBe(line === undefined);
  expect(store.findMessages(vorl.id, { kind: 'notice' })[0]?.text).toBe(line);
});
