import { setImmediate } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { OpenAICompatibleProvider } from '../../core/models/openai/openai-provider.ts';
import type { HostMessage } from '../messages.ts';
import { openAsks } from './asks.ts';
import { createPhoneBrainClient } from './brain-client.ts';

test('words are heard as the brain writes them, and a turn that is called off stops its own run', async () => {
  const asked: HostMessage[] = [];
  const { askPhone, receive } = openAsks((ask) => asked.push(ask));
  const client = createPhoneBrainClient(askPhone);
  const brain = new OpenAICompatibleProvider({
    id: 'phone',
    baseURL: 'phone://brain',
    model: 'm',
    client,
    onDevice: true,
  });
  const heard: string[] = [];
  const turn = (signal?: AbortSignal) =>
    brain.runTurn({ system: '', tools: [], transcript: [], signal, onText: (words) => heard.push(words) });

  const answer = turn();
  await expect
    .poll(() => asked)
    .toMatchObject([{ id: 1, what: 'brain.run', args: { run: 1, stream: true } }]);
  receive({ t: 'brain.delta', id: 1, delta: { content: 'Good ' } });
  await expect.poll(() => heard.join('')).toContain('Good');
  receive({
    t: 'reply',
    id: 1,
    value: { content: 'Good morning', toolCalls: [], promptTokens: 5, outputTokens: 2 },
  });
  expect([(await answer).text, heard.join('')]).toEqual(['Good morning', 'Good morning']);

  const calledOff = new AbortController();
  const failure = turn(calledOff.signal).catch(String);
  await expect.poll(() => asked).toHaveLength(2);
  calledOff.abort();
  expect(asked[2]).toMatchObject({ what: 'brain.stop', args: { run: 2 } });
  // The brain may still be loading, or waiting for the app to come back.
  expect(await failure).toContain('aborted');
  receive({ t: 'brain.delta', id: 2, delta: { content: 'Too late' } });
  await setImmediate();
  expect(heard.join('')).toBe('Good morning');
});
