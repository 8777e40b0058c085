/*
 * Checks both directions of the hash routes: addresses parsed into routes, and links built from
 * ids and sections. Each hash is handed to `parseRoute` directly, so no case depends on the
 * browser's address.
 */
import { expect, test } from 'vitest';
import { groupHref, parseRoute, vorlHref } from './routes.ts';

/**
 * Where an address ends up that names no known screen or lacks its id; other cases spread it and
 * override what differs.
 */
const current = { view: 'vorl', vorlId: null, section: 'chat', extra: null };

test.each([
  ['', current],
  ['#/', current],
  ['#/pet', current],
  ['#/g', current],
  ['#/nowhere', current],
  ['#/settings/brain', { ...current, section: 'settings', extra: 'brain' }],
  ['#/m/v1/activity/t1/more', { view: 'vorl', vorlId: 'v1', section: 'activity', extra: 't1' }],
  ['#//m//v1', { ...current, vorlId: 'v1' }],
  ['#/m/v1/other/x', { ...current, vorlId: 'v1', extra: 'x' }],
  ['#/g/g1', { view: 'group', groupId: 'g1', section: 'chat' }],
  ['#/g/g1/info', { view: 'group', groupId: 'g1', section: 'info' }],
  ['#/quick/v1', { view: 'quick', vorlId: 'v1' }],
  ['#/village', { view: 'page', page: 'village' }],
  ['#/chats', { view: 'list' }],
  ['#/gallery/faces', { view: 'gallery' }],
])('%s leads to its screen', (hash, route) => {
  expect(parseRoute(hash)).toEqual(route);
});

// `chat` is the default section, so no link spells it out.
test.each([
  [vorlHref('v1'), '#/m/v1'],
  [vorlHref('v1', 'documents', 'doc1'), '#/m/v1/documents/doc1'],
  [vorlHref('v1', 'chat', 'x'), '#/m/v1/x'],
  [groupHref('g1'), '#/g/g1'],
  [groupHref('g1', 'info'), '#/g/g1/info'],
])('a link reads %s', (href, expected) => {
  expect(href).toBe(expected);
});
