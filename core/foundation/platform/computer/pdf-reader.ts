// The process that reads one PDF for `pdfText`.

import { once } from 'node:events';
import { PDFiumLibrary } from '@hyzyla/pdfium';

const MOST_PAGES = 100;

const [{ bytes, mostChars }] = (await once(process, 'message')) as [{ bytes: Uint8Array; mostChars: number }];
const pdf = await (await PDFiumLibrary.init()).loadDocument(bytes);

let text = '';
let pagesRead = 0;
const pages = pdf.getPageCount();
// Whole pages are added until the text reaches `mostChars`, so the last one can run past it; a PDF
// of 300 pages stops after 100.
while (pagesRead < Math.min(pages, MOST_PAGES) && text.length < mostChars) {
  text += `${pdf.getPage(pagesRead).getText().replaceAll('\r', '')}\n\n`;
  pagesRead += 1;
}
// A text that was cut here is one character longer than `mostChars`, which tells it from one that
// just fits.
text = text.trim().slice(0, mostChars + 1);
process.send?.({ text, pages, pagesRead });
