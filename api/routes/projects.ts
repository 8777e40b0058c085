// The vorls' projects, what they ask the owner for, and the log of what was done.

import { z } from 'zod';
import { documentRefOf } from '../../core/files/documents/documents.ts';
import { ROW_KEYS } from '../../core/foundation/storage/row-keys.ts';
import { OPEN_STATUSES } from '../../core/foundation/vocabulary/project-statuses.ts';
import type { Task } from '../../core/foundation/vocabulary/records.ts';
import { sameOriginOnly } from '../access.ts';
import { found, queryOf, readJsonBody, readLimit } from '../http.ts';
import type { RouteContext } from '../route-context.ts';

export const decisionBody = z.object({
  decision: z.enum(['approve', 'deny', 'done', 'skip']),
  note: z.string().max(1000).optional(),
  remember: z.enum(['always', 'never']).optional(),
});

export function projectRoutes({ app, runtime, vorlOf }: RouteContext): void {
  const { store } = runtime;
  const taskWith = (id: string): Task => found(store.getTask(id), 'Task not found.');
  /** With the words that a brain gave its tools as the owner may see them. */
  const shown = (task: Task): Task => {
    const seen = (text: unknown) => runtime.writing.shown(String(text), task.id);
    const calls = (task.waiting?.calls ?? []).map((call) =>
      call.input.question ? { ...call, input: { ...call.input, question: seen(call.input.question) } } : call,
    );
    const error = task.error && seen(task.error);
    return { ...task, goal: seen(task.goal), error, waiting: task.waiting && { ...task.waiting, calls } };
  };

  app.get('/api/vorls/:id/tasks', (c) => {
    const { id } = vorlOf(c);
    const isOpen = queryOf(c, 'status') === 'open';
    return c.json(store.listTasks(id, isOpen ? { statuses: OPEN_STATUSES } : { limit: 100 }));
  });

  app.get('/api/tasks/:id', (c) => {
    const task = taskWith(c.req.param('id'));
    const document = store.getDocumentForTask(task.id);
    return c.json({
      task: shown(task),
      activity: store.listActivity({ taskId: task.id, limit: 500 }),
      approvals: store.approvalsForTask(task.id),
      helpers: store.listTasks(task.vorlId).filter(({ parentId }) => parentId === task.id),
      document: document && documentRefOf(document),
    });
  });

  app.post('/api/tasks/:id/cancel', (c) => {
    const task = taskWith(c.req.param('id'));
    return c.json(runtime.projects.cancel(task.id, 'Cancelled by the owner') ?? task);
  });

  app.get('/api/vorls/:id/activity', (c) =>
    c.json(store.listActivity({ vorlId: vorlOf(c).id, limit: readLimit(c, 200, 1000) })),
  );

  app.get('/api/vorls/:id/approvals', (c) => {
    const status = queryOf(c, 'status') === 'pending' ? 'pending' : undefined;
    return c.json(store.listApprovals(vorlOf(c).id, status));
  });

  app.get('/api/approvals/:id/picture', (c) => {
    sameOriginOnly(c);
    const picture = store.getKv(ROW_KEYS.approvalPicture + c.req.param('id'));
    return c.body(found(picture, 'That card has no picture.'), 200, {
      'content-type': 'image/svg+xml',
      'content-security-policy': "default-src 'none'; img-src data:; sandbox",
      'cache-control': 'private, no-store',
    });
  });

  app.post('/api/approvals/:id', async (c) => {
    const { decision, ...options } = await readJsonBody(c, decisionBody);
    return c.json(runtime.approvals.decide(c.req.param('id'), decision, options));
  });
}
