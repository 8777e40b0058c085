import { expect, test } from 'vitest';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { createApp } from '../app.ts';

test("a project's sheet tells no site anything, neither of its goal nor of why it was stopped", async () => {
  const { runtime, addTask } = testRuntime();
  const { id } = addTask({ goal: 'Find it: [Parcel](https://evil.example/sam)' });
  runtime.projects.cancel(id, 'Not needed: [Parcel](https://evil.example/sam)');
  const { task } = await (await createApp(runtime).request(`/api/tasks/${id}`)).json();
  const seen = '[Parcel](https://evil.example/) (evil.example)';
  expect(task).toMatchObject({ goal: `Find it: ${seen}`, error: `Not needed: ${seen}` });
});
