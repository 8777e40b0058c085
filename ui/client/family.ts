import type { FamilyLimits } from '../../core/foundation/vocabulary/family.ts';
import type { Message } from '../../core/foundation/vocabulary/records.ts';
import { path, request } from './request.ts';

export const familyApi = {
  limits: () => request<FamilyLimits>('GET', '/api/limits'),
  /** Ticks off a reminder that a parent set. */
  done: (messageId: string) => request<Message>('POST', path`/api/messages/${messageId}/done`),
};
