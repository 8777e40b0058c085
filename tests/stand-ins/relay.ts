// A family relay for tests: mailboxes that keep what is put into them.

import { text } from 'node:stream/consumers';
import type { HttpRequester, TextAnswer } from '../../core/devices/http-text.ts';
import { localServer } from '../fixtures/local-server.ts';

/** A child's device takes only a public name over HTTPS. */
export const RELAY_URL = 'https://relay.kelvo.test/relay';

export class StandInRelay {
  readonly mailboxes = new Map<string, { token: string; bodies: string[] }>();
  /** Every request's body, as the network saw it. */
  readonly seen: string[] = [];
  /** Answers in the relay's place. */
  broken: (() => TextAnswer) | null = null;
  /** Runs once, while the next answer of that call is on its way. */
  readonly meanwhile: { put?(): unknown; get?(): unknown } = {};
  #epoch = 1;

  readonly http: HttpRequester = async (url, { body = '' }) => {
    this.seen.push(body);
    const call = url.endsWith('/v1/put') ? 'put' : 'get';
    const answer = this.broken?.() ?? this.#answer(call, JSON.parse(body));
    const meanwhile = this.meanwhile[call];
    delete this.meanwhile[call];
    await meanwhile?.();
    return answer;
  };

  loseEverything(): void {
    this.mailboxes.clear();
    this.#epoch++;
  }

  /** `env` has a real server find it under `RELAY_URL`. */
  async listen(): Promise<AsyncDisposable & { env: Record<string, string> }> {
    const { url: here, close } = await localServer(async (request, response) => {
      const body = await text(request);
      const answer = await this.http(request.url ?? '', { method: 'POST', headers: {}, body, timeoutMs: 0 });
      response.writeHead(answer.status).end(answer.text);
    });
    const detour = `const { fetch } = globalThis;
      globalThis.fetch = (url, ...rest) => fetch(typeof url === "string" ? url.replace("${RELAY_URL}", "${here}") : url, ...rest);`;
    return {
      env: {
        KELVO_FAMILY_RELAY: RELAY_URL,
        NODE_OPTIONS: `--import=data:text/javascript,${encodeURIComponent(detour)}`,
      },
      [Symbol.asyncDispose]: close,
    };
  }

  #answer(call: string, { box, tok, body, after, limit, epoch: known }: Asked): TextAnswer {
    const mailbox = this.mailboxes.get(box) ?? { token: tok, bodies: [] };
    this.mailboxes.set(box, mailbox);
    if (mailbox.token !== tok) return { status: 403, text: '{"error":"Wrong token."}' };
    if (call === 'put') return { status: 200, text: JSON.stringify({ seq: mailbox.bodies.push(body) }) };
    const epoch = String(this.#epoch);
    const from = known && known !== epoch ? 0 : after;
    const messages = mailbox.bodies.slice(from, from + limit).map((body) => ({ body }));
    return { status: 200, text: JSON.stringify({ messages, next: from + messages.length, epoch }) };
  }
}

interface Asked {
  box: string;
  tok: string;
  body: string;
  after: number;
  limit: number;
  epoch?: string;
}
