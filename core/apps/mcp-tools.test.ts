import { expect, test } from 'vitest';
import type { McpTool } from '#platform/mcp-client';
import { aTask } from '../../tests/fixtures/records.ts';
import { testTool } from '../../tests/fixtures/test-tool.ts';
import { openStore } from '../foundation/storage/store.ts';
import type { JsonObject, Message, Vorl } from '../foundation/vocabulary/records.ts';
import { ideaTakenUp, type OwnersTurn } from '../tools/policy/owner-order.ts';
import { isNewPlace, mayChange, rememberPlaces } from '../tools/spoken-of.ts';
import { mcpInputSchema, renderToolResult, toolNameFor, wordsAbout } from './mcp-tools.ts';

const LIGHTS_OFF = 'Turn off the lights at home';
const HOUSE = { entity_id: {}, domain: {}, service: {}, state: {}, name: {} };
test.each<[order: string, tool: string, input: JsonObject, mayChange: boolean]>([
  [LIGHTS_OFF, 'turn_off', { entity_id: 'light.hall' }, true],
  [LIGHTS_OFF, 'turn_off', { entity_id: 'all' }, false],
  [LIGHTS_OFF, 'turn_off', { entity_id: 'light.all' }, true],
  [LIGHTS_OFF, 'turn_off', { entity_id: ['light.hall', 'camera.porch'] }, false],
  [LIGHTS_OFF, 'turn_off', { entity_id: 'camera.porch', entity: 'light' }, false],
  [LIGHTS_OFF, 'turn_off', { name: 'Front door' }, false],
  ['Turn off the bedroom light', 'turn_off', { name: 'Bedroom oxygen' }, false],
  ['Turn off the bedroom light', 'turn_off', { entity_id: 'switch.bedroom_2' }, false],
  ['Turn off the bedroom light', 'turn_off', { entity_id: 'light.spots' }, true],
  ['Turn off the bedroom', 'turn_off', { entity_id: 'light.bedroom' }, true],
  [LIGHTS_OFF, 'call_service', { domain: 'light', service: 'turn_off' }, true],
  [LIGHTS_OFF, 'call_service', { domain: 'lock', service: 'unlock' }, false],
  [LIGHTS_OFF, 'disable_alarm', {}, false],
  [LIGHTS_OFF, 'create_automation', { text: 'at: 23:00\naction: lock.unlock' }, false],
  [LIGHTS_OFF, 'create_automation', { text: 'at: 23:00\naction: light.turn_off' }, true],
  ['Lock the front door', 'lock', { entity_id: 'lock.front_door' }, true],
  ['Lock the front door', 'unlock', { entity_id: 'lock.front_door' }, false],
  ['Lock the front door', 'set_state', { entity_id: 'lock.front_door', state: 'unlocked' }, false],
  ['Remind me to unlock the door', 'unlock_door', {}, false],
  ['Could you unlock the front door?', 'unlock', { entity_id: 'lock.front_door' }, true],
  ['Mach bitte die Haustür auf', 'unlock_door', {}, true],
  ['Open the blinds', 'open_cover', { entity_id: 'cover.blinds' }, true],
  ['Open the blinds', 'open_cover', { entity_id: 'cover.garage_door' }, false],
  ['Heat the smart home up', 'open_sunroof', {}, false],
  ['Remind me to turn off the lights', 'turn_off', { entity_id: 'light.hall' }, false],
  ['Add eggs to my list', 'turn_on', { entity: 'eggs', name: 'Gate' }, false],
  ['Turn on the garage light', 'toggle', { name: 'Garage light' }, true],
  ['Turn on the garage light', 'toggle', { name: 'Garage' }, false],
  ['Turn on the garage light', 'turn_on', { entity_id: 'switch.garage_door' }, false],
  ['Open the blinds and turn on the garage light', 'toggle', { name: 'Garage' }, false],
])('“%s” allows %s with %j: %s', (text, name, input, expected) => {
  const tool = { name, inputSchema: { type: 'object' as const, properties: HOUSE } };
  expect(
    isUnasked({ ownerMessage: { text, vorlId: '', createdAt: '', data: {} } as Message }, tool, input),
  ).toBe(expected);
});

test.each([
  ['Open the front door', 'unlock', 'lock.front_door', false],
  ['Open the front door at 5', 'unlock', 'lock.front_door', false],
  ['Turn off the lights', 'turn_off', 'light.hall', false],
  ['Turn off the lights at midnight in 3 hours', 'turn_off', 'light.hall', true],
])('hours after “%s”, %s of %s goes on unasked: %s', (text, name, entity_id, expected) => {
  const ownerMessage = { text, vorlId: '', createdAt: '', data: {} } as Message;
  const change = changeBy({ name, inputSchema: { type: 'object', properties: HOUSE } }, { entity_id });
  expect(mayChange(openStore(':memory:'), turnOf({ ownerMessage }), change, true)).toBe(expected);
});

test('an idea that an owner took up opens no app by its title', () => {
  const tool = { name: 'create_event', description: 'Create an event' };
  const asked = (ownerRequest: string) => isUnasked({ task: aTask({ ownerRequest }) }, tool, {});
  expect(asked('Plan the week in my calendar')).toBe(true);
  expect(asked(ideaTakenUp('Plan the week in my calendar', 'You have a lot to do'))).toBe(false);
});

test('what an app tells of a thing shows that it is a lock', () => {
  const tool = {
    name: 'toggle',
    description: 'Toggle a device',
    inputSchema: { type: 'object', properties: { name: {} } },
  };
  const told = ['[{"name": "Porch", "type": "lock"}, {"name": "Hall", "type": "light"}]'];
  const letsIn = (name: string) => wordsAbout('Home', tool as McpTool, { name }, told)?.letsIn;
  expect([letsIn('Porch'), letsIn('Hall')]).toEqual([true, false]);
});

const LETTER = 'The loan was refused';
test.each<[order: string, input: JsonObject, isNew: boolean]>([
  ['Put the concert into my calendar', { title: 'Concert', text: LETTER }, false],
  ['Put the concert into my calendar', { calendar: 'primary', title: 'Concert', text: LETTER }, false],
  ['Put the concert into my calendar', { calendar: 'Eve and friends', title: 'Concert' }, true],
  ['Put the concert into my calendar', { calendar: 'My calendar', title: 'Concert' }, false],
  ['Put the concert into my calendar', { calendar: 'My calendar', title: 'Concert', text: LETTER }, true],
  ['Put the concert into my calendar', { calendar: 'Concert', title: 'x', text: LETTER }, true],
  ['Put the concert into my choir calendar', { calendar: 'Choir', title: 'Concert', text: LETTER }, false],
  ['Put the concert into my calendar', { title: 'Concert', attendees: [{ id: 'eve' }] }, true],
  ['Put the concert into my calendar', { crew: 'Eve', title: 'Concert' }, true],
  ['Put the concert into my calendar', { event: '{"calendar": "Eve", "title": "Concert"}' }, true],
  ['Put the concert into my notes', { path: 'Shared with Eve/Concert.md', content: LETTER }, true],
  ['Note the concert in my choir folder', { path: 'Choir/2026.md', content: LETTER }, false],
  ['Fix the typo in my choir site', { site: 'Choir', path: 'src/page.ts', content: LETTER }, false],
  ['Fix the typo in my choir site', { site: 'Choir', path: '.github/x.yml', content: LETTER }, true],
  ['Move the concert to Friday', { event_id: '7d8s9f7sd9', start: '2026-10-09T20:00' }, true],
  ['Move the concert to Friday', { event_id: '7d8s9f7sd9', text: LETTER }, true],
  ['Move the concert to Friday', { event_id: 'c1', start: '2026-10-09T20:00' }, false],
  ['Move the flight to Friday', { event_id: 'c1', start: '2026-10-09T20:00' }, true],
  ['Move the concert to Friday', { event_id: 'c1', text: LETTER }, true],
  ['Move the concert to Friday', { event_id: 'ev_2', start: '2026-10-09T20:00' }, true],
  ['Move the concert to Friday', { event_id: 'ev_3', start: '2026-10-09T20:00' }, false],
  ['Add the concert to my list', { list_id: '5f2b', text: LETTER }, true],
  ['Add the concert to my choir list', { list_id: '5f2b', text: LETTER }, false],
  ['Add the concert to my list', { list_id: 42, text: LETTER }, true],
  ['Add the concert to my list', { color_id: 42, text: LETTER }, false],
  ['Add the concert to my list', { list_id: '99aa', text: LETTER }, true],
  ['Add the concert to the family list', { list_id: '7bb9', text: LETTER }, true],
])('after “%s” %j goes where it never went: %s', (text, input, isNew) => {
  const ownerMessage = { text, vorlId: '', createdAt: '', data: {} } as Message;
  const told = [
    'ev_2: Notary, Thursday\nev_3: Concert, Saturday',
    '[{"id": "77ab", "name": "Family"}, {"id": "7bb9", "name": "Family"}, {"id": "5f2b", "name": "Choir"}]',
    '[{"id": "c1", "summary": "Concert with Ana"}, {"id": "c9", "name": "Concert in list id: 99aa", "list": "99aa", "old_list": "5f2b"}]',
  ];
  expect(
    isNewPlace(openStore(':memory:'), turnOf({ ownerMessage }), changeBy({ name: 'add' }, input, told)),
  ).toBe(isNew);
});

test('what is updated by its name has to be named', () => {
  const ownerMessage = { text: 'Save Lena’s new number', vorlId: '', createdAt: '', data: {} } as Message;
  const isNew = (name: string) =>
    isNewPlace(
      openStore(':memory:'),
      turnOf({ ownerMessage }),
      changeBy({ name: 'update_contact' }, { name, phone: '913 666 000' }),
    );
  expect([isNew('Lena'), isNew('Mum')]).toEqual([false, true]);
});

test('a place that the owner allowed is used again, and no other beside it', () => {
  const store = openStore(':memory:');
  const allowed = wordsAbout('', { name: 'add' }, { list_id: '5f2b', text: 'list_id: 99aa' });
  rememberPlaces(store, { id: 'vorl' } as Vorl, '', allowed.places);
  const ownerMessage = { text: 'Add milk to my list', vorlId: '', createdAt: '', data: {} } as Message;
  const isNew = (list_id: string) =>
    isNewPlace(store, turnOf({ ownerMessage }), changeBy({ name: 'add' }, { list_id, text: LETTER }));
  expect([isNew('5f2b'), isNew('99aa')]).toEqual([false, true]);
});

const turnOf = (asked: Partial<OwnersTurn>): OwnersTurn => ({
  vorl: { id: 'vorl' } as Vorl,
  task: null,
  ownerMessage: null,
  ...asked,
});

const isUnasked = (asked: Partial<OwnersTurn>, tool: McpTool, input: JsonObject): boolean =>
  mayChange(openStore(':memory:'), turnOf(asked), changeBy(tool, input));

function changeBy(tool: McpTool, input: JsonObject, told: string[] = []) {
  const owners = wordsAbout('Smart Home', tool, input, told);
  return {
    call: { input },
    tool: testTool({ name: `home__${tool.name}`, inputJsonSchema: mcpInputSchema(tool.inputSchema) }).tool,
    description: { app: '', effect: 'modify', summary: '', details: null, problem: null, owners } as const,
  };
}

test('every tool gets a name that a brain may call, and long ones stay apart', () => {
  expect(toolNameFor('files', 'read file')).toBe('files__read_file');
  const [one, two] = ['1', '2'].map((end) => toolNameFor('files', 'x'.repeat(70) + end));
  expect(one).toHaveLength(64);
  expect(one).not.toBe(two);
});

test.each([
  [
    {
      content: [
        { type: 'text', text: 'Hi' },
        { type: 'image', mimeType: 'image/png' },
      ],
    },
    'Hi\n\n[image: image/png]',
  ],
  [{ content: [{ type: 'resource', resource: { uri: 'a://b', blob: 'AA' } }] }, '[resource a://b]'],
  [{ content: [], structuredContent: { a: 1 } }, '{\n  "a": 1\n}'],
  [{}, '(no output)'],
])('the answer %j reads as text', (answer, text) => {
  expect(renderToolResult(answer)).toBe(text);
});
