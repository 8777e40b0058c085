// The process that writes one PDF anew for `plainPdf`: as it was read here, without what would do more than show something.

import { once } from 'node:events';
import {
  PDFArray,
  PDFDict,
  PDFDocument,
  PDFHexString,
  PDFName,
  PDFNumber,
  type PDFObject,
  PDFStream,
  PDFString,
} from '@cantoo/pdf-lib';

/** Scripts, what happens without a click, other files, in it or loaded from elsewhere, and which layers nobody sees. */
const MORE = 'AA JS JavaScript XFA EF AF Movie Sound RichMediaContent 3DD OCProperties'.split(' ');
const FLAGS = PDFName.of('F');
const SEEN_AND_PRINTED = PDFNumber.of(4);
const ACTIONS = ['A', 'PA', 'Next', 'OpenAction'];
/** Others start programs, send what is in a form, or open files. */
const PLAIN_ACTIONS = ['/GoTo', '/URI', '/Named'];

const [bytes] = (await once(process, 'message')) as [Uint8Array];
const pdf = await PDFDocument.load(bytes, { updateMetadata: false });
const links: string[] = [];

function clean(object: PDFObject | undefined): void {
  if (object instanceof PDFArray) for (const part of object.asArray()) clean(part);
  if (object instanceof PDFStream) object.dict.delete(PDFName.of('F'));
  const dict = object instanceof PDFStream ? object.dict : object;
  if (!(dict instanceof PDFDict)) return;

  for (const name of MORE) dict.delete(PDFName.of(name));
  if (dict.lookup(FLAGS) instanceof PDFNumber) dict.set(FLAGS, SEEN_AND_PRINTED);
  for (const name of ACTIONS) {
    const action = dict.lookup(PDFName.of(name));
    const kind = action instanceof PDFDict && action.lookup(PDFName.of('S'))?.toString();
    const isPlain = name === 'OpenAction' ? kind === '/GoTo' : PLAIN_ACTIONS.includes(kind || '');
    if (kind ? !isPlain : name === 'Next') dict.delete(PDFName.of(name));
  }
  const link = dict.lookup(PDFName.of('URI'));
  const address = link instanceof PDFString || link instanceof PDFHexString ? link.decodeText() : '';
  // What is only the end of one can have its start elsewhere, and a number can have another one's words.
  if (/^https?:/i.test(address)) links.push(address);
  else dict.delete(PDFName.of('URI'));
  for (const [, part] of dict.entries()) clean(part);
}

for (const [, object] of pdf.context.enumerateIndirectObjects()) clean(object);
process.send?.({
  bytes: await pdf.save({ updateFieldAppearances: false, useObjectStreams: false }),
  links,
});
