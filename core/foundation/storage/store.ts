import { Database, type OpenOptions, type Synchronous } from './database.ts';
import { keepOneOwner } from './one-owner.ts';
import { accessQueries } from './queries/access.ts';
import { callQueries } from './queries/calls.ts';
import { documentQueries } from './queries/documents.ts';
import { groupQueries } from './queries/groups.ts';
import { memoryQueries } from './queries/memory.ts';
import { messageQueries } from './queries/messages.ts';
import { peopleQueries } from './queries/people.ts';
import { policyQueries } from './queries/policy.ts';
import { projectQueries } from './queries/projects.ts';
import { sessionQueries } from './queries/sessions.ts';
import { settingQueries } from './queries/settings.ts';
import { standingOrderQueries } from './queries/standing-orders.ts';
import { usageQueries } from './queries/usage.ts';
import { vorlDeletion } from './queries/vorl-deletion.ts';
import { gatherChats } from './search/chat-search.ts';

/** Everything Kelvo keeps. It checks no values and emits no events: its callers do both. Times are compared as text. */
export interface Store extends ReturnType<typeof openStore> {}

/** Opens the database at the path, or one that lives only in memory for `:memory:`. */
export function openStore(path: string, options?: OpenOptions) {
  const db = new Database(path, options);
  if (!db.isNewer && !db.isFull) {
    gatherChats(db);
    keepOneOwner(db);
  }
  const messages = messageQueries(db);
  const groups = groupQueries(db);
  return {
    /** For services that keep tables of their own. */
    db,
    close: () => db.close(),
    transaction: <T>(fn: () => Synchronous<T>): T => db.transaction<T>(fn),
    /** Does the work once the open transaction is committed, and at once when none is open. */
    afterCommit: (work: () => void) => db.afterCommit(work),

    ...peopleQueries(db),
    ...messages,
    ...callQueries(messages),
    ...groups,
    ...sessionQueries(db),
    ...projectQueries(db),
    ...documentQueries(db),
    ...policyQueries(db),
    ...standingOrderQueries(db),
    ...memoryQueries(db),
    ...accessQueries(db),
    ...usageQueries(db),
    ...settingQueries(db),
    ...vorlDeletion(db, groups),
  };
}
