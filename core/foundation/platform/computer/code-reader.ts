// The process that reads the QR codes in pictures and PDF files for `shownCodes`.

import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { PDFDocument } from '@cantoo/pdf-lib';
import { PDFiumLibrary } from '@hyzyla/pdfium';
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';

/** A page is drawn as sharp as a printer would, unless it is huge. */
const SCALE = 3;
const MOST_DOTS = 12_000_000;
/** PDF, PNG and JPEG files */
const CAN_BE_DRAWN = [0x25, 0x89, 0xff];

const reader = fileURLToPath(import.meta.resolve('zxing-wasm/reader/zxing_reader.wasm'));
prepareZXingModule({ overrides: { wasmBinary: new Uint8Array(await readFile(reader)).buffer } });
const library = await PDFiumLibrary.init();

const [files] = (await once(process, 'message')) as [Uint8Array[]];
const codes: string[] = [];
for (const bytes of files) {
  if (!CAN_BE_DRAWN.includes(bytes[0] ?? 0)) {
    await read(bytes);
    continue;
  }
  const pdf = await library.loadDocument(bytes[0] === 0x25 ? bytes : await asPdf(bytes));
  pdf.initializeFormFields();
  for (const page of pdf.pages()) {
    const { originalWidth, originalHeight } = page.getOriginalSize();
    const scale = Math.min(SCALE, Math.sqrt(MOST_DOTS / (originalWidth * originalHeight)));
    const { data, width, height } = await page.render({ scale, renderFormFields: true });
    await read({ data: Uint8ClampedArray.from(data), width, height, colorSpace: 'srgb' });
    page.close();
  }
  pdf.destroy();
}
process.send?.(codes);

async function read(picture: Uint8Array | ImageData): Promise<void> {
  for (const { text, error } of await readBarcodes(picture, { formats: ['QRCode'] })) {
    if (error) throw new Error(error);
    codes.push(text);
  }
}

/** What is see-through lies on white paper. */
async function asPdf(picture: Uint8Array): Promise<Uint8Array> {
  const sheet = await PDFDocument.create();
  const image = await (picture[0] === 0x89 ? sheet.embedPng(picture) : sheet.embedJpg(picture));
  sheet.addPage([image.width, image.height]).drawImage(image);
  return sheet.save();
}
