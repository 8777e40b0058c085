import { fetchThrough } from './fetch-through.ts';

/** Node's own fetch gives up after 5 minutes of silence, which a brain on a slow computer needs to read a prompt. */
export const patientFetch = fetchThrough({ headersTimeout: 600_000, bodyTimeout: 600_000 });
