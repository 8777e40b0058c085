import {
  fileInfo,
  listFolder,
  type OpenFile,
  openFile,
  removeFile,
  removeFolder,
  resolvePath,
  writeFile,
} from '#platform/files';
import { type Clock, systemClock } from '../foundation/clock.ts';
import { bytesToHex, toBase64 } from '../foundation/crypto.ts';
import { RuntimeError } from '../foundation/errors.ts';
import { newId } from '../foundation/identifiers.ts';
import { isPlainId } from '../foundation/paths.ts';
import type { Service } from '../foundation/service.ts';
import type { Store } from '../foundation/storage/store.ts';
import { cleanFileName } from '../foundation/text/file-names.ts';
import {
  ATTACHMENT_LIMITS,
  type AttachmentRef,
  isAttachmentId,
  SEEN_PICTURE_TYPES,
} from '../foundation/vocabulary/message-data.ts';
import { sniffType } from './type-sniffing.ts';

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
  /** Null until it is sent. */
  messageId: string | null;
  name: string;
  type: string;
  bytes: number;
  sha256: string;
  source: string;
  createdAt: string;
}

export type AttachmentLimits = Record<keyof typeof ATTACHMENT_LIMITS, number>;

export interface AttachmentStoreOptions {
  store: Store;
  dataDir: string;
  clock?: Clock;
  limits?: Partial<AttachmentLimits>;
}

/** A file that can't be taken or given. */
export class AttachmentError extends RuntimeError {
  override readonly name = 'AttachmentError';
}

/** What a message carries of an attached file. */
export function refOf({ id, name, type, bytes }: Attachment): AttachmentRef {
  return { id, name, type, bytes };
}

const SELECT = `SELECT id, vorl_id AS vorlId, message_id AS messageId, name, type, bytes, sha256, source,
  created_at AS createdAt FROM attachments`;

/** The files that travel with messages: a row each, and the bytes in the data folder under the row's id. */
export class AttachmentStore implements Service {
  readonly limits: AttachmentLimits;
  readonly #store: Store;
  readonly #clock: Clock;
  readonly #folder: string;
  /** Files that are being written have no row yet, and are no strays. */
  readonly #arriving = new Set<string>();

  constructor({ store, dataDir, clock = systemClock, limits }: AttachmentStoreOptions) {
    this.limits = { ...ATTACHMENT_LIMITS, ...limits };
    this.#store = store;
    this.#clock = clock;
    this.#folder = resolvePath(dataDir, 'attachments');
  }

  /** Keeps a file for a vorl's chat; its type is what its bytes say. One that is refused leaves nothing behind. */
  async add(vorlId: string, { name, bytes, source, limit = Infinity }: NewAttachment): Promise<Attachment> {
    this.#checkSize(bytes.length, Math.min(limit, this.limits.fileBytes));
    this.#checkRoom(vorlId, bytes.length);
    const cleanName = cleanFileName(name, this.limits.nameChars);
    const file: Attachment = {
      id: newId('att'),
      vorlId,
      messageId: null,
      name: cleanName,
      type: sniffType(bytes, cleanName),
      bytes: bytes.length,
      sha256: await hashAside(bytes),
      source,
      createdAt: this.#clock.now().toISOString(),
    };
    this.#arriving.add(file.id);
    try {
      await writeFile(this.#pathOf(file), bytes);
      // The vorl may have gone meanwhile, or another upload have taken the room.
      this.#checkRoom(vorlId, bytes.length);
      this.#insert(file);
      return file;
    } catch (error) {
      await removeFile(this.#pathOf(file));
      throw error;
    } finally {
      this.#arriving.delete(file.id);
    }
  }

  get(id: string): Attachment | null {
    if (!isAttachmentId(id)) return null;
    const row = this.#store.db.get<Attachment>(`${SELECT} WHERE id = ?`, id);
    return row ? { ...row } : null;
  }

  ofVorl(vorlId: string, id: string): Attachment | null {
    const file = this.get(id);
    return file?.vorlId === vorlId ? file : null;
  }

  /** The uploads that a new message may take along. Changes nothing. */
  claim(vorlId: string, ids: string[]): Attachment[] {
    const distinct = [...new Set(ids)];
    if (distinct.length > this.limits.perMessage) {
      throw new AttachmentError(`A message can have ${this.limits.perMessage} files at most.`, 413);
    }
    return distinct.map((id) => {
      const file = this.ofVorl(vorlId, id);
      if (file?.source !== 'owner') {
        throw new AttachmentError("One of those files isn't here any more. Attach it again.", 404);
      }
      if (file.messageId) throw new AttachmentError('That file is in the chat already.', 409);
      return file;
    });
  }

  link(ids: string[], messageId: string): void {
    for (const id of ids) {
      this.#store.db.run(
        'UPDATE attachments SET message_id = ? WHERE id = ? AND message_id IS NULL',
        messageId,
        id,
      );
    }
  }

  /** All of the file, or the bytes from `start` to `end`, both included. */
  async stream(
    file: Attachment,
    range?: { start: number; end: number },
  ): Promise<ReadableStream<Uint8Array>> {
    const opened = await this.#open(file);
    return range ? opened.stream(range.start, range.end + 1) : opened.stream();
  }

  async read(file: Attachment): Promise<Uint8Array<ArrayBuffer>> {
    return new Response(await this.stream(file)).bytes();
  }

  /** The picture as a brain may be shown it, or null. */
  async picture(file: Attachment): Promise<{ mime: string; data: string } | null> {
    const canBeSeen = SEEN_PICTURE_TYPES.some((type) => type === file.type);
    if (!canBeSeen || file.bytes > this.limits.seenPictureBytes) return null;
    const bytes = await this.read(file).catch(() => null);
    return bytes && { mime: file.type, data: toBase64(bytes) };
  }

  async remove(file: Attachment): Promise<void> {
    this.#store.db.run('DELETE FROM attachments WHERE id = ?', file.id);
    await removeFile(this.#pathOf(file));
  }

  async clearOutVorl(vorlId: string): Promise<void> {
    this.#store.db.run('DELETE FROM attachments WHERE vorl_id = ?', vorlId);
    if (isPlainId(vorlId)) await removeFolder(resolvePath(this.#folder, vorlId));
  }

  /** Removes uploads that were never sent, and files that a crash left without a row. */
  async sweep(): Promise<void> {
    const before = new Date(this.#clock.now().getTime() - this.limits.unsentMs).toISOString();
    this.#store.db.run('DELETE FROM attachments WHERE message_id IS NULL AND created_at <= ?', before);
    if (!(await fileInfo(this.#folder))) return;

    for (const { name: vorlId, kind } of await listFolder(this.#folder)) {
      if (kind !== 'folder') continue;
      for (const { name: id } of await listFolder(resolvePath(this.#folder, vorlId))) {
        const isStray = isAttachmentId(id) && !this.#arriving.has(id) && !this.ofVorl(vorlId, id);
        if (isStray) await removeFile(this.#pathOf({ vorlId, id }));
      }
    }
  }

  #checkSize(bytes: number, limit: number): void {
    if (bytes === 0) throw new AttachmentError('That file is empty.');
    if (bytes <= limit) return;
    throw new AttachmentError(
      `That file is ${megabytes(bytes)}, and ${megabytes(limit)} is the most a message can take.`,
      413,
    );
  }

  #checkRoom(vorlId: string, bytes: number): void {
    if (!isPlainId(vorlId) || !this.#store.getVorl(vorlId)) {
      throw new AttachmentError("That vorl isn't here.", 404);
    }
    const kept = this.#store.db.get<{ bytes: number }>(
      'SELECT total(bytes) AS bytes FROM attachments WHERE vorl_id = ?',
      vorlId,
    );
    if ((kept?.bytes ?? 0) + bytes <= this.limits.perVorlBytes) return;
    throw new AttachmentError(
      `This chat is keeping ${megabytes(this.limits.perVorlBytes)} of files already, which is the most it can. ` +
        'Clearing the chat out would free the room.',
      413,
    );
  }

  #insert({ id, vorlId, name, type, bytes, sha256, source, createdAt }: Attachment): void {
    this.#store.db.run(
      `INSERT INTO attachments (id, vorl_id, name, type, bytes, sha256, source, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
      ...[id, vorlId, name, type, bytes, sha256, source, createdAt],
    );
  }

  async #open(file: Attachment): Promise<OpenFile> {
    const path = this.#pathOf(file);
    if ((await fileInfo(path))?.bytes !== file.bytes) {
      throw new AttachmentError("That file isn't on this computer any more.", 404);
    }
    return openFile(path);
  }

  #pathOf({ vorlId, id }: Pick<Attachment, 'vorlId' | 'id'>): string {
    return resolvePath(this.#folder, vorlId, id);
  }
}

/** Off the one thread: a large file would hold up every chat. */
async function hashAside(bytes: Uint8Array): Promise<string> {
  const hash = await crypto.subtle.digest('SHA-256', bytes as Uint8Array<ArrayBuffer>);
  return bytesToHex(new Uint8Array(hash));
}

/** Rounded up, so that a file just over a limit doesn't read as the limit itself. */
function megabytes(bytes: number): string {
  const whole = Math.ceil(bytes / 1_000_000);
  return whole < 1000 ? `${whole} MB` : `${Math.round(whole / 100) / 10} GB`;
}
