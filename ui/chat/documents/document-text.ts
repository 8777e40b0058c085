// What a document's words tell about it, and the document as one Markdown text.

import type { DocumentView } from '../../../api/views.ts';
import { foldTitle } from '../../../core/foundation/text/markdown/block-parser.ts';
import { writtenAnew } from '../../../core/foundation/text/markdown/written-anew.ts';

const WORDS_PER_MINUTE = 220;

/** "5 min read"; "" when the number of words isn't known. */
export function readTimeText(words: number | undefined): string {
  return words && words > 0 ? `${Math.max(1, Math.round(words / WORDS_PER_MINUTE))} min read` : '';
}

const TELLING_CHARS = 24;

/** Whether two lines say the same, or the longer one begins with all that the other says. */
export function sameTitle(one: string, other: string): boolean {
  const [short = '', long = ''] = [foldTitle(one), foldTitle(other)].sort((a, b) => a.length - b.length);
  return short !== '' && (short === long || (short.length >= TELLING_CHARS && long.startsWith(short)));
}

/** "Cafe Plans, 2025!" is "cafe-plans-2025.md". */
export function documentFileName(title: string, extension = 'md'): string {
  const words = title
    .toLowerCase()
    .normalize('NFKD')
    .replace(/[\u0300-\u036f'’"“”$,.]/g, '')
    .replace(/[^\p{L}\p{N}]+/gu, '-')
    .replace(/^-/, '');
  return `${words.slice(0, 60).replace(/-$/, '') || 'document'}.${extension}`;
}

/** No more than its reader shows: they may pass it on. */
export function documentMarkdown({ title, summary, body, sources }: DocumentView): string {
  const text = writtenAnew(body);
  const [, opening = ''] = /^#{1,2}[ \t]+(.*)/.exec(text) ?? [];
  const isTitled = foldTitle(opening) !== '' && foldTitle(opening) === foldTitle(title);
  const lede = summary.trim().replace(/\s*\n\s*/g, ' ');
  const listed = sources.map(
    (source, at) => `${at + 1}. [${source.title.replace(/[[\]]/g, '')}](${source.url}) (${source.site})`,
  );
  const parts = [
    !isTitled && `# ${title}`,
    !isTitled && lede && `_${lede}_`,
    text,
    listed.length > 0 && ['## Sources', ...listed].join('\n'),
  ];
  return `${parts.filter(Boolean).join('\n\n')}\n`;
}
