/*
 * Sends the requests that list the groups and mark one as read.
 */
import type { GroupSummary } from '../../../api/views.ts';
import { path, request } from './request.ts';

export const groupsApi = {
  list: () => request<GroupSummary[]>('GET', '/api/groups'),
  read: (groupId: string) => request<GroupSummary>('POST', path`/api/groups/${groupId}/read`),
};
