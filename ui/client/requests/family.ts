import type { RefreshedFamilyView } from '../../../api/routes/family.ts';
import type { FamilyLink, FamilyView } from '../../../core/devices/family/links/link-view.ts';
import type { Invitation } from '../../../core/devices/family/links/linking.ts';
import type { PolicyChange } from '../../../core/devices/family/policy.ts';
import type {
  NewReminder,
  ReminderChange,
} from '../../../core/devices/family/reminders/guardian-reminders.ts';
import type { FamilyLimits } from '../../../core/foundation/vocabulary/family.ts';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import { path, request } from '../request.ts';

export const familyApi = {
  limits: () => request<FamilyLimits>('GET', '/api/limits'),
  view: () => request<FamilyView>('GET', '/api/family'),
  /** The view after the relay was asked. */
  refresh: () => request<RefreshedFamilyView>('POST', '/api/family/refresh'),
  invite: (invitation: Invitation) => request<FamilyLink>('POST', '/api/family/invite', invitation),
  renew: (id: string) => request<FamilyLink>('POST', path`/api/family/${id}/invite`),
  join: (code: string) => request<FamilyLink>('POST', '/api/family/join', { code }),
  update: (id: string, change: PolicyChange) => request<FamilyLink>('PATCH', path`/api/family/${id}`, change),
  remove: (id: string, force = false) =>
    request<FamilyView>('DELETE', path`/api/family/${id}` + (force ? '?force=1' : '')),
  addReminder: (id: string, reminder: NewReminder) =>
    request<FamilyLink>('POST', path`/api/family/${id}/reminders`, reminder),
  updateReminder: (id: string, reminderId: string, change: ReminderChange) =>
    request<FamilyLink>('PATCH', path`/api/family/${id}/reminders/${reminderId}`, change),
  removeReminder: (id: string, reminderId: string) =>
    request<FamilyLink>('DELETE', path`/api/family/${id}/reminders/${reminderId}`),
  /** Ticks off a reminder that a parent set. */
  done: (messageId: string) => request<Message>('POST', path`/api/messages/${messageId}/done`),
};
