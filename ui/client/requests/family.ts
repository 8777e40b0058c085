/*
 * Calls for family links, their limits and the reminders that hang on them, sent through
 * `request`. The id in a family route picks the link, and changes go in the body. A reminder is
 * reached through both its link and its own id, except when it is ticked off, which goes by the
 * message.
 */
import type { Invitation } from '../../../core/devices/family/links/linking.ts';
import type { PolicyChange } from '../../../core/devices/family/policy.ts';
import type {
  NewReminder,
  ReminderChange,
} from '../../../core/devices/family/reminders/guardian-reminders.ts';
import { request } from '../request.ts';

export const familyApi = {
  limits: () => request('GET /api/limits'),
  view: () => request('GET /api/family'),
  /** The view after the relay was asked. */
  refresh: () => request('POST /api/family/refresh'),
  invite: (invitation: Invitation) => request('POST /api/family/invite', {}, invitation),
  renew: (id: string) => request('POST /api/family/:id/invite', { id }),
  join: (code: string) => request('POST /api/family/join', {}, { code }),
  update: (id: string, change: PolicyChange) => request('PATCH /api/family/:id', { id }, change),
  // Without `force` the key is left out altogether, as a false value would still be written into
  // the query. With it the address ends in `?force=1`.
  remove: (id: string, force = false) => request('DELETE /api/family/:id', force ? { id, force: 1 } : { id }),
  addReminder: (id: string, reminder: NewReminder) =>
    request('POST /api/family/:id/reminders', { id }, reminder),
  // The route calls the reminder `:rid`, because `:id` is already taken by the family link.
  updateReminder: (id: string, reminderId: string, change: ReminderChange) =>
    request('PATCH /api/family/:id/reminders/:rid', { id, rid: reminderId }, change),
  removeReminder: (id: string, reminderId: string) =>
    request('DELETE /api/family/:id/reminders/:rid', { id, rid: reminderId }),
  /** Ticks off a reminder that a parent set. */
  done: (messageId: string) => request('POST /api/messages/:id/done', { id: messageId }),
};
