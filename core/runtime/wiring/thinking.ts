// How vorls think: what they remember and learn, and the context in which they do.

import type { RuntimeContext } from '../../brains/context.ts';
import { MemoryService } from '../../brains/memory/memory-service.ts';
import { MessageWriter } from '../../tools/policy/message-writer.ts';
import { AutoReviewer } from '../../tools/policy/reviewer.ts';
import { ToolRegistry } from '../../tools/registry.ts';
import { Learning } from '../learning/learning.ts';
import { ReplySpeeds } from '../thinking/reply-speeds.ts';
import { ShortMode } from '../thinking/short-mode.ts';
import type { Devices } from './devices.ts';
import type { Ground } from './ground.ts';
import type { World } from './world.ts';

export type Thinking = ReturnType<typeof buildThinking>;

export function buildThinking(ground: Ground, { family }: Devices, world: World) {
  const { store, clock, router, writing, background, later } = ground;
  const registry = new ToolRegistry();
  const memory = new MemoryService(store, clock);
  // Set before Learning is given the memory, so a change that learning makes is passed on to
  // Writing from the start.
  memory.onChange = (vorlId) => writing.listsChanged(vorlId);
  // `noting` follows `background`, so on a device that passes false for it, learning is told not
  // to note.
  const learning = new Learning({ ...ground, memory, plugins: world.plugins, noting: background });
  const shortMode = new ShortMode(ground);
  const replySpeeds = new ReplySpeeds(ground);

  // Later entries win over the spread ones: `services` from the ground is replaced by the getter
  // below, which gives the runtime's services.
  const context: RuntimeContext = {
    ...ground,
    ...world,
    ...{ registry, memory, family, shortMode, replySpeeds },
    reviewer: new AutoReviewer(router),
    writer: new MessageWriter(router),
    // From here on the entries are getters, because conversations, projects and the rest are built
    // after this context and are themselves handed it. Each read asks `later()` anew. Copying the
    // context with a spread would read them all at once, so pass the object itself.
    get services() {
      return later().runtime;
    },
    get projects() {
      return later().projects;
    },
    get waitingCalls() {
      return later().waitingCalls;
    },
    get routines() {
      return later().runtime.routines;
    },
    get documents() {
      return later().documents;
    },
    get conversations() {
      return later().conversations;
    },
    get calls() {
      return later().calls;
    },
    get relay() {
      return later().relay;
    },
  };

  // Uses the ground's own services, not `context.services`, which can't be read yet at this point.
  ground.services.join(learning);
  return { registry, memory, learning, shortMode, replySpeeds, context };
}
