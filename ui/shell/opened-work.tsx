/*
 * Shows what is open over a vorl's page in the reader for documents or, for anything else, in the
 * task sheet.
 */
import type { Vorl } from '../../core/foundation/records.ts';
import { TaskSheet } from '../chat/tasks/task-sheet.tsx';
import { DocumentReader } from './documents/document-reader.tsx';
import type { Opened } from './use-place.ts';

interface OpenedWorkProps {
  opened: Opened;
  vorl: Vorl;
  onClose(): void;
}

/** The project or document that the owner looks at. */
export function OpenedWork({ opened: { what, id }, vorl, onClose }: OpenedWorkProps) {
  // Keyed by id, so another piece of work starts without the last one's state.
  return what === 'document' ? (
    <DocumentReader key={id} documentId={id} vorl={vorl} onClose={onClose} />
  ) : (
    <TaskSheet key={id} taskId={id} vorl={vorl} onClose={onClose} />
  );
}
