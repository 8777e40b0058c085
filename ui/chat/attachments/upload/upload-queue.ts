// The files that wait for the next message. Each is uploaded as soon as it is picked.

import { splitExtension } from '../../../../core/foundation/text/file-names.ts';
import { firstChars } from '../../../../core/foundation/text/text.ts';
import {
  ATTACHMENT_LIMITS,
  type AttachmentRef,
} from '../../../../core/foundation/vocabulary/message-data.ts';
import { ApiError } from '../../../client/request.ts';
import { toast } from '../../../kit/actions/toast.tsx';
import { isPicture } from '../addresses.ts';
import { shrinkPicture } from './shrink-picture.ts';
import { deleteAttachment, uploadAttachment } from './upload-request.ts';

const { perMessage, fileBytes } = ATTACHMENT_LIMITS;

/**
 * Megabytes of a million bytes, rounded for display; the check itself compares exact bytes.
 */
export const LARGEST_FILE_MB = Math.round(fileBytes / 1_000_000);

export interface UploadItem {
  key: string;
  /** As it was picked; `name` and `size` are those after shrinking. */
  picked: File;
  name: string;
  size: number;
  status: 'preparing' | 'uploading' | 'ready' | 'failed';
  progress: number;
  /**
   * Set once the upload has succeeded. Its presence, not the status, decides whether a message
   * takes the item along.
   */
  ref?: AttachmentRef;
  error?: string;
  canRetry?: boolean;
  /** A picture's address in this page. */
  preview?: string;
  cancel: AbortController;
}

export const isUnderWay = ({ status }: UploadItem): boolean =>
  status === 'preparing' || status === 'uploading';

/**
 * Shared by all queues in the page, so no two items get the same key, even when the same file is
 * picked twice.
 */
let added = 0;

/**
 * Holds the files and moves each from preparing through uploading to ready or failed. Items are
 * replaced by changed copies, never edited in place, and each change hands the new list to the
 * callback. Work that finishes later finds its item by key, since the object it started with may
 * be outdated.
 */
export class UploadQueue {
  items: UploadItem[] = [];
  readonly #vorlId: string;
  readonly #onChange: (items: UploadItem[]) => void;
  /** Those that a message is taking along right now. */
  #leaving: UploadItem[] = [];

  constructor(vorlId: string, onChange: (items: UploadItem[]) => void) {
    this.#vorlId = vorlId;
    this.#onChange = onChange;
  }

  add(files: File[]): void {
    // With 3 places left and 5 files picked, the first 3 are added and a toast tells of the limit.
    // Failed items take up places too.
    const room = Math.max(0, perMessage - this.items.length);
    if (files.length > room) toast(`A message can have ${perMessage} files at most.`);
    const items = files.slice(0, room).map(itemOf);
    this.#set([...this.items, ...items]);
    // The uploads run side by side and aren't awaited; a failed one is recorded on its item.
    for (const item of items) void this.#upload(item);
  }

  /**
   * Starts again from the picked file, so shrinking and the size check are repeated as well.
   */
  retry(item: UploadItem): void {
    this.#change(item.key, { status: 'preparing', progress: 0 });
    void this.#upload(item);
  }

  remove({ key, ref, preview, cancel }: UploadItem): void {
    cancel.abort();
    if (preview) URL.revokeObjectURL(preview);
    // An uploaded file that no message is taking is deleted on the server too. One that is leaving
    // with a message must be kept there, so it only goes from the tray.
    if (ref && !this.#leaving.some((item) => item.key === key)) deleteAttachment(ref.id);
    this.#set(this.items.filter((item) => item.key !== key));
  }

  removeAll(): void {
    // Each removal puts a new array in place, so this loop safely runs on over the old one.
    for (const item of this.items) this.remove(item);
  }

  /** Once the message is sent, the files that went with it leave the tray; those added meanwhile stay. */
  async sendWith(send: (ids: string[]) => Promise<unknown>): Promise<void> {
    // Items without a ref, still uploading or failed, are neither sent nor removed.
    this.#leaving = this.items.filter(({ ref }) => ref);
    try {
      await send(this.#leaving.flatMap(({ ref }) => ref?.id ?? []));
      // Must happen before the list of leaving items is cleared, or remove would delete the
      // attachments just sent. If sending throws, this is skipped, the items stay in the tray and
      // the caller gets the error.
      for (const item of this.#leaving) this.remove(item);
    } finally {
      this.#leaving = [];
    }
  }

  async #upload({ key, picked, cancel: { signal } }: UploadItem): Promise<void> {
    // Shrinking comes before the size check, so a photo over the limit can still pass once it is
    // smaller. Other types come back unchanged.
    const file = await shrinkPicture(picked);
    const name = file.name || 'file';
    const error = sizeProblem(shortName(name, 28), file.size);
    // No retry is offered, because the same picked file would fail the same way.
    if (error) return this.#change(key, { status: 'failed', error, canRetry: false });

    this.#change(key, { status: 'uploading', name, size: file.size });
    try {
      const ref = await uploadAttachment(
        this.#vorlId,
        file,
        (progress) => this.#change(key, { progress }),
        signal,
      );
      this.#change(key, { status: 'ready', progress: 1, ref });
    } catch (failure) {
      this.#change(key, { status: 'failed', error: failureText(failure), canRetry: true });
    }
  }

  /** Nothing happens to an item that was removed meanwhile. */
  #change(key: string, change: Partial<UploadItem>): void {
    this.#set(this.items.map((item) => (item.key === key ? { ...item, ...change } : item)));
  }

  #set(items: UploadItem[]): void {
    this.items = items;
    this.#onChange(items);
  }
}

/**
 * The preview address holds on to the picture until it is revoked, which remove does; an item
 * dropped by another way would leak it.
 */
function itemOf(picked: File): UploadItem {
  added += 1;
  return {
    key: `up-${added}`,
    picked,
    name: picked.name || 'file',
    size: picked.size,
    status: 'preparing',
    progress: 0,
    preview: isPicture(picked.type) ? URL.createObjectURL(picked) : undefined,
    cancel: new AbortController(),
  };
}

function sizeProblem(name: string, size: number): string | null {
  if (size <= 0) return `${name} is empty.`;
  return size > fileBytes
    ? `${name} is more than ${LARGEST_FILE_MB} MB, which is the most a message can take.`
    : null;
}

function failureText(error: unknown): string {
  // The server's own words are used only for an ApiError with a positive status and a message that
  // isn't blank. Everything else gets the general advice.
  const told = error instanceof ApiError && error.status > 0 && error.message.trim();
  return told || "Couldn't upload that. Check that Kelvo is still running, then try again.";
}

/** Keeps the ending, which tells what the file is. */
export function shortName(name: string, longest: number): string {
  if (name.length <= longest) return name;
  const { ext } = splitExtension(name);
  // An ending of more than 8 characters is dropped, as it would crowd out the name.
  const ending = ext.length <= 8 ? ext : '';
  // With a limit of 28 and an ending of 4 characters, 23 are left for the start and 1 for the
  // ellipsis. The start gets at least 4, even if a very small limit is then exceeded.
  return `${firstChars(name, Math.max(4, longest - ending.length - 1)).trimEnd()}…${ending}`;
}
