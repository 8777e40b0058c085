/*
 * Hands requests to the platform's `fetch` unchanged, setting no time-outs.
 */
import type * as computer from '../computer/patient-fetch.ts';

export const patientFetch: typeof computer.patientFetch = (url, init) => fetch(url, init);
