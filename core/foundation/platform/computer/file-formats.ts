// The libraries that read and write PDF files and workbooks, each loaded at first use.

import { fork } from 'node:child_process';
import { once } from 'node:events';
import { writeFile } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';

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
  inOwnProcess('./pdf-reader.ts', { bytes, mostChars }, signal);

/** A PDF that only shows something: no scripts, no other files, and nothing that happens without a click. */
export const plainPdf = (bytes: Uint8Array, signal: AbortSignal): Promise<PlainPdf> =>
  inOwnProcess('./pdf-cleaner.ts', bytes, signal);

/** What all QR codes say in a picture (PNG or JPEG) or a PDF file. */
export const shownCodes = (file: Uint8Array, signal: AbortSignal): Promise<string[]> =>
  inOwnProcess('./code-reader.ts', file, signal);

/** A hostile file can't keep it for long, and whatever memory it took is given back. */
async function inOwnProcess<Answer>(program: string, file: object, signal: AbortSignal): Promise<Answer> {
  const reader = fork(fileURLToPath(new URL(program, import.meta.url)), {
    serialization: 'advanced',
    execArgv: [`--max-old-space-size=${PDF_READING.memoryMb}`],
    // No keys; Windows needs to know where it is.
    env: { SYSTEMROOT: process.env.SYSTEMROOT ?? '' },
    stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
  });
  // Short of memory, Linux ends it before anything else.
  await writeFile(`/proc/${reader.pid}/oom_score_adj`, '1000').catch(() => undefined);
  const hasFailed = once(reader, 'exit').then(() => {
    throw new Error("The file can't be read.");
  });
  try {
    const until = AbortSignal.any([signal, AbortSignal.timeout(PDF_READING.timeoutMs)]);
    const answer = once(reader, 'message', { signal: until });
    reader.send(file);
    const [read] = await Promise.race([answer, hasFailed]);
    return read;
  } finally {
    hasFailed.catch(() => undefined);
    reader.kill('SIGKILL');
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
