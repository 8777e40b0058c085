/*
 * Checks play mode and the shop through a test runtime whose clock the tests set by hand. A shared
 * helper turns play on and offers shortcuts for writing messages and finishing projects. The tests
 * then compare totals, emitted events and refusals, with amounts that follow from the rewards: 5
 * for a day's first message, 10 for a project and 20 for a vorl.
 */
import { describe, expect, test } from 'vitest';
import { aMessage } from '../../tests/fixtures/records.ts';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import type { Store } from '../foundation/storage/store.ts';
import type { Playing } from '../foundation/vocabulary/play.ts';
import { PlayService } from './play-service.ts';
import { ShopService } from './shop-service.ts';

/** The owner lives in Lisbon. */
function playing(store?: Store) {
  // A store handed over from an earlier runtime stands for a restart with the same data.
  const kelvo = testRuntime(store && { store });
  const { runtime, clock, vorl, addTask } = kelvo;
  runtime.play.setEnabled(true);
  return {
    ...kelvo,
    view: () => runtime.play.view() as Playing,
    writeAt(time: string, channel = 'web') {
      clock.set(new Date(time));
      runtime.play.onOwnerMessage(aMessage({ vorlId: vorl.id, role: 'owner', channel }));
    },
    finishProjects(count: number) {
      // Each round needs a new task, since one task pays only once.
      for (let done = 0; done < count; done++) runtime.play.onTaskCompleted(addTask());
    },
  };
}

describe('play mode', () => {
  test('a day brings 5 sparkles and at most 5 more for chatting; a call brings none', () => {
    const { writeAt, view } = playing();
    writeAt('2026-05-01T10:00Z', 'call:1');
    expect(view()).toMatchObject({ streak: { today: false }, sparkles: { earned: 0 } });

    const earned = Array.from({ length: 30 }, () => {
      writeAt('2026-05-01T10:00Z');
      return view().sparkles.today;
    });
    // Index 0 is the first message. The 5th brings the total to 6, the 24th still leaves it at 9,
    // the 25th makes it 10, and the 30th is past the limit.
    expect([0, 3, 4, 23, 24, 29].map((at) => earned[at])).toEqual([5, 5, 6, 9, 10, 10]);
  });

  test("days are the owner's, across midnight, a change of the clocks and a restart, and pay once", () => {
    const before = playing();
    // Lisbon is still an hour ahead of UTC, so this is 23:59 on the 24th and the next message
    // falls on midnight of the 25th.
    before.writeAt('2026-10-24T22:59Z');
    // The first and the last minute of a day of 25 hours.
    before.writeAt('2026-10-24T23:00Z');
    const { writeAt, view, events } = playing(before.store);
    writeAt('2026-10-25T23:59Z');
    expect(view()).toMatchObject({ day: '2026-10-25', streak: { current: 2 }, sparkles: { earned: 10 } });
    // This is the second message of the 25th, so it brings nothing to announce.
    expect(events).toEqual([]);

    writeAt('2026-10-26T00:00Z');
    // The 15 are 5 for the day and 10 for a streak of three. They lift the total from 10 to 25,
    // past the 20 that the garden needs.
    expect(events).toMatchObject([
      { what: 'sparkles', sparkles: 15, level: 2 },
      { what: 'streak', days: 3, sparkles: 10 },
      { what: 'level', level: 2, building: 'garden' },
    ]);

    // The clock goes back, and later the same milestone is reached again.
    for (const day of ['10-25', '11-01', '11-02', '11-03']) writeAt(`2026-${day}T12:00Z`);
    // The 25th was paid before, and the three November days bring 5 each. The streak of three pays
    // nothing the second time.
    expect(view()).toMatchObject({ streak: { current: 3 }, sparkles: { earned: 25 + 15 } });
  });

  test('earlier days join the streak when it is turned on, and earn nothing', () => {
    const { runtime, store, clock, owner, vorl } = testRuntime();
    store.updateOwner({ ...owner, timezone: 'Asia/Kathmandu' });
    // Kathmandu is 5:45 ahead of UTC, so the first two times are 23:59 on May 1 and 00:00 on May
    // 2. With May 3 that makes three days.
    const times = ['05-01T18:14', '05-01T18:15', '05-03T08:00', '05-04T08:00'].map(
      (at) => `2026-${at}:00.000Z`,
    );
    // The time "never" can't be read as a date and must be skipped. The message of May 4 is a
    // call, so today stays uncounted.
    for (const [at, createdAt] of [...times, 'never'].entries()) {
      const channel = at === 3 ? 'call:1' : 'web';
      store.insertMessage(aMessage({ id: `msg_${at}`, vorlId: vorl.id, role: 'owner', channel, createdAt }));
    }
    clock.set(new Date('2026-05-04T09:00Z'));
    expect(runtime.play.setEnabled(true)).toMatchObject({
      streak: { current: 3, today: false },
      sparkles: { earned: 0 },
    });
  });

  test('a project and a vorl pay once, and the village stops growing at its last level', () => {
    const { runtime, owner, addTask, finishProjects, view } = playing();
    const task = addTask();
    for (const _ of [1, 2]) runtime.play.onTaskCompleted(task);
    runtime.play.onVorlCreated(runtime.vorls.create(owner.id, {}));
    // 10 for the task and 20 for the vorl make 30. Level 2 began at 20 and the next begins at 60,
    // hence 10 of 40.
    expect(view().village).toMatchObject({ level: 2, toNext: 30, progress: 0.25 });
    // 1470 more make exactly 1500, where the last building arrives.
    finishProjects(147);
    expect(view().village).toMatchObject({ level: 10, toNext: null, progress: 1 });
  });

  test('a count that fails is undone, and the message is sent all the same', () => {
    const { store, send, view } = playing();
    // The message is counted before its award is entered. The trigger stops the award, and the day
    // must then vanish with it.
    store.db.raw.exec("CREATE TRIGGER no BEFORE INSERT ON sparkles BEGIN SELECT RAISE(ABORT, 'no'); END");
    expect(send('Hello').text).toBe('Hello');
    expect(view().streak.today).toBe(false);
  });

  test('a guardian can keep play and the shop off', () => {
    const { runtime } = playing();
    const { store, clock, bus, log } = runtime;
    // Play is already on in the owner's preferences here, so only the family's answer can keep it
    // off.
    const needs = { store, clock, bus, log, family: { allows: () => false } };
    const play = new PlayService(needs);
    const shop = new ShopService({ ...needs, play });
    expect(play.setEnabled(true)).toEqual({ enabled: false, allowed: false });
    expect(() => shop.unlock('face.glitter')).toThrow('The shop is turned off.');
  });
});

describe('the shop', () => {
  test.each([
    ['head.chef', 'Reach village level 4, or spend 90 sparkles', 'You need 90 sparkles for this.'],
    ['head.wizard', 'Needs 250 sparkles', 'You need 250 sparkles for this.'],
    ['neck.bell', 'Reach village level 3', 'Reach village level 3 to unlock this.'],
    ['head.cap', null, "That one's free: you can wear it any time."],
  ])('with 50 sparkles %s is not unlocked', (id, note, refusal) => {
    const { runtime, finishProjects } = playing();
    // 50 sparkles reach level 2; level 3 begins at 60.
    finishProjects(5);
    expect(() => runtime.shop.unlock(id)).toThrow(refusal);
    const { entries, sparkles } = runtime.shop.view();
    expect(entries.find(({ item }) => item.id === id)).toMatchObject({ note, canUnlock: false });
    expect(sparkles).toBe(50);
  });

  // 100 sparkles are only level 3, so the hat costs 90. 120 reach level 4, where it costs nothing.
  test.each([
    [10, 10],
    [12, 120],
  ])('after %i projects the chef hat leaves %i sparkles, however often it is unlocked', (projects, left) => {
    const { runtime, finishProjects, view } = playing();
    finishProjects(projects);
    const { village } = view();
    runtime.shop.unlock('head.chef');
    expect(runtime.shop.unlock('head.chef').sparkles).toBe(left);
    // The village follows what was earned, so paying must not shrink it.
    expect(view().village).toEqual(village);
  });

  test('a locked item cannot be put on, but stays on a vorl that came with it', () => {
    const { runtime, store, owner, vorl } = playing();
    const look = { ...vorl.look, items: { head: 'head.wizard', neck: 'neck.bell', face: 'face.unheard' } };
    // Only the hat and the bell are named, not the unheard face item.
    const refusal = "You haven't unlocked Wizard hat, Jingle bell yet.";
    expect(() => runtime.vorls.update(vorl.id, { look })).toThrow(refusal);

    // Writing to the store directly goes round the check, so the vorl already wears the locked
    // items when it is updated.
    store.updateVorl({ ...vorl, look });
    expect(runtime.vorls.update(vorl.id, { look: { ...look, eyes: 'wink' } }).look.items).toEqual(look.items);
    expect(() => runtime.vorls.create(owner.id, { look })).toThrow(refusal);
  });
});
