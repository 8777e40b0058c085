// What a document has an office program start or fetch by itself, besides the addresses that stand in it.

import type { ZipReader } from '../workbooks/zip-reader.ts';

/** Tells what the other parts are, whatever they are called. */
const LISTS_PARTS = /\.rels$|^\[Content_Types\]/i;
const PROGRAMS =
  /vbaProject|oleObject|activeX|\/control["']|attachedTemplate|aFChunk|subDocument|macrosheet|webextension|&(?!(?:amp|quot|apos|lt|gt);)|\0/i;
/** On this computer or a neighbour's, to whom it would sign in */
const LEADS_TO_FILE = /(?:Target|href)\s*=\s*["']\s*(?:file:|macro:|vnd\.sun|[\\/]{2})/i;
const MACROS = /^(?:Basic|Scripts)\//i;

/** `{ INCLUDEPICTURE "https://…" }`, which can stand there in pieces */
const FIELD = /<\w+:instrText[^<>]*>[^<]*|\sw:instr=["'][^"']*/g;
const FETCHING_FIELD = /DDE|INCLUDE|QUOTE|DATABASE|AUTOTEXT/i;

export async function startsMore(archive: ZipReader): Promise<boolean> {
  for (const name of archive.names) {
    const text = (await archive.text(name).catch(() => null)) ?? '\0';
    const fields = (text.match(FIELD) ?? []).map((field) => field.replace(/^.*[>"']/s, '')).join('');
    if (MACROS.test(name) || LEADS_TO_FILE.test(text) || FETCHING_FIELD.test(fields)) return true;
    if (LISTS_PARTS.test(name) && PROGRAMS.test(text)) return true;
  }
  return false;
}
