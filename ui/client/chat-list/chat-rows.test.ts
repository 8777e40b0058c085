/*
 * Builds partial summaries, cast to the view types, and checks on them how rows are ordered,
 * groups named and last messages previewed.
 */
import { expect, test } from 'vitest';
import type { ChatSummary, GroupSummary } from '../../../api/views.ts';
import { groupName, groupPreview, mergeChatRows } from './chat-rows.ts';

const vorl = (id: string, name: string) => ({ id, name, createdAt: '2026-09-01T00:00:00Z' });

/**
 * Without `at` there is no last message, so the row takes its place by `createdAt`.
 */
const chat = (id: string, at?: string) => ({ vorl: vorl(id, id), last: at ? { at } : null }) as ChatSummary;

/**
 * Fields given in `last` override the defaults, so a case names only what it varies; null stays
 * null and means that nobody spoke yet.
 */
const group = (last: object | null, name = '') =>
  ({
    group: { id: 'g1', name, createdAt: '2026-09-02T00:00:00Z' },
    members: [vorl('v1', 'Pip'), vorl('v2', 'Mo')],
    last: last && { text: 'Hello\nthere', at: '2026-09-03T00:00:00Z', role: 'vorl', by: null, ...last },
  }) as GroupSummary;

test('the newest chat comes first, a new one by its beginning', () => {
  // The silent group began on 09-02, so it lands between `old` from 09-01 and `new`, whose message
  // is from 09-04.
  const rows = mergeChatRows([chat('old'), chat('new', '2026-09-04T00:00:00Z')], [group(null)]);
  expect(rows.map(({ id }) => id)).toEqual(['new', 'g1', 'old']);
});

test('a group is named after its members and tells who spoke last', () => {
  expect(groupName(group(null))).toBe('Pip & Mo');
  expect(groupName(group(null, ' The  team '))).toBe('The team');
  expect(groupPreview(group(null))).toBe('Say hi!');
  expect(groupPreview(group({ by: 'v2' }))).toBe('Mo: Hello there');
  expect(groupPreview(group({ by: 'gone' }))).toBe('Hello there');
  expect(groupPreview(group({ role: 'owner' }))).toBe('You: Hello there');
});
