import type { Logger } from '../../foundation/logger.ts';
import type { Service } from '../../foundation/service.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import type { Task } from '../../foundation/vocabulary/records.ts';

/** Every service of the runtime, in the order of joining, and the one way to tell them all. */
export class Services {
  readonly #joined: Service[] = [];
  readonly #log: Logger;

  constructor(log: Logger) {
    this.#log = log;
  }

  /** Each after those that it stands on. Null is one that this device does without. */
  join(...services: (Service | null)[]): void {
    this.#joined.push(...services.filter((service) => service !== null));
  }

  recover(): void {
    for (const service of this.#joined) service.recover?.();
  }

  start(): void {
    for (const service of this.#joined) service.start?.();
  }

  stop(): Promise<void> {
    return this.#lastFirst("a service didn't stop", (service) => service.stop?.());
  }

  forgetVorl(vorlId: string): Promise<void> {
    return this.#lastFirst("couldn't let go of a vorl", (service) => service.forgetVorl?.(vorlId));
  }

  clearOutVorl(vorlId: string): Promise<void> {
    return this.#lastFirst("couldn't clear out a vorl", (service) => service.clearOutVorl?.(vorlId));
  }

  projectEnded(task: Task): void {
    for (const service of this.#joined) service.projectEnded?.(task);
  }

  hasWorkWaiting(): boolean {
    return this.#joined.some((service) => service.hasWorkWaiting?.());
  }

  /** Each ends before those that it stands on, and one that fails keeps no other from it. */
  async #lastFirst(whenItFails: string, end: (service: Service) => void | Promise<void>): Promise<void> {
    for (const service of this.#joined.toReversed()) {
      try {
        await end(service);
      } catch (error) {
        this.#log.warn(whenItFails, { service: service.constructor.name, error: errorMessage(error) });
      }
    }
  }
}
