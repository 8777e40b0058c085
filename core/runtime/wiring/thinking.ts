// How vorls think: what they remember and learn, and all that the engines are given.

import type { RuntimeContext } from '../../brains/context.ts';
import { MemoryService } from '../../brains/memory/memory-service.ts';
import { AutoReviewer } from '../../tools/policy/reviewer.ts';
import { ToolRegistry } from '../../tools/registry.ts';
import { LearningHub } from '../learning/hub.ts';
import { ReplySpeeds } from '../thinking/reply-speeds.ts';
import { ShortMode } from '../thinking/short-mode.ts';
import type { Devices } from './devices.ts';
import type { Ground } from './ground.ts';
import type { World } from './world.ts';

export type Thinking = ReturnType<typeof buildThinking>;

export function buildThinking(
  ground: Ground,
  { family }: Devices,
  { attachments, signIns, accounts, mailUpkeep, mail, whatsappOnDemand, whatsapp, plugins }: World,
) {
  const { store, bus, clock, config, log, router, vault, state, writing, background, later } = ground;
  const registry = new ToolRegistry();
  const memory = new MemoryService(store, clock);
  memory.onChange = (vorlId) => writing.listsChanged(vorlId);
  const learned = new LearningHub({ ...ground, memory, plugins, noting: background });
  const shortMode = new ShortMode(ground);
  const replySpeeds = new ReplySpeeds(ground);

  const engines: RuntimeContext = {
    store,
    bus,
    clock,
    config,
    log,
    router,
    vault,
    registry,
    memory,
    family,
    attachments,
    get services() {
      return later().runtime;
    },
    reviewer: new AutoReviewer(router),
    brain: shortMode,
    chat: state,

    postMessage: (input) => writing.postMessage(input),
    activity: (...activity) => writing.recordActivity(...activity),
    recordReply: (vorlId, timing) => replySpeeds.record(vorlId, timing),
    saveTask: (task) => later().projects.save(task),
    onTaskWaiting: ({ id }) => later().waitingCalls.lookAgain(id),
    onTaskFinished: (task) => later().projects.onFinished(task),

    catalog: (vorlId) => plugins.catalog(vorlId),
    canSignIn: () => accounts.canSignIn(),
    webmail: (vorlId) => signIns.webmail(vorlId),
    mailAddresses: (vorlId) => mail.ownAddresses(vorlId),
    mailReadable: (vorlId) => mail.canRead(vorlId),
    mailWaits: (vorlId, timeZone, locale) => mailUpkeep.waitsNote(vorlId, timeZone, locale),
    whatsappFor: (vorlId) => whatsappOnDemand.factsFor(vorlId),
    warmWhatsApp: (vorlId) => whatsapp.warm(vorlId),
    vorlsNote: (vorlId) => later().relay.note(vorlId),
  };

  ground.services.join(learned);
  return { registry, memory, learned, shortMode, replySpeeds, engines };
}
