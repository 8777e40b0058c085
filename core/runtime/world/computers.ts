import type { Service } from '../../foundation/service.ts';
import type { Computer } from '../../web/computers/computer.ts';

/** The vorls' own computers, each made when it is first needed. */
export class Computers implements Service {
  readonly #make: ((vorlId: string) => Computer) | undefined;
  readonly #made = new Map<string, Computer>();

  constructor(make?: (vorlId: string) => Computer) {
    this.#make = make;
  }

  for(vorlId: string): Computer {
    if (!this.#make) throw new Error("A vorl's computer isn't available on the phone.");
    const made = this.#made.get(vorlId) ?? this.#make(vorlId);
    this.#made.set(vorlId, made);
    return made;
  }

  /** Clears the workspace, also one that an earlier run of Kelvo left behind. */
  async clearOutVorl(vorlId: string): Promise<void> {
    if (!this.#make) return;
    const computer = this.for(vorlId);
    this.#made.delete(vorlId);
    await computer.reset();
  }
}
