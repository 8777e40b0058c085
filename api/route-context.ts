import type { Context } from 'hono';
import { isBeingDeleted } from '../core/foundation/storage/delete-in-slices.ts';
import type { Message, Vorl } from '../core/foundation/vocabulary/records.ts';
import type { VorlRuntime } from '../core/runtime/runtime.ts';
import type { Routes } from './answers.ts';
import { found } from './http.ts';
import { eventStream } from './streams/event-stream.ts';

/** What the routes of one kind are built with. */
export interface RouteContext {
  app: Routes;
  runtime: VorlRuntime;
  /** The vorl or message whose id the path holds, or a refusal. */
  vorlOf(c: Context): Vorl;
  messageOf(c: Context): Message;
  /** Answers with live events: those of one vorl or group, or all. */
  events(c: Context, only: string | null): Response;
}

export function routeContext(app: Routes, runtime: VorlRuntime): RouteContext {
  const { store, bus } = runtime;
  return {
    app,
    runtime,
    vorlOf: (c) => {
      const vorl = store.getVorl(c.req.param('id') ?? '');
      return found(vorl && !isBeingDeleted(store, vorl.id) ? vorl : null, 'Vorl not found.');
    },
    messageOf: (c) => found(store.getMessage(c.req.param('id') ?? ''), 'Message not found.'),
    events: (c, only) => eventStream(c, bus, only),
  };
}
