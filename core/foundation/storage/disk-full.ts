import { RuntimeError } from '../errors.ts';
import { errorMessage } from '../text/text.ts';

export const DISK_FULL =
  "Kelvo can't save anything right now because the disk is full. Once you free up some space, it goes on by itself.";

/** A write that the disk had no room for. */
export class DiskFull extends RuntimeError {
  override readonly name = 'DiskFull';

  constructor() {
    super(DISK_FULL, 507);
  }
}

/**
 * SQLite tells of a used-up quota, and of a log whose index can't grow, only that the write failed; in a phone's
 * storage, only that something did.
 */
const NO_ROOM = new Set<unknown>(['ENOSPC', 'EDQUOT', 778, 4874, 10]);

/** Whether the database or a file couldn't be written for lack of room. */
export function isDiskFull(error: unknown): boolean {
  if (!(error instanceof Error)) return false;
  const { code, errcode, resultCode } = error as { code?: string; errcode?: number; resultCode?: number };
  return (
    [code, errcode, resultCode].some((each) => NO_ROOM.has(each)) ||
    errorMessage(error).includes('disk is full')
  );
}
