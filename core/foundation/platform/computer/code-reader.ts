// The process that reads the codes in pictures and PDF files for `shownCodes`.

import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { PDFDocument } from '@cantoo/pdf-lib';
import { PDFiumLibrary } from '@hyzyla/pdfium';
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';

/** A page is drawn as sharp as a printer would, unless it is huge. */
const SCALE = 3;
/**
 * Limits the drawn page: 4,000 × 3,000 points is drawn at scale 1 instead of 3.
 */
const MOST_DOTS = 12_000_000;

const reader = await readFile(fileURLToPath(import.meta.resolve('zxing-wasm/reader/zxing_reader.wasm')));
// The copy's buffer is exactly as long as the file, whereas a `Buffer` may be a view of a larger
// one.
prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(reader).buffer } });

const codes: string[] = [];
const [bytes] = (await once(process, 'message')) as [Uint8Array];
const file = Buffer.from(bytes);
await readPages(file.toString('latin1', 0, 4) === '%PDF' ? file : await asPdf(file));
// Sent once, after the last page. If anything throws before, the process ends without an answer
// and `inOwnProcess` rejects.
process.send?.(codes);

async function readPages(file: Uint8Array): Promise<void> {
  const pdf = await (await PDFiumLibrary.init()).loadDocument(file);
  // Goes with `renderFormFields` below, so that codes shown in form fields are drawn too.
  pdf.initializeFormFields();
  for (const page of pdf.pages()) {
    const { originalWidth, originalHeight } = page.getOriginalSize();
    const scale = Math.min(SCALE, Math.sqrt(MOST_DOTS / (originalWidth * originalHeight)));
    await read(inDots(await page.render({ scale, renderFormFields: true })));
    page.close();
  }
  pdf.destroy();
}

async function asPdf(picture: Uint8Array): Promise<Uint8Array> {
  const sheet = await PDFDocument.create();
  // 0x89 is the first byte of a PNG; everything else is taken for a JPEG, and embedding fails if
  // it isn't one.
  const image = await (picture[0] === 0x89 ? sheet.embedPng(picture) : sheet.embedJpg(picture));
  // One point per dot: a picture of 1,000 × 1,000 is later drawn at 3,000 × 3,000.
  sheet.addPage([image.width, image.height]).drawImage(image);
  return sheet.save();
}

function inDots({ data, width, height }: { data: Uint8Array; width: number; height: number }): ImageData {
  return { data: Uint8ClampedArray.from(data), width, height, colorSpace: 'srgb' } as ImageData;
}

async function read(picture: ImageData): Promise<void> {
  for (const { text, error } of await readBarcodes(picture)) {
    if (error) throw new Error(error);
    codes.push(text);
  }
}
