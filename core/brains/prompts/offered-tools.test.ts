/*
 * Builds the real prompts and tool lists of a brain in several settings and checks that the text
 * names no tool that isn't offered with it. framesOf sets up a runtime for a setting and collects
 * the frames of chats, groups and projects, with the short ones last. The test then searches each
 * frame's text for names that look like tools and compares them with that same frame's tools. Two
 * more checks, one tool that must be told of and one that must not, keep it from passing on
 * prompts that say too little.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { type TestRuntimeOptions, testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { AttachmentStore } from '../../files/attachments.ts';
import { silentLogger as log } from '../../foundation/logger.ts';
import { openStore } from '../../foundation/storage/store.ts';
import type { Task } from '../../foundation/vocabulary/records.ts';
import { BrowserPool } from '../../web/browser/browser-pool.ts';
import { conversationFrame } from '../chat/chat-frame.ts';
import { groupFrame } from '../groups/group-prompt.ts';
import { seatOf } from '../groups/roster.ts';
import { taskBrief, taskFrame } from '../projects/project-session.ts';

/**
 * Left out on the phone, along with background work.
 */
const WORKSPACE = ['run_command', 'read_file', 'write_file', 'list_files', 'earlier_files'];

/** Each setting with a tool that its prompts tell of, and one that it lacks. */
test.each([
  ['a computer', { hasFiles: true, hasBrowser: true }, 'browser_login', 'mail_send'],
  ['a computer without a browser', { hasFiles: true }, 'find_businesses', 'browser_login'],
  ['an unpaired phone', { isPhone: true }, 'search_web', 'create_routine'],
  ['a child without the web', { hasFiles: true, hasBrowser: true, noWeb: true }, 'send_file', 'search_web'],
] as [string, Setting, string, string][])(
  'on %s, a brain is told only of tools that it is offered',
  async (_, setting, told, lacking) => {
    const frames = await framesOf(setting);

    // Each frame is checked against its own tools, so a name that is fine in a project still fails
    // in a chat that lacks it.
    const wronglyNamed = Object.entries(frames).flatMap(([where, { system, tools }]) => {
      // Tool descriptions are searched too, since one tool's description may send the brain to
      // another.
      const words = [system, ...tools.map(({ description }) => description)].join('\n');
      // The names of a tool's top-level inputs count as known, because a text may rightly mention
      // an input with an underscore.
      const known = tools.flatMap(({ name, inputSchema }) => [
        name,
        ...Object.keys(inputSchema.properties ?? {}),
      ]);
      // Finds lower-case words joined by underscores, such as set_alarm. A name without an
      // underscore, such as remember, isn't looked for, and "task_1" or "att_…" doesn't match
      // because letters must follow the underscore. With no match at all the set is empty.
      const named = new Set(words.match(/\b[a-z]+(?:_[a-z]+)+\b/g));
      return [...named].filter((name) => !known.includes(name)).map((name) => `${name} in the ${where}`);
    });
    expect(wronglyNamed).toEqual([]);
    const prompts = Object.values(frames)
      .map(({ system }) => system)
      .join('\n');
    // One prompt that tells of the tool is enough, but the lacking one may stand in none of them.
    expect(prompts).toContain(told);
    expect(prompts).not.toContain(lacking);
  },
);

interface Setting {
  /** Attachments and a shared folder. */
  hasFiles?: boolean;
  hasBrowser?: boolean;
  isPhone?: boolean;
  noWeb?: boolean;
}

async function framesOf({ hasFiles, hasBrowser, isPhone, noWeb }: Setting) {
  const dataDir = mkdtempSync(join(tmpdir(), 'kelvo-'));
  onTestFinished(() => rmSync(dataDir, { recursive: true }));
  const store = openStore(':memory:');
  // A setting that is off spreads undefined or false, which adds no key, so the runtime sees the
  // option as left out.
  const options: TestRuntimeOptions = {
    store,
    ...(hasFiles && { attachments: new AttachmentStore({ store, dataDir }) }),
    // It is never started.
    ...(hasBrowser && {
      browser: new BrowserPool({
        dataDir,
        log,
        executablePath: process.execPath,
        allowPrivateNetwork: false,
      }),
    }),
    ...(isPhone && { background: false, withoutTools: WORKSPACE }),
  };
  const { runtime, context, owner, vorl, addTask } = testRuntime(options);
  // Has to come before the frames are built. Everything but the web stays allowed.
  if (noWeb) vi.spyOn(runtime.family, 'allows').mockImplementation((what) => what !== 'web');
  if (hasFiles) {
    store.insertFolderGrant({
      id: 'fld_1',
      vorlId: vorl.id,
      path: dataDir,
      label: 'Papers',
      access: 'readwrite',
      createdAt: vorl.createdAt,
    });
  }
  store.insertPlugin({
    id: 'app_1',
    vorlId: vorl.id,
    name: 'playbooks',
    title: 'Playbooks',
    description: '',
    source: 'playbooks',
    root: null,
    servers: {},
    skills: [{ name: 'trains', description: '', path: '', content: 'Book early.' }],
    effects: {},
    enabled: true,
    createdAt: vorl.createdAt,
  });
  const mo = runtime.vorls.create(owner.id, { vorlName: 'Mo' });
  // A missing seat fails the test here; expect.fail never returns, so seat can't be undefined
  // below.
  const seat = seatOf(store, runtime.groups.create(owner.id, [vorl.id, mo.id]), vorl.id) ?? expect.fail();
  // The brief of a project is text that the brain reads as well, so it is joined to the system
  // prompt and checked with it.
  const withBrief = async (task: Task) => {
    const { system, tools } = await taskFrame(context, task, vorl);
    return { system: `${system}\n${taskBrief(context, task, vorl)}`, tools };
  };

  const full = {
    chat: await conversationFrame(context, vorl),
    group: await groupFrame(context, seat),
    project: await withBrief(addTask()),
    helper: await withBrief(addTask({ id: 'task_2', origin: 'vorl', parentId: 'task_1' })),
    research: await withBrief(addTask({ id: 'task_3', origin: 'proactive', mode: 'background' })),
  };
  // Switched only after the full frames have been awaited; any earlier, and those would be built
  // in short mode too.
  runtime.shortMode.set(true);
  return {
    ...full,
    'short chat': await conversationFrame(context, vorl),
    'short group': await groupFrame(context, seat),
  };
}
