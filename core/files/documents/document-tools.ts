// How a project hands in its work, and how a vorl reads it again.

import { z } from 'zod';
import type { Store } from '../../foundation/storage/store.ts';
import { collapseSpaces, fenced, truncateMiddle, wordsOf } from '../../foundation/text/text.ts';
import { wordCount } from '../../foundation/text/word-count.ts';
import type { Document, Task } from '../../foundation/vocabulary/records.ts';
import type { ToolMaker, ToolServices } from '../../tools/tool.ts';
import { defineTool, type Tool, type ToolProvider } from '../../tools/tool.ts';
import { DOCUMENT_LIMITS, HAND_IN, producesDocument } from './documents.ts';
import type { NamedSource } from './sources.ts';

/**
 * Lets a project hand in its finished work and lets a vorl read such documents later. Handing in
 * checks that the task produces a document, then passes the cleaned input to the documents
 * service. Reading turns an id, "latest" or some title words into one stored document and writes
 * it out as text, or lists recent ones if nothing fits. The provider offers only the reading tool,
 * and only to vorls that have documents.
 */
export interface HandedIn {
  task: Task;
  title: string;
  summary: string;
  body: string;
  sources?: (NamedSource | string)[];
}

/** What handing in needs of the runtime. */
export interface DocumentServices extends ToolServices {
  readonly documents: { handIn(input: HandedIn): Document };
}

/**
 * The same function under a narrower type, so that run may use services.documents. Nothing checks
 * this at run time: whoever runs the tool must supply that service.
 */
const defineDocumentTool: ToolMaker<DocumentServices> = defineTool;

/**
 * Characters of the body that one read gives; a longer one loses its middle and keeps its
 * beginning and end.
 */
const LONGEST_READ = 20_000;

const source = z.union([z.string(), z.object({ url: z.string(), title: z.string().optional() })]);

/**
 * Spaces are collapsed before lengths are measured, so a title of blanks alone is refused and
 * padding doesn't count. A malformed source list is dropped by catch instead of costing the
 * project its whole hand-in.
 */
export const handIn = defineDocumentTool({
  name: HAND_IN,
  description:
    'Hand in your finished work as a document they can read, keep and come back to. Handing in again replaces it.',
  input: z.object({
    title: z
      .string()
      .transform(collapseSpaces)
      .pipe(z.string().min(1).max(DOCUMENT_LIMITS.title))
      .describe('A short title for the work, at most 120 characters'),
    summary: z
      .string()
      .transform(collapseSpaces)
      .pipe(z.string().max(DOCUMENT_LIMITS.summary))
      .default('')
      .describe('The short version, in one to three sentences'),
    body: z
      .string()
      .trim()
      .min(1)
      .max(DOCUMENT_LIMITS.body)
      .describe('The finished work itself, in Markdown: headings, lists and tables where they help'),
    sources: z
      .array(source)
      .optional()
      .catch(undefined)
      .describe('The pages you used, each with its address and title'),
  }),
  app: 'kelvo',
  effect: 'owner',
  sessions: ['task'],
  activeOnly: true,
  summarize: ({ title }) => `Hand in: ${title}`,
  async run({ title, summary, body, sources }, { services, task }) {
    // The tool is open to task sessions in general, so whether this task produces a document is
    // settled here, before anything is stored.
    if (!task || !producesDocument(services.store, task)) {
      return {
        content: "This project doesn't hand in a document. Just reply with your result.",
        isError: true,
      };
    }
    services.documents.handIn({ task, title, summary, body, sources });
    // What became of its links hangs on what the project may not know.
    return {
      content: `Handed in "${title}" (${wordCount(body)} words). Now reply with a short note to them.`,
    };
  },
});

export const readDocument = defineTool({
  name: 'read_document',
  description: 'Read a document that one of your projects handed in.',
  input: z.object({
    document: z.string().trim().min(1).describe('Its id, a few words of its title, or "latest"'),
  }),
  app: 'kelvo',
  effect: 'read',
  sessions: ['conversation', 'task'],
  // A miss answers with ids and titles, so that the brain can ask again with one that exists.
  async run({ document: wanted }, { services, vorl }) {
    const document = findDocument(services.store, vorl.id, wanted);
    return document
      ? { content: writtenOut(document) }
      : { content: `There's no document like that. ${listed(services.store, vorl.id)}`, isError: true };
  },
});

/** Offers the reading tool to vorls that have something to read. */
export class DocumentToolProvider implements ToolProvider {
  readonly sessions = readDocument.sessions;
  readonly #store: Store;

  constructor(store: Store) {
    this.#store = store;
  }

  async toolsFor(vorlId: string): Promise<Tool[]> {
    return this.#store.hasDocuments(vorlId) ? [readDocument] : [];
  }
}

/**
 * An exact id wins, then the word "latest" in any case, then the first title that contains every
 * word. "list packing" finds "Packing list for June", as order doesn't matter and parts of words
 * count too. Taking items[0] as the latest relies on the store listing the newest first.
 */
function findDocument(store: Store, vorlId: string, wanted: string): Document | null {
  const items = store.listDocumentItems(vorlId);
  const words = wordsOf(wanted);
  const found =
    items.find(({ id }) => id === wanted) ??
    (wanted.toLowerCase() === 'latest'
      ? items[0]
      : items.find(({ title }) => words.every((word) => title.toLowerCase().includes(word))));
  // The items serve only for the search; the body is loaded for the one that was found.
  return found ? store.getDocument(found.id) : null;
}

/**
 * Ten at most, to keep the answer short.
 */
function listed(store: Store, vorlId: string): string {
  const titles = store.listDocumentItems(vorlId, 10).map(({ id, title }) => `- ${id} "${title}"`);
  return `The latest ones:\n${titles.join('\n')}`;
}

/**
 * An empty summary and a missing source list give falsy parts, which the filter drops, so no bare
 * heading or gap is left.
 */
function writtenOut({ id, title, summary, body, sources, updatedAt }: Document): string {
  return [
    `${id} "${title}", handed in ${updatedAt}`,
    summary && `In short: ${summary}`,
    fenced('document', truncateMiddle(body, LONGEST_READ)),
    sources.length > 0 && ['Sources:', ...sources.map((page) => `- ${page.title}: ${page.url}`)].join('\n'),
  ]
    .filter(Boolean)
    .join('\n\n');
}
