// The process that reads one PDF for `pdfText`.

import { once } from 'node:events';
import { getDocumentProxy } from 'unpdf';

const MOST_PAGES = 100;

const [{ bytes, mostChars }] = (await once(process, 'message')) as [{ bytes: Uint8Array; mostChars: number }];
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
process.send?.({ text, pages: pdf.numPages, pagesRead });
