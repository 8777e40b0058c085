// What a vorl has learned, for its owner to keep, reword or take back.

import type { Context } from 'hono';
import { z } from 'zod';
import { HttpError, readJsonBody } from '../http.ts';
import type { RouteContext } from '../route-context.ts';

/**
 * May be left out, but not sent blank: three spaces are trimmed to nothing and fail the minimum of
 * one.
 */
const words = (most: number) => z.string().trim().min(1).max(most).optional();
/**
 * Zod drops unknown keys before this runs, so a body with only a misspelt field counts as empty
 * and is refused.
 */
const changesSomething = (change: object) => Object.keys(change).length > 0;

export const lessonChange = z
  .object({ content: words(600), pinned: z.boolean().optional() })
  .refine(changesSomething, 'Say what to change: content or pinned.');
export const playbookChange = z
  .object({ content: words(4000), description: words(200) })
  .refine(changesSomething, 'Say what to change: content or description.');
export const learningSwitch = z.object({ enabled: z.boolean() });

export function learnedRoutes({ app, runtime: { learning, writing }, vorlOf }: RouteContext): void {
  /** Has the owner's other windows follow a change, and gives its answer. */
  function changed<Answer>(c: Context, answer: Answer): Answer {
    // Callers pass the finished change as `answer`, and arguments are evaluated before the call.
    // So the news goes out after the change is made, and an edit that throws announces nothing.
    writing.listsChanged(vorlOf(c).id);
    return answer;
  }

  app.get('/api/vorls/:id/learned', (c) => c.json(learning.view(vorlOf(c).id)));

  app.put('/api/vorls/:id/learning', async (c) => {
    const { id } = vorlOf(c);
    learning.setEnabled(id, (await readJsonBody(c, learningSwitch)).enabled);
    // Reads the switch back instead of echoing the request, so the answer is what is now in force.
    return c.json(changed(c, { enabled: learning.enabled(id) }));
  });

  app.post('/api/vorls/:id/learned/reset', (c) => {
    const { id } = vorlOf(c);
    // Must come before `view`, so that the answer shows what is left after forgetting. `forgot`
    // goes out beside it.
    const forgot = learning.forget(id);
    return c.json(changed(c, { ...learning.view(id), forgot }));
  });

  app.patch('/api/vorls/:id/learned/:noteId', async (c) => {
    const { id } = vorlOf(c);
    const { content, pinned } = await readJsonBody(c, lessonChange);
    // The body calls the text `content`, the lesson calls it `text`. Whichever of the two fields
    // wasn't sent is passed as undefined.
    return c.json(changed(c, learning.lessons.edit(id, c.req.param('noteId'), { text: content, pinned })));
  });

  app.delete('/api/vorls/:id/learned/:noteId', (c) => {
    const isRemoved = learning.lessons.remove(vorlOf(c).id, c.req.param('noteId'));
    // Thrown before `changed` is reached, so a removal that found nothing doesn't make other
    // windows reload.
    if (!isRemoved) throw new HttpError("That isn't something it learned.", 404);
    return c.json(changed(c, { ok: true }));
  });

  // This path has one segment more than `/learned/:noteId`, so the two patterns can't take each
  // other's requests.
  app.patch('/api/vorls/:id/learned/playbooks/:name', async (c) => {
    const { id } = vorlOf(c);
    const change = await readJsonBody(c, playbookChange);
    return c.json(changed(c, learning.playbooks.edit(id, c.req.param('name'), change)));
  });

  app.delete('/api/vorls/:id/learned/playbooks/:name', (c) => {
    learning.playbooks.remove(vorlOf(c).id, c.req.param('name'));
    return c.json(changed(c, { ok: true }));
  });

  app.delete('/api/vorls/:id/learned/senders/:address', (c) => {
    const isForgotten = learning.senders.forget(vorlOf(c).id, c.req.param('address'));
    // As with lessons, nothing forgotten means a 404 and no announcement.
    if (!isForgotten) throw new HttpError("It hasn't learned anything about that sender.", 404);
    return c.json(changed(c, { ok: true }));
  });
}
