/*
 * Stores the work of a project as a single document and removes it on request. handIn turns the
 * raw text into a body, summary, title and list of sources, and saves them under the id of any
 * earlier document of that task. delete removes the record and then its link on the result cards,
 * which are found through the task's id.
 */
import type { HandedIn } from '../../files/documents/document-tools.ts';
import { bodyIn, DOCUMENT_LIMITS, summaryFrom, titleFrom } from '../../files/documents/documents.ts';
import { keepOpenedSources, pagesOpenedBy } from '../../files/documents/sources.ts';
import { RuntimeError } from '../../foundation/errors.ts';
import { newId } from '../../foundation/identifiers.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { unwrapped } from '../../foundation/text/markdown/markdown-text.ts';
import { collapseSpaces, firstChars, truncate } from '../../foundation/text/text.ts';
import type { Document } from '../../foundation/vocabulary/records.ts';
import type { Writing } from '../../foundation/writing.ts';

export interface DocumentsOptions {
  store: Store;
  writing: Writing;
}

/** The documents in which projects leave their work. */
export class Documents {
  readonly #needs: DocumentsOptions;

  constructor(options: DocumentsOptions) {
    this.#needs = options;
  }

  /** Keeps a project's work as its one document; handing in again replaces it. */
  handIn(work: HandedIn): Document {
    const { store, writing } = this.#needs;
    // Title and vorl are taken from the stored task, not from the copy that was handed in.
    const task = store.getTask(work.task.id);
    if (!task) throw new RuntimeError("That project isn't here.", 404);

    const now = writing.now();
    const earlier = store.getDocumentForTask(task.id);
    const shown = (text: string) => writing.shown(text, task.id);
    // Cut last, so the limit holds for the text as it is stored.
    const body = firstChars(shown(unwrapped(bodyIn(work.body, task))), DOCUMENT_LIMITS.body);
    // A summary of nothing but spaces counts as empty and is drawn from the finished body.
    const summary = collapseSpaces(work.summary) || summaryFrom(body);
    const document: Document = {
      id: earlier?.id ?? newId('doc'),
      vorlId: task.vorlId,
      taskId: task.id,
      title: shown(titleFrom(work.title, task.title)),
      summary: truncate(shown(summary), DOCUMENT_LIMITS.summary),
      body,
      sources: keepOpenedSources(work.sources, pagesOpenedBy(store, task)),
      createdAt: earlier?.createdAt ?? now,
      updatedAt: now,
    };
    store.saveDocument(document);
    return document;
  }

  /** Deletes the document and takes it off the card that announced it. Null when there is none. */
  delete(documentId: string): Document | null {
    const { store, writing } = this.#needs;
    const document = store.getDocument(documentId);
    if (!document) return null;

    store.deleteDocument(documentId);
    const cards = document.taskId ? store.cardsOfTask(document.taskId, 'result') : [];
    // Cards without a document are left unwritten.
    for (const card of cards.filter(({ data }) => data.document)) {
      writing.mergeMessageData(card, { document: undefined });
    }
    return document;
  }
}
