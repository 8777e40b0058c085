/*
 * Pins down how ToolRegistry offers, finds, validates and describes tools, and what toJsonSchema
 * makes of a zod schema. A small factory builds harmless tools, and each test overrides just the
 * fields it is about. Offering runs through forVorl and lookup, so providers, sessions, modes and
 * the gate are tried together. Validating and describing are static, and need a tool but no
 * registry.
 */
import { describe, expect, test } from 'vitest';
import { z } from 'zod';
import { ToolRegistry } from './registry.ts';
import { type DescribeContext, type Tool, toJsonSchema } from './tool.ts';

/**
 * An empty object will do: the describe functions in these tests take no notice of their context,
 * and the registry only hands it on.
 */
const context = {} as DescribeContext;

/**
 * The changes are spread last, so a test can replace any default, the effect and the sessions
 * included.
 */
function tool(name: string, changes: Partial<Tool> = {}): Tool {
  return {
    name,
    description: `What ${name} does`,
    input: z.object({}),
    app: 'kelvo',
    effect: 'read',
    sessions: ['task'],
    run: async () => ({ content: '' }),
    ...changes,
  };
}

const names = (tools: Tool[]) => tools.map((each) => each.name);

describe('offering tools', () => {
  // Each row gives the changes, then the modes and the sessions in which the tool must show up.
  // All four pairs of mode and session are tried, so a tool that is offered too widely fails as
  // surely as one that is missing.
  test.each<[string, Partial<Tool>, string[], string[]]>([
    ['one that reads', { effect: 'read' }, ['active', 'background'], ['task']],
    ['one that works in the workspace', { effect: 'workspace' }, ['active'], ['task']],
    ['one whose effect depends on its input', { effect: () => 'delete' }, ['active', 'background'], ['task']],
    ['one for active projects only', { effect: 'read', activeOnly: true }, ['active'], ['task']],
    ['one for chats', { sessions: ['conversation'] }, ['active', 'background'], ['conversation']],
  ])('%s', async (_, changes, modes, sessions) => {
    const registry = new ToolRegistry([tool('it', changes)]);
    for (const mode of ['active', 'background'] as const) {
      for (const session of ['task', 'conversation'] as const) {
        const offered = modes.includes(mode) && sessions.includes(session);
        const found = names(await registry.forVorl('vorl_1', session, mode));
        expect(found, `${mode} ${session}`).toEqual(offered ? ['it'] : []);
      }
    }
  });

  test('comes in the order of names, own tools first where two share a name, without providers that fail', async () => {
    const own = tool('recall');
    const registry = new ToolRegistry([own, tool('ask_owner')]);
    const mail = tool('mail_send');
    // This "recall" is another object than `own`, so the check by identity below tells which of
    // the two won. The "mail_send" of the third provider loses to `mail` in the same way.
    registry.addProvider({ toolsFor: async () => [tool('recall'), mail] });
    registry.addProvider({ toolsFor: () => Promise.reject(new Error('not connected')) });
    registry.addProvider({ toolsFor: async () => [tool('mail_send'), tool('files_find')] });
    registry.addProvider({ sessions: ['conversation'], toolsFor: async () => [tool('chat_only')] });

    const offered = await registry.forVorl('vorl_1', 'task', 'active');
    expect(names(offered)).toEqual(['ask_owner', 'files_find', 'mail_send', 'recall']);
    expect(offered).toContain(own);
    expect(await registry.lookup('vorl_1', 'mail_send')).toBe(mail);
    // With a session given, a provider that serves only conversations isn't even asked.
    expect(await registry.lookup('vorl_1', 'chat_only', 'task')).toBeUndefined();
  });

  test('hides what the gate refuses, also from a brain that calls it by name', async () => {
    const registry = new ToolRegistry([tool('search_web', { app: 'web' }), tool('recall')]);
    // The gate is set after the tools are registered, and still hides one of them, since it is
    // asked at each call.
    registry.setGate(({ app }) => app !== 'web');
    expect(names(await registry.forVorl('vorl_1', 'task', 'active'))).toEqual(['recall']);
    expect(await registry.lookup('vorl_1', 'search_web', 'task')).toBeUndefined();
  });

  // 65 letters are one more than a name may have, and the empty name has one too few.
  test.each(['two words', 'a'.repeat(65), ''])('refuses the name "%s"', (name) => {
    expect(() => new ToolRegistry([tool(name)])).toThrow(`Invalid tool name: ${name}`);
  });
});

test('the brain is asked for no field that has a default, and gets an object whatever the schema is', () => {
  const schema = toJsonSchema(
    z.object({ query: z.string().describe('What to find'), count: z.number().default(5) }),
  );
  expect(schema).toMatchObject({
    type: 'object',
    required: ['query'],
    properties: { query: { description: 'What to find' } },
  });
  expect(schema).not.toHaveProperty('$schema');
  // A schema that is no object turns into an object without properties, which allows none either.
  expect(toJsonSchema(z.string())).toEqual({ type: 'object', properties: {}, additionalProperties: false });
});

test('input gets its defaults, or comes back with its first five problems', () => {
  // Seven required fields, "a" to "g", of which the input fills one. Six problems are left, "b" to
  // "g", and the last is cut off.
  const fields = Object.fromEntries([...'abcdefg'].map((name) => [name, z.string()]));
  const strict = tool('mail_send', { input: z.object(fields) });
  const answer = ToolRegistry.validate(strict, { a: 'fine' });
  expect(answer).toMatchObject({
    ok: false,
    error: expect.stringMatching(/^Invalid input for mail_send: b: /),
  });
  expect(answer.ok ? [] : answer.error.split('; ')).toHaveLength(5);

  const mild = tool('recall', { input: z.object({ count: z.number().default(5) }) });
  // Left out altogether, the input counts as an empty object, so the default still fills in.
  expect(ToolRegistry.validate(mild)).toEqual({ ok: true, value: { count: 5 } });
});

describe('describing a call', () => {
  test('takes from the tool what its own description leaves out', async () => {
    const described = tool('run_command', {
      effect: 'workspace',
      // Never shown here: the summary from `describe` goes before this one.
      summarize: () => '$ ls',
      describe: async () => ({ effect: 'delete', pin: '', roomy: true, summary: 'x'.repeat(300) }),
    });
    // `roomy` makes room for all 300 letters, so no details are needed, and is itself left out of
    // the answer. `pin` passes through, and the effect of this one call replaces that of the tool.
    expect(await ToolRegistry.describe(described, {}, context)).toEqual({
      effect: 'delete',
      app: 'kelvo',
      summary: 'x'.repeat(300),
      details: null,
      problem: null,
      pin: '',
    });
  });

  test('a description that fails becomes the problem of the call', async () => {
    const failing = tool('mail_reply', {
      effect: () => 'communicate',
      summarize: () => {
        throw new Error('no subject');
      },
      describe: () => Promise.reject(new Error('That email is gone.')),
    });
    // With both functions failing, the summary is made of the name and the input with its keys in
    // order, so {b, a} comes out as {"a", "b"}. The effect still comes from the tool's own
    // function.
    expect(await ToolRegistry.describe(failing, { b: 1, a: 2 }, context)).toEqual({
      effect: 'communicate',
      app: 'kelvo',
      summary: 'mail_reply {"a":2,"b":1}',
      details: null,
      problem: 'That email is gone.',
    });
  });

  test('cuts a long summary to one line, and has all of it below', async () => {
    const wordy = tool('start_task', { describe: async () => ({ summary: 'x'.repeat(300) }) });
    const { summary, details } = await ToolRegistry.describe(wordy, {}, context);
    // 239 letters and the ellipsis make a line of 240 characters.
    expect(summary).toBe(`${'x'.repeat(239)}…`);
    expect(details).toBe('x'.repeat(300));
  });
});
