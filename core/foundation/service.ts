import type { Task } from './vocabulary/records.ts';

/** The moments in Kelvo's life that a service can take part in. It joins the runtime once, and is told of each. */
export interface Service {
  /** Takes up again what the last run of Kelvo left unfinished. Before every `start`, and after a full disk. */
  recover?(): void;
  /** Begins what runs by itself, without waiting for it. */
  start?(): void;
  /** Ends its timers, connections and children. The vorls' work has ended by then. */
  stop?(): void | Promise<void>;
  /** A vorl is going and its work has ended: lets go of all that runs or waits for it. Its rows may still stand. */
  forgetVorl?(vorlId: string): void | Promise<void>;
  /** A vorl's rows are gone: removes what it left beside them. */
  clearOutVorl?(vorlId: string): void | Promise<void>;
  /** Called inside the transaction that ends the project. */
  projectEnded?(task: Task): void;
  /** Whether something waits that it will soon begin. */
  hasWorkWaiting?(): boolean;
}
