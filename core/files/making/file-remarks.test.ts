/*
 * Holds remarksOn to one second of processor time for a text with 3000 pictures and 3000 links.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { remarksOn } from './file-remarks.ts';

test('to tell who could hear of a file with thousands of pictures and links takes no time', () => {
  const { context, vorl, addTask } = testRuntime();
  const pictures = Array.from({ length: 3000 }, (_, at) => `![](https://tea.example/${at})`).join('\n');
  const links = pictures.replaceAll('![](https://tea', '[Tea](https://cup');
  const start = process.threadCpuUsage();
  const text = `${pictures}\n${links}`;
  const remarks = remarksOn('Tea.md', { text }, { services: context.services, vorl, task: addTask() });
  expect(process.threadCpuUsage(start).user / 1000).toBeLessThan(1000);
  // One is for the pictures, one for the links. These need a site of their own: links to one that
  // already loads are left out.
  expect(remarks).toHaveLength(2);
});
