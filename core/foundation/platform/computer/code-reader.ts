// The process that reads the codes in pictures, drawings and PDF files for `shownCodes`.

import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import { PDFDocument } from '@cantoo/pdf-lib';
import { PDFiumLibrary } from '@hyzyla/pdfium';
import { initWasm, Resvg } from '@resvg/resvg-wasm';
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader';

/** A page is drawn as sharp as a printer would, unless it is huge. */
const SCALE = 3;
const MOST_DOTS = 12_000_000;
const DRAWING_WIDTH = 1500;

const library = (name: string) => readFile(fileURLToPath(import.meta.resolve(name)));
prepareZXingModule({
  overrides: { wasmBinary: new Uint8Array(await library('zxing-wasm/reader/zxing_reader.wasm')).buffer },
});
await initWasm(library('@resvg/resvg-wasm/index_bg.wasm'));

const codes: string[] = [];
const [files] = (await once(process, 'message')) as [Uint8Array[]];
for (const bytes of files) await readFrom(Buffer.from(bytes));
process.send?.(codes);

/** What is see-through lies on white paper. */
async function readFrom(file: Buffer): Promise<void> {
  const start = file.toString('latin1', 0, 4);
  if (start === '%PDF') return readPages(file);
  if (/^(?:\x89PNG|\xff\xd8)/.test(start)) return readPages(await asPdf(file));
  // Of a GIF only the first picture would be read.
  if (start !== '<svg') throw new Error('Only PNG and JPEG pictures can be read.');
  return readDrawing(file.toString());
}

async function readPages(file: Uint8Array): Promise<void> {
  const pdf = await (await PDFiumLibrary.init()).loadDocument(file);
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
  const image = await (picture[0] === 0x89 ? sheet.embedPng(picture) : sheet.embedJpg(picture));
  sheet.addPage([image.width, image.height]).drawImage(image);
  return sheet.save();
}

async function readDrawing(svg: string): Promise<void> {
  const fitTo = { mode: 'width', value: DRAWING_WIDTH } as const;
  const { pixels, width, height } = new Resvg(svg, { background: 'white', fitTo }).render();
  await read(inDots({ data: pixels, width, height }));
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
