/*
 * Refuses every path by throwing, so a caller never gets a connection.
 */
import type { Connection } from '../storage/connection.ts';

export function openConnection(_path: string): Connection {
  throw new Error("Kelvo can't keep its database on a phone yet.");
}
