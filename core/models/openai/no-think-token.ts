// The token with which a model starts to think; banning it keeps the model from thinking.

const RETRY_AFTER_MS = 60_000;

export interface NoThinkTokenOptions {
  /** The token's text. */
  piece: string;
  baseURL: string;
  apiKey: string | undefined;
  fetch: typeof fetch;
}

export class NoThinkToken {
  readonly #options: NoThinkTokenOptions;
  #token: number | null = null;
  #askedAt = Number.NEGATIVE_INFINITY;

  constructor(options: NoThinkTokenOptions) {
    this.#options = options;
  }

  /** Its id at this server, or null when the server doesn't tell or has no single token for it. */
  async find(): Promise<number | null> {
    if (this.#token === null && performance.now() - this.#askedAt >= RETRY_AFTER_MS) {
      this.#token = await this.#ask().catch(() => null);
      this.#askedAt = performance.now();
    }
    return this.#token;
  }

  async #ask(): Promise<number | null> {
    const { piece, baseURL, apiKey, fetch } = this.#options;
    const answer = await fetch(`${baseURL.replace(/\/v1\/?$/, '')}/tokenize`, {
      method: 'POST',
      headers: {
        'content-type': 'application/json',
        ...(apiKey && { authorization: `Bearer ${apiKey}` }),
      },
      body: JSON.stringify({ content: piece, add_special: false, parse_special: true }),
      signal: AbortSignal.timeout(10_000),
    });
    const { tokens } = await answer.json();
    const isOneToken =
      answer.ok && Array.isArray(tokens) && tokens.length === 1 && Number.isInteger(tokens[0]);
    return isOneToken ? tokens[0] : null;
  }
}
