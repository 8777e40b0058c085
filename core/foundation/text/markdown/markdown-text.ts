// Reads Markdown that a brain wrote as the words it holds.

import { collapseSpaces, firstChars } from '../text.ts';

/** What starts a heading, a list item, a numbered item, a table row or a code block. */
const STRUCTURE = /^ {0,3}(?:#{1,6} |[-*+•] |\d+[.)] |\||```|~~~)/m;
const FENCED = /^ {0,3}(```|~~~)[\s\S]*?(?:^ {0,3}\1.*$|(?![\s\S]))/gm;
const COMMENT = /<!--[\s\S]*?(?:-->|(?![\s\S]))/g;
const NOT_PROSE =
  /^ {0,3}(?:#{1,6}(?: |$)|\||([-*_])(?: *\1){2,} *$|=+ *$|\[\^[^\]]*\]:|(?:!\[[^\]]*\]\([^)]*\)\s*)+$)/;
const LIST_ITEM = /^(\s*)(?:[-*+•]|\d+[.)])\s(.*)$/s;
const MOST_ITEMS = 3;

/** Longer texts are cut before their marks are looked for. */
const LONGEST_READ = 3000;

export function hasStructure(markdown: string): boolean {
  return STRUCTURE.test(markdown);
}

/** Some brains wrap a whole document in a code block, where its Markdown would be shown as it was typed. */
export function unwrapped(markdown: string): string {
  const text = markdown.trim();
  const [, language = '', inside = ''] = /^```[ \t]*(\w*)[ \t]*\n([\s\S]*)\n```$/.exec(text) ?? [];
  const isMarkdown = /^(?:markdown|md)$/i.test(language);
  // Without a language it may as well be code, or the text from one code block to another.
  const looksLikeIt = language === '' && hasStructure(inside) && !/^ {0,3}```/m.test(inside);
  return isMarkdown || looksLikeIt ? inside.trim() : text;
}

/** The text on one line, without its marks. */
export function plainText(markdown: string): string {
  const words = firstChars(markdown, LONGEST_READ)
    .replace(/\[\^[^\]]*\]/g, '')
    .replace(/!?\[([^\]]*)\]\((?:[^()]|\([^()]*\))*\)/g, '$1')
    .replace(/<(https?:[^>]*)>/g, '$1')
    .replace(/<\/?[a-z][^>]*>/gi, ' ')
    .replace(/^\s*(?:#{1,6}|>|[-*+•]|\d+[.)])\s+/gm, '')
    .replace(/\*\*|__|~~|`/g, '')
    .replace(/(?<![\p{L}\p{N}])[*_](?=\S)|(?<=\S)[*_](?![\p{L}\p{N}])/gu, '');
  return collapseSpaces(words);
}

/** The first paragraph that says something; of a list its first items. */
export function openingWords(markdown: string): string {
  const lines = markdown.replace(FENCED, '').replace(COMMENT, '').split('\n');
  const start = lines.findIndex((line) => line.trim() && !NOT_PROSE.test(line));
  if (start < 0) return '';

  const rest = lines.slice(start);
  if (LIST_ITEM.test(rest[0] ?? '')) return listItems(rest).map(plainText).join('; ');
  const end = rest.findIndex((line, at) => at > 0 && (!line.trim() || STRUCTURE.test(line)));
  return plainText(rest.slice(0, end < 0 ? undefined : end).join('\n'));
}

function listItems(lines: string[]): string[] {
  const items: string[] = [];
  const depth = LIST_ITEM.exec(lines[0] ?? '')?.[1];
  for (const line of lines) {
    const [, indent, text] = LIST_ITEM.exec(line) ?? [];
    if (text !== undefined && indent === depth) items.push(text);
    else if (text === undefined && /^\S/.test(line)) break;
    if (items.length === MOST_ITEMS) break;
  }
  return items;
}
