// The process that reads the QR codes in a picture, or in the pictures of a PDF, for `shownCodes`.

import { once } from 'node:events';
import { PDFDocument } from '@cantoo/pdf-lib';
import jsqr from 'jsqr';
import { extractImages, getDocumentProxy } from 'unpdf';

const MOST_PAGES = 100;

const [bytes] = (await once(process, 'message')) as [Uint8Array];
const isPdf = bytes[0] === 0x25;
const pdf = await getDocumentProxy(isPdf ? bytes : await asPdf(bytes), { verbosity: 0 });

const codes: string[] = [];
for (let page = 1; page <= Math.min(pdf.numPages, MOST_PAGES); page++) {
  for (const { data, width, height } of await extractImages(pdf, page)) {
    const dots = Uint8ClampedArray.from(data);
    // What is see-through lies on white paper.
    for (let at = 0; at < dots.length; at += 4) if ((dots[at + 3] ?? 0) < 128) dots.fill(255, at, at + 4);
    codes.push(jsqr.default(dots, width, height)?.data ?? '');
  }
}
process.send?.(codes.filter(Boolean));

async function asPdf(picture: Uint8Array): Promise<Uint8Array> {
  const sheet = await PDFDocument.create();
  const image = await (picture[0] === 0x89 ? sheet.embedPng(picture) : sheet.embedJpg(picture));
  sheet.addPage([image.width, image.height]).drawImage(image);
  return sheet.save();
}
