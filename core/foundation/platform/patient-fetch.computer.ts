import { Agent, fetch as fetchWith } from 'undici';

/** Node's own fetch gives up after 5 minutes of silence, which a brain on a slow computer needs to read a prompt. */
const patience = new Agent({ headersTimeout: 600_000, bodyTimeout: 600_000 });

export const patientFetch = ((url: string, init?: object) =>
  fetchWith(url, { ...init, dispatcher: patience })) as unknown as typeof fetch;
