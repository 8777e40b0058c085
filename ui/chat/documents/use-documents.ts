import { documentRef } from '../../../core/foundation/vocabulary/message-data.ts';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import { documentsApi } from '../../client/requests/documents.ts';
import { useAnswer } from '../../client/use-answer.ts';

/** A vorl's documents, newest first. One that is handed in while they are on screen joins them. */
export function useDocuments(vorlId: string, messages: Message[]) {
  const results = messages.filter((message) => message.kind === 'result');
  const handedIn = results.map((message) => documentRef(message)?.id).join();
  const { answer, problem, refresh } = useAnswer(() => documentsApi.list(vorlId), handedIn);

  async function remove(documentId: string): Promise<void> {
    await documentsApi.remove(documentId);
    refresh();
  }

  return { items: answer, problem, refresh, remove };
}
