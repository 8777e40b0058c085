// A server may run a model under another name, say an alias with a longer context that has to be made first.

export class PreparedNames {
  readonly #prepare: (model: string) => Promise<string>;
  readonly #names = new Map<string, Promise<string>>();
  readonly #failed = new Set<string>();

  constructor(prepare: (model: string) => Promise<string>) {
    this.#prepare = prepare;
  }

  /** The name to send; the model's own when preparing fails, which the next call tries again. */
  nameOf(model: string): Promise<string> {
    const known = this.#names.get(model);
    if (known) return known;
    const name = this.#prepare(model).then(
      (prepared) => {
        this.#failed.delete(model);
        return prepared;
      },
      () => {
        this.#failed.add(model);
        this.forget(model);
        return model;
      },
    );
    this.#names.set(model, name);
    return name;
  }

  forget(model: string): void {
    this.#names.delete(model);
  }

  hasFailed(model: string): boolean {
    return this.#failed.has(model);
  }
}
