/*
 * Checks how an owner's later words are set against a project already at work. takenBackBy finds
 * the last message that may undo or change it, while surelyEnds asks for more: nothing else can be
 * meant. Each case orders first, then moves the clock, because the talk is sorted and compared by
 * its times.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { isAllAboutIt } from './follow-ups.ts';
import { surelyEnds, takenBackBy } from './taken-back.ts';

test.each<[since: string[], by: string | undefined]>([
  [["> I'm on it.", "Stop! Don't cancel it", "> Okay, I won't."], "Stop! Don't cancel it"],
  [["> I'm on it.", 'Forget it, I keep the yoga class', 'Good night'], 'Forget it, I keep the yoga class'],
  [["> I'm on it.", 'Sorry, Thursday!'], 'Sorry, Thursday!'],
  [['> Shall I cancel the yoga class now?', 'No'], 'No'],
  [["> I'm on it. Anything else?", 'No', 'What is the weather?', 'Put milk on my list, too'], undefined],
])('a project to cancel a yoga class is taken back in %j by: %s', (since, by) => {
  const { runtime, store, vorl, clock, send, addTask } = testRuntime();
  const ownerRequest = 'Cancel my yoga class';
  const task = addTask({ ownerRequest, origin: 'owner', originRef: send(ownerRequest).id });
  for (const line of since) {
    clock.advance(1000);
    const role = line.startsWith('>') ? 'vorl' : 'owner';
    runtime.writing.postMessage({ vorlId: vorl.id, role, text: line.replace(/^> /, '') });
  }
  expect(takenBackBy(store, { task })?.text).toBe(by);
});

const ROOM = 'Find a room in Porto with breakfast';

// "Forget the eggs" leaves milk and bread wanted, so it ends only a part. "Cancel the hotel" ends
// all, since "book it" only points back to the hotel. In "Cancel the order", "order" is the
// request's own verb and names no part of it.
test.each([
  ['Buy milk, eggs and bread', 'Forget the eggs', false],
  ['Buy milk, eggs and bread', 'Forget it', true],
  ['Order pizza and salad', 'Cancel the order', true],
  ['Find me a hotel in Rome and book it', "Don't book it yet", false],
  ['Find me a hotel in Rome and book it', 'Cancel the hotel', true],
  ['Book a table at Casa', 'Never mind the time', false],
  ['Busca un hotel en Roma', 'Para una semana', false],
  ['Busca un hotel en Roma', '¡Para!', true],
  [ROOM, 'Stop!', true],
  [ROOM, 'Stop, forget the room', true],
  [ROOM, 'Stop, without breakfast', false],
  [ROOM, 'Halt, zwei Zimmer', false],
])('after “%s”, “%s” surely ends all of it: %s', (ownerRequest, text, isSure) => {
  const { store, clock, send, addTask } = testRuntime();
  const task = addTask({ ownerRequest, origin: 'owner', originRef: send(ownerRequest).id });
  clock.advance(1000);
  expect(surelyEnds(store, task, send(text))).toBe(isSure);
});

// Here a text is judged by itself, without a project or earlier talk, so the answer can't depend
// on what was ordered.
test.each([
  ['Found one myself', true],
  ['Hat sich erledigt', true],
  ['Saturday, sorry', true],
  ['Thanks!', false],
  ['Read me that mail, and stop', false],
  ['What does she write?', false],
])('by “%s”, a vorl may understand that something isn’t wanted any more: %s', (text, isSo) => {
  expect(isAllAboutIt(text)).toBe(isSo);
});

test('a project that was ordered in a group is taken back in the chat of its vorl, however much was said since', () => {
  // The order stands in the group's chat and "Stop!" in the vorl's own, so both have to be
  // searched. The fifty messages between them would hide it from a search that ends after a few.
  const { runtime, store, vorl, clock, send, addTask } = testRuntime();
  const other = runtime.vorls.create(vorl.ownerId, { vorlName: 'Mo' });
  const group = runtime.groups.create(vorl.ownerId, [vorl.id, other.id], 'Trip');
  const order = { vorlId: group.id, role: 'owner', text: 'Cancel my yoga class' } as const;
  const { id, text } = runtime.writing.postMessage(order);
  const task = addTask({ ownerRequest: text, origin: 'owner', originRef: id });
  clock.advance(1000);
  for (let at = 0; at < 50; at += 1) runtime.writing.postMessage({ vorlId: vorl.id, text: 'Hm' });
  send('Stop!');
  expect(takenBackBy(store, { task })?.text).toBe('Stop!');
});
