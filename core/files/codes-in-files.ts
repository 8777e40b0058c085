// What the QR codes in a file say: nobody can read them by eye, and they may pay, or let somebody in.

import { shownCodes } from '#platform/file-formats';
import { sniffType } from './type-sniffing.ts';

/** In a PNG, a JPEG or a PDF. In all else a code can stand in too many ways, such as a table with black cells. */
export const codesIn = async (file: Uint8Array, signal: AbortSignal): Promise<string[]> =>
  /png|jpeg|pdf$/.test(sniffType(file, '')) ? shownCodes(file, signal) : [];
