// What an owner may do on two computers and a phone in a few days, while lines break and Kelvo is killed, and one of the
// computers goes back to its backup. No two of their clocks agree.

import { expect, test } from 'vitest';
import type { HttpRequester } from '../core/devices/http-text.ts';
import { SyncHost } from '../core/devices/sync/host.ts';
import { DAY_MS, MINUTE_MS, timeAfter } from '../core/foundation/clock.ts';
import { silentLogger } from '../core/foundation/logger.ts';
import type { Store } from '../core/foundation/storage/store.ts';
import { ALARM } from '../core/foundation/vocabulary/alarm.ts';
import { FINISHED_STATUSES } from '../core/foundation/vocabulary/project-statuses.ts';
import { noticeCopy } from '../core/runtime/devices/copied-folder.ts';
import { seededRandom } from '../ui/kit/seeds.ts';
import {
  aDevice,
  aMomentLater,
  aPhone,
  copyOf,
  lanTo,
  syncedRows,
  withClockOff,
} from './fixtures/devices.ts';
import { aNote, aTask } from './fixtures/records.ts';
import type { TestRuntime } from './fixtures/test-runtime.ts';
import { StandInAccounts } from './stand-ins/accounts.ts';

const STEPS = 120;
const KILL_EVERY = 25;
const [BACKUP_AT, RESTORE_AT] = [40, 80];
/** As many as a deletion needs to go round until nobody has anything to add. */
const CALM_ROUNDS = 6;
const DAILY = { kind: 'cron', expr: '0 18 * * *' } as const;
const HOURLY = { kind: 'cron', expr: '0 * * * *' } as const;
const SAM = ['sam@example.com', 'rain on the roof'] as const;

test.each([1, 2, 3, 4, 5])('at the end of life %i all devices hold the same', async (seed) => {
  const random = seededRandom(seed);
  const oneOf = <Thing>(things: readonly Thing[]) => things[Math.floor(random() * things.length)];
  const service = new StandInAccounts();
  const storm = () => oneOf(['before', 'after', null, null, null] as const) ?? null;
  const calm = () => null;

  /** Starts with what is stored; whatever the one before it was doing is cut off. */
  const computer = (minutesOff: number, store?: Store) =>
    withClockOff(
      aDevice({ store, account: { http: service.http, kdfIterations: 1 } }),
      minutesOff * MINUTE_MS,
    );
  const hostOf = ({ runtime }: TestRuntime) =>
    new SyncHost({ sync: runtime.sync, name: () => 'Desk', addresses: () => ['desk'] });
  let [desk, laptop] = [computer(3), computer(-90)];
  let host = hostOf(desk);
  const lan = lanTo(() => host);
  const brittleLan: HttpRequester = async (url, request) => {
    const cut = service.cuts();
    const answer = cut === 'before' ? null : await lan(url, request);
    if (cut || !answer) throw new Error('The connection broke.');
    return answer;
  };
  const phone = withClockOff(aPhone(brittleLan), -2 * MINUTE_MS);
  await desk.runtime.account.signUp(...SAM);
  await laptop.runtime.account.signIn(...SAM, { replace: true });
  await phone.client.pair(host.startPairing().code);
  const passes = [
    () => phone.client.syncNow(),
    () => desk.runtime.account.syncNow(),
    () => laptop.runtime.account.syncNow(),
  ];

  service.cuts = storm;
  let backup = desk.store;
  for (let step = 1; step <= STEPS; step++) {
    aMomentLater();
    const on = oneOf([desk, laptop, phone]) ?? desk;
    const vorlId = oneOf(on.store.listVorls())?.id;
    oneOf(DEEDS)?.(
      on,
      vorlId ?? on.runtime.vorls.create(ownerOn(on), { vorlName: `First ${step}` }).id,
      `${step}`,
      oneOf,
    );

    const underWay = Promise.allSettled(passes.filter(() => random() < 0.2).map((pass) => pass()));
    if (step % KILL_EVERY === 0) [desk, laptop] = [computer(3, desk.store), computer(-90, laptop.store)];
    await underWay;
    if (step === BACKUP_AT) {
      noticeCopy(desk.store, null, 'first start', silentLogger);
      backup = await copyOf(desk);
    }
    if (step === RESTORE_AT) {
      noticeCopy(backup, 'a later start', 'next start', silentLogger);
      desk = computer(3, backup);
      service.cuts = calm;
      await desk.runtime.account.signIn(...SAM, { takeOver: true });
      service.cuts = storm;
    }
    host = hostOf(desk);
  }

  service.cuts = calm;
  for (let round = 0; round < CALM_ROUNDS; round++) for (const pass of passes) await pass();
  const [rows, ...others] = [desk, laptop, phone].map(({ store }) => syncedRows(store.db));
  for (const other of others) expect(other).toEqual(rows);
  expect(rows?.owners).toHaveLength(1);
});

type OneOf = <Thing>(things: readonly Thing[]) => Thing | undefined;

const ownerOn = ({ store }: TestRuntime) => store.listOwners()[0]?.id ?? '';

const DEEDS: ((on: TestRuntime, vorlId: string, words: string, oneOf: OneOf) => unknown)[] = [
  (on, _, vorlName) => on.runtime.vorls.create(ownerOn(on), { vorlName }),
  ({ runtime }, vorlId, name) => runtime.vorls.update(vorlId, { name }),
  ({ store }, vorlId) => store.deleteVorlCascade(vorlId),
  ({ runtime }, vorlId, text) => runtime.writing.postMessage({ vorlId, text }),
  ({ runtime }, vorlId) => runtime.writing.markRead(vorlId),
  ({ store }, vorlId, content) => store.insertNote(aNote({ vorlId, content })),
  ({ store }, vorlId, content, oneOf) => {
    const note = oneOf(store.listNotes(vorlId));
    if (note) store.updateNote({ ...note, content });
  },
  ({ store }, vorlId, _, oneOf) => store.deleteNote(oneOf(store.listNotes(vorlId))?.id ?? ''),
  (on, vorlId) => {
    const other = on.store.listVorls().find(({ id }) => id !== vorlId);
    if (other) on.runtime.groups.create(ownerOn(on), [vorlId, other.id]);
  },
  ({ store }, _vorlId, _, oneOf) => store.deleteGroupCascade(oneOf(store.listGroups())?.id ?? ''),
  ({ runtime }, vorlId, title) =>
    runtime.routines.create({ vorlId, title, instructions: ALARM, ownerRequest: null, schedule: DAILY }),
  ({ runtime, store }, vorlId, title, oneOf) => {
    const routine = oneOf(store.listRoutines(vorlId));
    const change = oneOf([
      { title },
      { status: 'paused' },
      { status: 'active' },
      { schedule: HOURLY },
    ] as const);
    if (routine && change) runtime.routines.update(vorlId, routine.id, change);
  },
  ({ store }, vorlId, _, oneOf) => {
    const routine = oneOf(store.listRoutines(vorlId));
    const lastRunAt = routine?.nextRunAt;
    if (lastRunAt)
      store.updateRoutine({ ...routine, lastRunAt, nextRunAt: timeAfter(new Date(lastRunAt), DAY_MS) });
  },
  ({ store }, vorlId, title) => store.insertTask(aTask({ vorlId, title, status: 'running' })),
  ({ store }, vorlId, _, oneOf) => {
    const task = oneOf(store.listTasks(vorlId));
    const status = oneOf(['running', 'waiting', 'cancelled', 'completed'] as const);
    if (task && status && !FINISHED_STATUSES.has(task.status))
      store.updateTask({ ...task, status, steps: task.steps + 1 });
  },
];
