/** What a `Database` needs of SQLite, on a computer as on a phone. */
export interface Connection {
  exec(sql: string): void;
  prepare(sql: string): Statement;
  close(): void;
}

export interface Statement {
  run(...args: BoundValue[]): unknown;
  get(...args: BoundValue[]): unknown;
  all(...args: BoundValue[]): unknown[];
}

export type BoundValue = string | number | bigint | null;
