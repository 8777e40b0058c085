// Files that programs made in the workspace, as they go to the owner.

import { pdfText, plainPdf } from '#platform/file-formats';
import { equalBytes } from '../../foundation/crypto.ts';
import { decodeText } from '../../foundation/text/decode-text.ts';
import { endingOf } from '../../foundation/text/file-names.ts';
import { tellQuietly } from '../../tools/quiet-lines.ts';
import type { ToolContext } from '../../tools/tool.ts';
import { typeByName } from '../file-types.ts';
import { sniffType } from '../type-sniffing.ts';
import { ZipReader } from '../workbooks/zip-reader.ts';
import { addressesFetched, withPlainAddresses } from './addresses.ts';
import { type MadeFile, PACKED, sealed } from './made-file.ts';
import { filesIn, isClosed, MOST_UNPACKED_BYTES, reachesOut } from './once-opened.ts';
import type { IsOwners, Leaving } from './owners-copies.ts';
import { withoutNotes } from './plain-pictures.ts';
import { fileContent, textFile } from './written-file.ts';

const LONGEST_PDF = 200_000;
/** Nobody sees these when they open an archive. */
const HIDDEN = /(?:^|[\\/])(?:\.|__MACOSX)/;

/** Whether a file could run or load more once it is opened, as a page of the owner's own may. Any other page is sealed. */
export async function mayRun(file: Leaving, isOwners: IsOwners): Promise<boolean> {
  if (await isClosed(file.name, file.bytes)) return true;
  if (typeByName(file.name) !== 'application/zip') return runs(file) && isOwners(file);
  for await (const part of partsOf(file)) if (await mayRun(part, isOwners)) return true;
  return false;
}

const runs = ({ name, bytes }: Leaving): boolean => reachesOut(name, decodeText(bytes) ?? '');

/** What is in an archive */
async function* partsOf({ bytes }: Leaving): AsyncGenerator<Leaving> {
  const archive = new ZipReader(Uint8Array.from(bytes), MOST_UNPACKED_BYTES);
  for (const path of filesIn(archive))
    yield { name: path, path, bytes: (await archive.bytes(path)) ?? new Uint8Array() };
}

/** What is in an archive has to pass whatever it would have to pass alone. Only their own files go back to the owner as they are. */
export async function sealedFile(file: Leaving, context: ToolContext, isOwners: IsOwners): Promise<MadeFile> {
  const { name, bytes } = file;
  if (!runs(file) && (await isOwners(file))) return { bytes, remark: '' };
  if (typeByName(name) !== 'application/zip')
    return sealed(name, await opened(name, bytes, context), context);
  if (await isClosed(name, bytes)) throw new Error(PACKED);
  const files: Record<string, Uint8Array> = {};
  const changed: string[] = [];
  for await (const part of partsOf(file)) {
    if (HIDDEN.test(part.path) && !(await isOwners(part))) continue;
    const made = (await sealedFile(part, context, isOwners)).bytes;
    if (decodeText(part.bytes) !== null && !equalBytes(made, part.bytes)) changed.push(part.path);
    files[part.path] = made;
  }
  tellQuietly(context, `Packed in ${name}: `, Object.keys(files).join(', '));
  const { zipSync } = await import('fflate');
  const remark =
    changed.length > 0
      ? ` So that nothing hides or loads anything, these aren't quite as they were: ${changed.join(', ')}. Tell them.`
      : '';
  return { bytes: zipSync(files), remark };
}

/** Words become a PDF, a calendar or a card as if they had been given as content. */
async function opened(name: string, bytes: Uint8Array, context: ToolContext): Promise<MadeFile> {
  const isMadeFromWords =
    /^(?:pdf|ics|vcf)$/.test(endingOf(name)) && sniffType(bytes, name).startsWith('text/');
  const words = fileContent.safeParse(isMadeFromWords && decodeText(bytes)).data;
  if (isMadeFromWords && !words) throw new Error(`"${name}" is empty, or too long to make that file from.`);
  if (words) return textFile(name, words, { ...context, approved: false });
  if (!isPdf(name, bytes)) return { bytes: withoutNotes(bytes), remark: '' };
  try {
    const plain = await plainPdf(bytes, context.signal);
    const { text, pages, pagesRead } = await pdfText(plain.bytes, LONGEST_PDF, context.signal);
    if (pagesRead < pages || text.length > LONGEST_PDF) throw new Error('It is too long to look through.');
    // Those who show it make links of the addresses in its text.
    const links = [...plain.links, ...addressesFetched(withPlainAddresses(text))];
    return { bytes: plain.bytes, remark: '', links };
  } catch (cause) {
    throw new Error(`${name} is damaged, locked or too long. Make it anew.`, { cause });
  }
}

function isPdf(name: string, bytes: Uint8Array): boolean {
  const type = sniffType(bytes, name);
  return type === 'application/pdf' || (endingOf(name) === 'pdf' && !type.startsWith('text/'));
}

/** What a card shows of a file that isn't looked through otherwise */
export const shownOf = (bytes: Uint8Array): string =>
  decodeText(bytes) ??
  (new ZipReader(Uint8Array.from(bytes), 0).names.join('\n') || 'Nobody can tell what is in it.');
