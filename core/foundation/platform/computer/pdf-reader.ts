// The thread that reads one PDF for `pdfText`.

import { parentPort, workerData } from 'node:worker_threads';
import { getDocumentProxy } from 'unpdf';

const MOST_PAGES = 100;

const { bytes, mostChars } = workerData as { bytes: Uint8Array; mostChars: number };
const pdf = await getDocumentProxy(bytes, { verbosity: 0 });

let text = '';
let pagesRead = 0;
while (pagesRead < Math.min(pdf.numPages, MOST_PAGES) && text.length < mostChars) {
  pagesRead += 1;
  const { items } = await (await pdf.getPage(pagesRead)).getTextContent();
  for (const item of items) if ('str' in item) text += item.str + (item.hasEOL ? '\n' : '');
  text += '\n\n';
}
text = text.trim().slice(0, mostChars + 1);
parentPort?.postMessage({ text, pages: pdf.numPages, pagesRead });
