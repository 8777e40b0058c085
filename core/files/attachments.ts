import type { AttachmentRef } from '../foundation/message-data.ts';
import type { Attachment } from '../runtime/neighbours.ts';

/** A file that can't be taken or given; the message is written for the owner. */
export class AttachmentError extends Error {
  readonly status: number;

  constructor(message: string, status = 400) {
    super(message);
    this.name = 'AttachmentError';
    this.status = status;
  }
}

/** What a message carries of an attached file. */
export function refOf({ id, name, type, bytes }: Attachment): AttachmentRef {
  return { id, name, type, bytes };
}
