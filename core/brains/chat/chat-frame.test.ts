/*
 * Checks how a chat is cut to fit its brain: simpler tools for a small one, a few recent pictures
 * for one that can see, and a reply whose text was changed afterwards. The functions get plain
 * objects and a scripted provider, so no real model or file store is needed.
 */
import { expect, test } from 'vitest';
import type { Attachment, AttachmentStore } from '../../files/attachments.ts';
import type { TranscriptEntry } from '../../foundation/vocabulary/records.ts';
import { ScriptedProvider } from '../../models/scripted-provider.ts';
import type { RuntimeContext } from '../context.ts';
import { picturesForBrain, slimTool, withText } from './chat-frame.ts';

test('a small brain gets fewer words and fields, but every field that matters', () => {
  const { description, inputSchema } = slimTool({
    name: 'find_products',
    description: 'A long explanation.',
    inputSchema: {
      type: 'object',
      description: 'What to look for',
      properties: {
        query: { type: 'string', description: 'The search' },
        description: { anyOf: [{ type: 'string', description: 'In words' }] },
        min_price: { type: 'number' },
      },
      required: ['query', 'description'],
    },
  });
  expect(description).toMatch(/^Find products to buy online/);
  // The input has a field that is itself called "description". It has to stay, while the schema's
  // own descriptions go at every depth; min_price goes because find_products drops it for small
  // brains.
  expect(inputSchema).toEqual({
    type: 'object',
    properties: { query: { type: 'string' }, description: { anyOf: [{ type: 'string' }] } },
    required: ['query', 'description'],
  });
});

test('a brain that can see is shown the newest three pictures that are still there', async () => {
  const attachments: Partial<AttachmentStore> = {
    // Null stands for a picture that can't be found any more.
    ofVorl: (_, id) => (id === 'gone' ? null : ({ id } as Attachment)),
    picture: async ({ id }) => ({ mime: 'image/png', data: `data of ${id}` }),
  };
  const transcript: TranscriptEntry[] = [
    { role: 'user', text: 'old', images: [picture('a')] },
    { role: 'user', text: 'two', images: [picture('b'), picture('c')] },
    { role: 'assistant', text: 'nice', toolCalls: [] },
    { role: 'user', text: 'new', images: [picture('d'), picture('gone'), picture('e')] },
  ];
  const shownWith = (vision: boolean) =>
    picturesForBrain(
      { attachments, router: { brain: new ScriptedProvider({ vision }) } } as unknown as RuntimeContext,
      'vorl_1',
      transcript,
    );

  // Without vision the very same array comes back, not a copy.
  expect(await shownWith(false)).toBe(transcript);
  // Counted from the end, "e" and "d" take two of the three places, "gone" takes none, and "c"
  // gets the last. So "b" is left out, and the oldest entry stays as it was, with its picture
  // named but not filled in.
  expect(await shownWith(true)).toEqual([
    transcript[0],
    { role: 'user', text: 'two', images: [shown('c')] },
    transcript[2],
    { role: 'user', text: 'new', images: [shown('d'), shown('e')] },
  ]);
});

test("a rewritten reply drops the provider's own form of the old one", async () => {
  const brain = new ScriptedProvider({ replies: [{ text: ' Certainly! Yes. ' }] });
  const result = await brain.runTurn({ system: '', tools: [], transcript: [] });
  // The comparison is with the trimmed text, so spaces at the ends are no change and the same
  // result object comes back.
  expect(withText(result, 'Certainly! Yes.')).toBe(result);
  expect(withText(result, 'Yes.')).toMatchObject({ text: 'Yes.', message: { text: 'Yes.' } });
  expect(withText(result, 'Yes.').message).not.toHaveProperty('native');
});

/**
 * These can stand below the tests, as the test bodies run only once the whole file has been
 * evaluated.
 */
const picture = (id: string) => ({ id, mime: 'image/png' });
const shown = (id: string) => ({ id, mime: 'image/png', data: `data of ${id}` });
