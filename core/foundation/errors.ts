/** A refusal: its message is a whole sentence that the owner reads as it is. */
export class RuntimeError extends Error {
  readonly status: number;

  constructor(message: string, status = 400) {
    super(message);
    this.name = 'RuntimeError';
    this.status = status;
  }
}

/** An app configuration that can't be used; the message says why. */
export class ManifestError extends RuntimeError {
  override readonly name = 'ManifestError';
}
