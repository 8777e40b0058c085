// Turns what a brain wrote into the file that its name promises.

import { z } from 'zod';
import { utf8ToBytes } from '../../foundation/crypto.ts';
import { encodeLike } from '../../foundation/text/decode-text.ts';
import { endingOf, splitExtension } from '../../foundation/text/file-names.ts';
import { wordsOf } from '../../foundation/text/text.ts';
import { writtenFor } from '../../tools/policy/owner-order.ts';
import { namesOneOf } from '../../tools/spoken-of.ts';
import type { ToolContext } from '../../tools/tool.ts';
import { typeByName, UNKNOWN_TYPE } from '../file-types.ts';
import { addressesLoaded, withPlainAddresses } from './addresses.ts';
import { repairCalendar, repairContacts } from './calendars-and-contacts.ts';
import { cantMake, IS_TEXT, leadsAway, type MadeFile, sealed, shownIn } from './made-file.ts';
import { calledIn, GUESTS, reachesOut } from './once-opened.ts';
import { copiedFile } from './own-lines.ts';

export const fileContent = z.string().max(200_000).describe('All that goes in the file; Markdown for a PDF');

const REPAIRS = new Map([
  ['ics', repairCalendar],
  ['vcf', repairContacts],
]);
const IS_WHOLE = /^BEGIN:V(?:CALENDAR|CARD)\b/im;

/**
 * A file of what a brain wrote, maybe in the place of another: as its card has shown it, or else sealed. Only what it has read and gives
 * back whole stays as it was.
 */
export async function writtenFile(
  name: string,
  content: string,
  context: ToolContext,
  was?: Uint8Array,
): Promise<MadeFile> {
  if (context.approved) return textFile(name, content, context, was);
  const copied = copiedFile(context.services.store, context.task, name, content);
  const isCopy = copied !== undefined && tellsNobody(name, copied, context);
  const made = await (isCopy
    ? textFile(name, copied.text, context, utf8ToBytes(copied.text))
    : textFile(name, content, context));
  return sealed(name, made, context, isCopy);
}

/** Of ten drawings that load something from one site, the one that is copied would tell it a digit: so its owner has to name that. */
function tellsNobody(name: string, copied: { name: string; text: string }, context: ToolContext): boolean {
  const { text } = copied;
  const said = wordsOf(writtenFor(context));
  const isNamed = wordsOf(splitExtension(copied.name.replace(/.*\//, '')).stem).every(namesOneOf(said));
  const isQuiet = !reachesOut(name, text) && !calledIn(name, text) && !text.match(GUESTS);
  return isQuiet && (isNamed || addressesLoaded(text, name).length === 0);
}

/** A file of words, maybe in the place of another. Refuses a name like "plan.docx": no program would open them there. */
export async function textFile(
  name: string,
  content: string,
  context: ToolContext,
  was?: Uint8Array,
): Promise<MadeFile> {
  const ending = endingOf(name);
  if (ending === 'pdf') return pdfFile(name, content, context);
  const type = typeByName(name);
  if (type !== UNKNOWN_TYPE && !IS_TEXT.test(type)) throw cantMake(name);
  const timeZone = context.services.store.ownerOfVorl(context.vorl.id)?.timezone ?? 'UTC';
  // A whole one that was there can have more in it than Kelvo knows.
  const repair = was && IS_WHOLE.test(content) ? undefined : REPAIRS.get(ending);
  const text = repair?.(content, timeZone) ?? content;
  return { bytes: was ? encodeLike(was, text) : utf8ToBytes(text), remark: '' };
}

async function pdfFile(name: string, markdown: string, context: ToolContext): Promise<MadeFile> {
  if (!markdown.trim()) throw new Error('A PDF needs something to say.');
  const { writePdf } = await import('./pdf-writer.ts');
  const { bytes, lacking, text } = await writePdf(
    splitExtension(name).stem,
    shownIn(markdown, context, false),
  );
  // Those who show it make links of the addresses in its text, also of one that stood there in pieces.
  const links = withPlainAddresses(text);
  if (shownIn(links, context) !== links) throw new Error(leadsAway());
  const shown = lacking.slice(0, 30).join(' ');
  return { bytes, remark: shown && ` The PDF's font lacks these characters, which show as boxes: ${shown}` };
}
