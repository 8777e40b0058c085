import type { BrainDelta, EngineMessage, HostMessage, PhoneAsks } from '../messages.ts';

/** Asks the page for what only the app can do. Without a time limit it waits as long as that takes. */
export type AskPhone = <What extends keyof PhoneAsks>(
  what: What,
  args: PhoneAsks[What]['args'],
  options?: { onDelta?(delta: BrainDelta): void; timeoutMs?: number },
) => Promise<PhoneAsks[What]['answer']>;

type Reply = Extract<EngineMessage, { t: 'reply' | 'brain.delta' }>;

/** The asks that are open. Replies come in any order; one that nobody waits for is dropped. */
export function openAsks(send: (message: HostMessage) => void): {
  askPhone: AskPhone;
  receive(reply: Reply): void;
} {
  const waiting = new Map<number, (reply: Reply) => void>();
  let lastId = 0;

  const askPhone: AskPhone = (what, args, { onDelta, timeoutMs } = {}) =>
    new Promise((resolve, reject) => {
      const id = ++lastId;
      const giveUp = (ms: number) =>
        hear({ t: 'reply', id, error: `The phone didn't answer "${what}" in ${ms / 1000}s.` });
      const timer = timeoutMs ? setTimeout(giveUp, timeoutMs, timeoutMs) : undefined;
      function hear(reply: Reply): void {
        if (reply.t === 'brain.delta') return void onDelta?.(reply.delta);
        clearTimeout(timer);
        waiting.delete(id);
        if (reply.error === undefined) resolve(reply.value as never);
        else reject(new Error(reply.error));
      }
      waiting.set(id, hear);
      send({ t: 'ask', id, what, args } as HostMessage);
    });

  return { askPhone, receive: (reply) => waiting.get(reply.id)?.(reply) };
}

/** What the engine's parts have of the page while they start. */
export interface HostLink {
  askPhone: AskPhone;
  /** Says how far the start has come. */
  stage(name: string): void;
  /** A sentence that the owner sees once the engine is ready. */
  notice(text: string): void;
}
