import type { AttachmentRef } from '../foundation/message-data.ts';
import { RuntimeError } from '../runtime/errors.ts';
import type { Attachment } from '../runtime/neighbours.ts';

/** A file that can't be taken or given. */
export class AttachmentError extends RuntimeError {
  override readonly name = 'AttachmentError';
}

/** What a message carries of an attached file. */
export function refOf({ id, name, type, bytes }: Attachment): AttachmentRef {
  return { id, name, type, bytes };
}
