import { expect, test, vi } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { MINUTE_MS } from '../../foundation/clock.ts';
import type { Computer } from '../../web/computers/computer.ts';

test('a computer that could not be removed with its vorl goes later, also after a restart', async () => {
  const reset = vi.fn(async () => {
    throw new Error('Docker is off.');
  });
  const computerFactory = () => ({ reset }) as Partial<Computer> as Computer;
  const { runtime, store, vorl } = testRuntime({ computerFactory });
  await runtime.removal.remove(vorl.id);
  expect(reset).toHaveBeenCalledTimes(1);

  const later = testRuntime({ computerFactory, store });
  later.runtime.lifecycle.tick();
  later.runtime.lifecycle.tick();
  expect(reset).toHaveBeenCalledTimes(2);
  reset.mockResolvedValue(undefined as never);
  later.clock.advance(MINUTE_MS);
  later.runtime.lifecycle.tick();
  await later.runtime.lifecycle.idle();
  later.clock.advance(MINUTE_MS);
  later.runtime.lifecycle.tick();
  expect(reset).toHaveBeenCalledTimes(3);
});
