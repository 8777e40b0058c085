import { RuntimeError } from '../foundation/errors.ts';
import type { AttachmentRef } from '../foundation/vocabulary/message-data.ts';
import type { Attachment } from '../runtime/neighbours.ts';

/** A file that can't be taken or given. */
export class AttachmentError extends RuntimeError {
  override readonly name = 'AttachmentError';
}

/** What a message carries of an attached file. */
export function refOf({ id, name, type, bytes }: Attachment): AttachmentRef {
  return { id, name, type, bytes };
}
