import { readStart } from '../foundation/read-start.ts';
import { recordIn } from '../foundation/text/json.ts';

export interface TextRequest {
  method: string;
  headers: Record<string, string>;
  body?: string;
  timeoutMs: number;
}

export interface TextAnswer {
  status: number;
  text: string;
}

/** How a device speaks to another, or to a service between them. Rejects when no whole answer comes in time. */
export type HttpRequester = (url: string, request: TextRequest) => Promise<TextAnswer>;

/** Several times the longest honest answer. A stranger's code can name a server that never stops. */
const MOST_BYTES = 64_000_000;

/** Follows no redirect: one could lead a request into the owner's network, or to Kelvo's own API. */
export const fetchHttp: HttpRequester = async (url, { timeoutMs, ...request }) => {
  const answer = await fetch(url, { ...request, redirect: 'manual', signal: AbortSignal.timeout(timeoutMs) });
  const { bytes, isWhole } = await readStart(answer, MOST_BYTES);
  if (!isWhole) throw new Error('That answer is too long.');
  return { status: answer.status, text: new TextDecoder().decode(bytes) };
};

/** The sentence with which a request was refused, if the answer has one. */
export function refusalIn({ text }: TextAnswer): string | null {
  const { error } = recordIn(text);
  return typeof error === 'string' && error ? error : null;
}
