/*
 * Every export is the same async `refuse`, so a call doesn't throw at once but gives a promise
 * that rejects with one message.
 */
import type * as computer from '../computer/file-formats.ts';

export const pdfText: typeof computer.pdfText = refuse;
export const plainPdf: typeof computer.plainPdf = refuse;
export const shownCodes: typeof computer.shownCodes = refuse;
export const newPdf: typeof computer.newPdf = refuse;
export const writeWorkbook: typeof computer.writeWorkbook = refuse;

async function refuse(): Promise<never> {
  throw new Error("PDF files and spreadsheets aren't available on the phone.");
}
