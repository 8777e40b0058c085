import { RuntimeError } from '../foundation/errors.ts';
import type { AttachmentRef } from '../foundation/vocabulary/message-data.ts';

/** The owner's files sent with messages; only where the device keeps any. */
export interface Attachments {
  claim(vorlId: string, ids: string[]): Attachment[];
  link(ids: string[], messageId: string): void;
  ofVorl(vorlId: string, id: string): Attachment | null;
  add(vorlId: string, file: NewAttachment): Promise<Attachment>;
  remove(attachment: Attachment): Promise<void>;
  /** The picture as a brain may be shown it, or null. */
  picture(attachment: Attachment): Promise<{ mime: string; data: string } | null>;
  clearOutVorl(vorlId: string): Promise<void>;
}

export interface NewAttachment {
  name: string;
  bytes: Uint8Array;
  source: 'owner' | 'vorl';
  /** The most bytes that it may have, where that is less than usual. */
  limit?: number;
}

export interface Attachment {
  id: string;
  vorlId: string;
  messageId: string | null;
  name: string;
  type: string;
  bytes: number;
  source: string;
  createdAt: string;
}

/** A file that can't be taken or given. */
export class AttachmentError extends RuntimeError {
  override readonly name = 'AttachmentError';
}

/** What a message carries of an attached file. */
export function refOf({ id, name, type, bytes }: Attachment): AttachmentRef {
  return { id, name, type, bytes };
}
