/*
 * Turns what usePlace found in the address into a sheet: a document goes to the reader, all else
 * to the task sheet.
 */
import type { Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { DocumentReader } from '../../chat/documents/document-reader.tsx';
import { TaskSheet } from '../../chat/tasks/task-sheet.tsx';
import type { Opened } from './use-place.ts';

interface OpenedWorkProps {
  opened: Opened;
  vorl: Vorl;
  onClose(): void;
}

/** The project or document that the owner looks at. */
export function OpenedWork({ opened: { what, id }, vorl, onClose }: OpenedWorkProps) {
  // The id as key gives each piece of work a fresh start.
  return what === 'document' ? (
    <DocumentReader key={id} documentId={id} vorl={vorl} onClose={onClose} />
  ) : (
    <TaskSheet key={id} taskId={id} vorl={vorl} onClose={onClose} />
  );
}
