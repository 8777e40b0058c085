// The libraries that read and write PDF files and workbooks, each loaded at first use.

import { once } from 'node:events';
import { fileURLToPath } from 'node:url';
import { Worker } from 'node:worker_threads';

export interface PdfText {
  text: string;
  pages: number;
  pagesRead: number;
}

export interface PlainPdf {
  bytes: Uint8Array;
  /** Where clicks lead. */
  links: string[];
}

const PDF_READING = { timeoutMs: 30_000, memoryMb: 512 };

/** The words of a PDF's first pages. */
export const pdfText = (bytes: Uint8Array, mostChars: number, signal: AbortSignal): Promise<PdfText> =>
  onOwnThread('./pdf-reader.ts', { bytes, mostChars }, signal);

/** A PDF that only shows something: no scripts, no other files, and nothing that happens without a click. */
export const plainPdf = (bytes: Uint8Array, signal: AbortSignal): Promise<PlainPdf> =>
  onOwnThread('./pdf-cleaner.ts', bytes, signal);

/** A hostile file can't keep it for long. */
async function onOwnThread<Answer>(
  program: string,
  workerData: unknown,
  signal: AbortSignal,
): Promise<Answer> {
  const reader = new Worker(new URL(program, import.meta.url), {
    workerData,
    resourceLimits: { maxOldGenerationSizeMb: PDF_READING.memoryMb },
  });
  try {
    const until = AbortSignal.any([signal, AbortSignal.timeout(PDF_READING.timeoutMs)]);
    const [read] = await once(reader, 'message', { signal: until });
    return read;
  } finally {
    await reader.terminate();
  }
}

/** An empty A4 document, and the way to the files of the DejaVu fonts. */
export async function newPdf(
  title: string,
): Promise<{ pdf: PDFKit.PDFDocument; fontFile(name: string): string }> {
  const { default: PdfDocument } = await import('pdfkit');
  return {
    pdf: new PdfDocument({ size: 'A4', margin: 0, info: { Title: title } }),
    fontFile: (name) => fileURLToPath(import.meta.resolve(`dejavu-fonts-ttf/ttf/${name}.ttf`)),
  };
}

/** One sheet under a header that stays in view. Every cell is text: no number loses its zeros, nothing is a formula. */
export async function writeWorkbook(header: string[], rows: string[][]): Promise<Uint8Array> {
  const { default: writeExcelFile } = await import('write-excel-file/node');
  const text = (value: string) => ({ value, type: String, format: '@' });
  const cells = [
    header.map((value) => ({ ...text(value), fontWeight: 'bold' as const })),
    ...rows.map((row) => row.map(text)),
  ];
  const columns = header.map((title, at) => {
    const longest = Math.max(title.length, ...rows.map((row) => row[at]?.length ?? 0));
    return { width: Math.min(longest + 2, 60) };
  });
  return writeExcelFile(cells, { columns, stickyRowsCount: 1 }).toBuffer();
}
