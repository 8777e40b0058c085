// The two devices never meet: they leave sealed messages for each other in the mailboxes of a relay.

import { isRecord, recordIn } from '../../../foundation/text/json.ts';
import { missingService } from '../../../foundation/text/missing-service.ts';
import { type HttpRequester, refusalIn, type TextAnswer } from '../../http-text.ts';
import { FamilyError } from '../policy.ts';

/** No such place exists: until `KELVO_FAMILY_RELAY` names a relay, nothing reaches anybody. */
export const DEFAULT_RELAY = 'https://family.vorls.invalid/relay';

const TIMEOUT_MS = 20_000;
const MESSAGES_AT_ONCE = 50;

export interface RelayMailbox {
  id: string;
  token: string;
}

export interface RelayBatch {
  /** Oldest first. */
  bodies: string[];
  /** Where to go on reading. */
  next: number;
  /** Changes when the relay has begun the mailbox anew. */
  epoch: string;
}

/** Every failure is a `FamilyError` 502. */
export class FamilyRelayClient {
  readonly #http: HttpRequester;
  readonly #base: string;

  constructor(http: HttpRequester, base: string) {
    this.#http = http;
    this.#base = base;
  }

  async put(mailbox: RelayMailbox, body: string): Promise<number> {
    const { seq } = await this.#call('put', mailbox, { body });
    // A network's log-in page answers 200 too, and has kept nothing.
    if (typeof seq !== 'number') throw improperAnswer(200);
    return seq;
  }

  async get(mailbox: RelayMailbox, after: number, knownEpoch?: string): Promise<RelayBatch> {
    const asked = { after, limit: MESSAGES_AT_ONCE, epoch: knownEpoch || undefined };
    const { messages, next, epoch } = await this.#call('get', mailbox, asked);
    return {
      bodies: (Array.isArray(messages) ? messages : []).flatMap((message) =>
        isRecord(message) && typeof message.body === 'string' ? message.body : [],
      ),
      next: Number.isSafeInteger(next) ? Number(next) : 0,
      epoch: typeof epoch === 'string' ? epoch : '',
    };
  }

  async #call(name: string, { id, token }: RelayMailbox, fields: object): Promise<Record<string, unknown>> {
    const answer = await this.#http(`${this.#base}/v1/${name}`, {
      method: 'POST',
      headers: { 'content-type': 'text/plain;charset=UTF-8' },
      body: JSON.stringify({ box: id, tok: token, ...fields }),
      timeoutMs: TIMEOUT_MS,
    }).catch(() => {
      throw trouble(
        missingService(this.#base, 'a family service') ??
          "Couldn't reach Vorls' family service. Check your internet connection and try again.",
      );
    });
    if (answer.status !== 200) throw refusal(answer);
    return recordIn(answer.text);
  }
}

/** The address as it is used; null for one that a code from somebody else mustn't lead to. */
export function checkRelayUrl(address: string): string | null {
  if (!URL.canParse(address)) return null;
  const { protocol, username, password, hostname, origin, pathname } = new URL(address);
  // With a dot at its end it is the same host.
  const host = hostname.replace(/\.$/, '');
  const isPublicName = host.includes('.') && !/\.local$|^[\d.]+$|:/.test(host);
  if (protocol !== 'https:' || username || password || !isPublicName) return null;
  return origin + pathname.replace(/\/+$/, '');
}

function refusal(answer: TextAnswer): FamilyError {
  if (answer.status === 429) return trouble("Vorls' family service is busy. Try again in a few minutes.");
  const said = refusalIn(answer);
  return said ? trouble(`Vorls' family service said: ${said}`) : improperAnswer(answer.status);
}

const improperAnswer = (status: number) =>
  trouble(`Vorls' family service didn't answer properly (${status}).`);

const trouble = (message: string) => new FamilyError(message, 502);

export const isRelayTrouble = (error: unknown): error is FamilyError =>
  error instanceof FamilyError && error.status === 502;
