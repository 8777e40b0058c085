/*
 * Passes requests to the platform's own `fetch`, setting no time-outs.
 */
import type * as computer from './patient-fetch.computer.ts';

export const patientFetch: typeof computer.patientFetch = (url, init) => fetch(url, init);
