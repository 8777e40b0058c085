import { vi } from 'vitest';
import { aMessage } from '../../../tests/fixtures/records.ts';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { newId } from '../../foundation/identifiers.ts';
import type { JsonObject, Task } from '../../foundation/vocabulary/records.ts';
import { beginOpen } from '../../tools/knows-private.ts';
import { hasMet } from '../../tools/policy/known-people.fixture.ts';
import { runToolCalls } from '../../tools/run-calls.ts';
import { type MailRef, mailId } from './transport.ts';
import { FakeMail } from './transports/fake-mail.fixture.ts';

export const SAM = 'sam@fastmail.com';
/** The owner has written there before. */
export const KIM = 'kim@friends.test';

/** A small Kelvo whose vorl has the owner's mailbox, kept in memory. */
export async function mailingKelvo() {
  const kelvo = testRuntime();
  vi.spyOn(kelvo.context.reviewer, 'review').mockResolvedValue({ verdict: 'proceed', reason: '' } as never);
  const { runtime, context, clock, vorl } = kelvo;
  const { mail } = runtime;
  const fake = new FakeMail(() => clock.now());
  mail.accounts.setTransport(fake.factory);
  const account = await mail.accounts.add(vorl.id, { address: SAM, password: 'secret-1' });
  hasMet(kelvo.store, vorl, { [KIM]: KIM });

  /** The owner's message with these words. Twice the same words are one message. */
  function said(text: string) {
    clock.advance(1);
    const message = {
      ...aMessage({ id: text, text }),
      vorlId: vorl.id,
      createdAt: clock.now().toISOString(),
    };
    if (!context.store.getMessage(text)) context.store.insertMessage(message);
    return message;
  }

  /** A turn of the brain, in the chat after these words of the owner or in a project. Its calls pass the policy, and say what the owner does. */
  function turn(after: string | Task) {
    // It has read nothing yet.
    if (typeof after !== 'string') beginOpen(context.store, after, after.goal);
    const { signal } = new AbortController();
    const where =
      typeof after === 'string'
        ? ({ session: 'conversation', task: null, ownerMessage: said(after) } as const)
        : ({ session: 'task', task: after, ownerMessage: null } as const);
    return async (name: string, input: JsonObject) => {
      const calls = [{ id: newId('call'), name, input }];
      const written = {
        decision: 'send' as const,
        subject: String(input.subject ?? 'Hello'),
        message: String(input.body),
      };
      context.writer.write = async () => written;
      const [handled] = await runToolCalls(context, { vorl, signal, mode: 'active', ...where }, calls);
      return handled?.call.wait ?? handled?.call.result?.content ?? '';
    };
  }

  return {
    ...kelvo,
    mail,
    fake,
    account,
    turn,
    said,
    box: fake.box(SAM),
    idOf: (ref: MailRef) => mailId(account.id, ref),
    cards: () => kelvo.chat().filter(({ kind }) => kind === 'mail'),
    /** Lets time pass, and the runtime look for answers. */
    async wait(ms = 120_000) {
      clock.advance(ms);
      await runtime.lifecycle.idle();
      // What is said next comes after what was just told.
      clock.advance(1);
    },
  };
}
