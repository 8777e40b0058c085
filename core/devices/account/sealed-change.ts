// A change as the service sees it: which row and when, but neither what is in it nor whether it is still there.

import { z } from 'zod';
import type { Row } from '../../foundation/storage/database.ts';
import { SYNCED_TABLES } from '../../foundation/storage/schema/sync-triggers.ts';
import { openJson, sealJson } from '../sealed-box.ts';
import type { SyncChange } from '../sync/changes.ts';

/**
 * The service keeps a body only with a put, and what has no body anybody could make up: so a deletion travels as a
 * put too. The types are checked since a context is text, in which a list that holds a date reads like the date.
 */
const sealedChange = z.object({
  t: z.enum(SYNCED_TABLES),
  id: z.string(),
  op: z.literal('put'),
  at: z.string(),
  by: z.string(),
  n: z.number(),
  body: z.string(),
});

export type SealedChange = z.infer<typeof sealedChange>;

export function sealChange(key: Uint8Array, { row = {}, ...change }: SyncChange): SealedChange {
  return { ...change, op: 'put', body: sealJson(key, row, rowContext(change)) };
}

/** Null for whatever was not sealed by a device of the account as this very change. */
export function openChange(key: Uint8Array, arrived: unknown): SyncChange | null {
  const { data } = sealedChange.safeParse(arrived);
  if (!data) return null;
  const { body, ...put } = data;
  const row = openJson<Row>(key, body, rowContext(put));
  if (row) return { ...put, row };
  const deletion = { ...put, op: 'del' } as const;
  return openJson(key, body, rowContext(deletion)) && deletion;
}

const rowContext = ({ t, id, op, at, by, n }: SyncChange) => `row|${t}|${id}|${op}|${at}|${by}|${n}`;
