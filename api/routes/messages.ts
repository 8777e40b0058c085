// What the owner reads and writes in a vorl's chat.

import { z } from 'zod';
import { areSpans, MOST_PASTED, quotingPasted } from '../../core/foundation/text/pasted.ts';
import { callChannel } from '../../core/foundation/vocabulary/channels.ts';
import {
  attachmentsOf,
  LONGEST_MESSAGE,
  REACTIONS,
  readFiles,
} from '../../core/foundation/vocabulary/message-data.ts';
import { HttpError, readJsonBody, readPaging } from '../http.ts';
import type { RouteContext } from '../route-context.ts';

const id = z.string().max(80);

/** Which parts of a text its owner pasted: the first letter of each, and the one behind it. */
export const pastedParts = z
  .array(z.tuple([z.int(), z.int()]))
  .max(MOST_PASTED)
  .refine((parts) => areSpans(parts), 'Give the parts in their order.')
  .optional();

export const newMessage = z.object({
  text: z.string().max(LONGEST_MESSAGE),
  pasted: pastedParts,
  replyTo: id.nullish(),
  call: id.nullish(),
  talkedOver: z.boolean().optional(),
  think: z.boolean().optional(),
  attachments: z.array(id).max(50).optional(),
  voiceNote: z
    .object({
      seconds: z.number().positive().max(600),
      audio: id,
      peaks: z.array(z.number().min(0).max(100)).max(64).optional(),
    })
    .optional(),
});

export const reaction = z.object({ emoji: z.enum(REACTIONS).nullable() });
export const feedback = z.object({
  rating: z.union([z.literal(1), z.literal(-1)]),
  comment: z.string().max(2000).optional(),
});
export const questionAnswer = z.object({ answer: z.string().min(1).max(8000), pasted: pastedParts });

export function messageRoutes({ app, runtime, vorlOf, messageOf }: RouteContext): void {
  const { store } = runtime;

  app.get('/api/vorls/:id/messages', (c) => c.json(store.listMessages(vorlOf(c).id, readPaging(c))));

  app.post('/api/vorls/:id/messages', async (c) => {
    const vorl = vorlOf(c);
    const { text, call, ...options } = await readJsonBody(c, newMessage);
    return c.json(runtime.conversations.send(vorl.id, text, call ? callChannel(call) : 'web', options), 201);
  });

  app.get('/api/messages/:id/files', async (c) => {
    const message = messageOf(c);
    const { vorlId } = message;
    const attached = attachmentsOf(message.data).map(({ id }) => id);
    const paths = message.kind === 'file' ? readFiles(message).map((file) => file.path) : [];
    const isThere = (path: string) =>
      runtime.sharedFolders.fileInfo(vorlId, path).then(
        () => true,
        () => false,
      );
    const areThere = await Promise.all(paths.map(isThere));
    return c.json([
      ...attached.filter((id) => runtime.attachments?.get(id)),
      ...paths.filter((_, at) => areThere[at]),
    ]);
  });

  app.post('/api/messages/:id/react', async (c) => {
    const { id } = messageOf(c);
    const { emoji } = await readJsonBody(c, reaction);
    return c.json(runtime.reactions.react(id, 'owner', emoji));
  });

  app.post('/api/messages/:id/feedback', async (c) => {
    const { id, vorlId, authorId, taskId } = messageOf(c);
    const { rating, comment } = await readJsonBody(c, feedback);
    const about = { messageId: id, taskId: taskId ?? undefined, rating, comment };
    return c.json(runtime.reactions.giveFeedback(authorId ?? vorlId, about), 201);
  });

  app.post('/api/messages/:id/done', (c) => c.json(runtime.reminders.complete(c.req.param('id'))));
  app.post('/api/messages/:id/accept', (c) => c.json(runtime.suggestions.accept(messageOf(c).id), 201));
  app.post('/api/messages/:id/dismiss', (c) => c.json(runtime.suggestions.dismiss(messageOf(c).id)));

  app.post('/api/messages/:id/answer', async (c) => {
    const { id, vorlId } = messageOf(c);
    const { answer, pasted = [] } = await readJsonBody(c, questionAnswer);
    const isTaken = runtime.waitingCalls.answerQuestion(id, quotingPasted(answer, pasted), vorlId);
    if (!isTaken) throw new HttpError("This question isn't open anymore.", 409);
    return c.json(messageOf(c));
  });
}
