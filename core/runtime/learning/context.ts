import { oneLineCut } from '../../brains/memory/lesson-text.ts';
import type { Clock } from '../../foundation/clock.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { scrubText } from '../../foundation/text/sensitive-data.ts';
import type { JsonObject } from '../../foundation/vocabulary/records.ts';
import type { TurnRequest } from '../../models/model.ts';
import type { ModelRouter } from '../../models/router.ts';

/** What every learning service stands on. */
export interface LearningContext {
  store: Store;
  router: ModelRouter;
  clock: Clock;
  log: Logger;
  vault: { values(vorlId: string): string[] };
}

/** Makes a text fit to be kept: one short line without anything that looks secret. */
export function cleanerFor(
  { vault }: LearningContext,
  vorlId: string,
): (text: string | null, length: number) => string {
  const secrets = vault.values(vorlId);
  return (text, length) => oneLineCut(scrubText(text ?? '', secrets), length);
}

/** A request that has a brain read some notes and fill in a form. */
export function formRequest(
  form: { system: string; jsonSchema: JsonObject; maxOutputTokens: number },
  notes: string,
  signal: AbortSignal,
): TurnRequest {
  return { ...form, tools: [], transcript: [{ role: 'user', text: notes }], effort: 'low', signal };
}
