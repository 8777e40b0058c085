// A closed app can't wake itself, so alarms and a guardian's reminders are handed to the phone to ring.

import type { FamilyLink } from '../../core/devices/family/links/link-view.ts';
import { consoleLogger as log } from '../../core/foundation/logger.ts';
import { errorMessage } from '../../core/foundation/text/text.ts';
import { alarmLabel, isAlarm } from '../../core/foundation/vocabulary/alarm.ts';
import type { Routine } from '../../core/foundation/vocabulary/records.ts';
import { request } from '../../ui/client/request.ts';
import { api } from '../../ui/client/requests/api.ts';
import { transport } from '../../ui/client/transport.ts';
import type { PhoneNotifications } from '../../ui/kit/device/platform.ts';
import { fnv1a } from '../../ui/kit/seeds.ts';
import type { NotificationSchedule, PhoneNotification } from '../bridge/bridge.ts';
import { repeatingTimes } from './repeating-times.ts';

export type RemindingLink = Pick<FamilyLink, 'role' | 'peerName' | 'policy' | 'reminders'>;

/**
 * The marks travel in `extra.mark`, and by them `replaceMarked` finds the notifications of one
 * kind without touching the other's.
 */
const REMINDER_MARK = 'vorls-family-reminder';
const ALARM_MARK = 'vorls-alarm';
/** An iPhone keeps 64. */
const MOST_AT_ONCE = 60;
/**
 * Gives a burst of news time to end, so that it costs one refresh.
 */
const SETTLE_MS = 1500;
const NEWS = ['owner.updated', 'routine.updated', 'routine.deleted', 'vorl.updated', 'vorl.deleted'] as const;

/**
 * The tail of the queue of refreshes. Two running at once could both read the pending list and
 * cancel or schedule over each other.
 */
let lastRefresh = Promise.resolve();

/** What the screens get. Once the owner allows notifications, all that waited for that is scheduled. */
export const permissionFor = (phone: NotificationSchedule): PhoneNotifications => ({
  state: () => phone.state(),
  async allow() {
    const permission = await phone.allow();
    // `refresh` logs its failures instead of passing them on, so the owner's answer still comes
    // back when scheduling fails.
    await refresh(phone);
    return permission;
  },
});

/** Keeps the phone's schedule in step with Kelvo's. Answers how to stop. */
export function watchNotifications(phone: NotificationSchedule): () => void {
  let waiting: ReturnType<typeof setTimeout> | undefined;
  // The first timer stands and later news doesn't push it back: events at 0 and 1000 ms are both
  // served at 1500 ms.
  function refreshSoon(): void {
    if (document.hidden) return;
    waiting ??= setTimeout(refreshNow, SETTLE_MS);
  }
  // Clears the timer first, so a refresh brought forward isn't followed by a second one for the
  // same news.
  function refreshNow(): void {
    clearTimeout(waiting);
    waiting = undefined;
    void refresh(phone);
  }
  // In the background, timers may never run again.
  const onVisibility = () => (document.hidden && waiting ? refreshNow() : refreshSoon());

  const events = transport().events(api.eventsUrl());
  // News that comes while the page is hidden is handled at once, as a timer might not get its
  // turn.
  for (const type of NEWS)
    events.addEventListener(type, () => (document.hidden ? refreshNow() : refreshSoon()));
  document.addEventListener('visibilitychange', onVisibility);
  refreshSoon();
  // Ends listening and drops a waiting refresh. One that is already in the queue still runs to its
  // end.
  return () => {
    events.close();
    document.removeEventListener('visibilitychange', onVisibility);
    clearTimeout(waiting);
  };
}

/** One at a time. Where one kind can't be read, its schedule stays as it is until the next time. */
function refresh(phone: NotificationSchedule): Promise<void> {
  const warn = (error: unknown) =>
    log.warn("couldn't schedule notifications", { error: errorMessage(error) });
  // Each kind has its own catch, so reminders that fail don't hold up alarms, and the chain stays
  // usable for the next refresh.
  lastRefresh = lastRefresh.then(async () => {
    await scheduleReminders(phone).catch(warn);
    await scheduleAlarms(phone).catch(warn);
  });
  return lastRefresh;
}

async function scheduleReminders(phone: NotificationSchedule): Promise<void> {
  const { links } = await request('GET /api/family');
  const link = links.find(({ role }) => role === 'child');
  // Without a child link the wanted list is empty, so reminders left from an earlier link are
  // cancelled.
  await replaceMarked(phone, REMINDER_MARK, reminderNotifications(link, Date.now()));
}

async function scheduleAlarms(phone: NotificationSchedule): Promise<void> {
  const awake = (await api.state()).vorls.filter(({ status }) => status === 'active');
  // If the routines of one vorl can't be read, the whole step fails here, before anything is
  // cancelled. Carrying on with the rest would silently drop that vorl's alarms.
  const lists = await Promise.all(
    awake.map(async ({ id, name }) =>
      alarmNotifications(name, await request('GET /api/vorls/:id/routines', { id }), Date.now()),
    ),
  );
  // Cut after the lists are joined, so the limit is for the alarms of all vorls together.
  const alarms = lists.flat().slice(0, MOST_AT_ONCE);
  // The first alarm is the moment at which the question makes sense.
  if (alarms.length > 0 && (await phone.state()) === 'prompt') await phone.allow();
  await replaceMarked(phone, ALARM_MARK, alarms);
}

async function replaceMarked(
  phone: NotificationSchedule,
  mark: string,
  wanted: PhoneNotification[],
): Promise<void> {
  const old = (await phone.pending()).filter(({ extra }) => extra?.mark === mark);
  // Cancelling has to come first. Ids are derived from the reminder or routine, so an unchanged
  // one gets the same id again, and a later cancel would take away the new notification.
  if (old.length > 0) await phone.cancel(old.map(({ id }) => id));
  // Without permission the old ones are gone and nothing takes their place; `permissionFor`
  // refreshes again once the owner has answered.
  if (wanted.length > 0 && (await phone.state()) === 'granted') await phone.schedule(wanted);
}

export function reminderNotifications(link: RemindingLink | undefined, now: number): PhoneNotification[] {
  // Reminders ring only on the child's side of a link, and only once it has a policy.
  if (link?.role !== 'child' || !link.policy) return [];
  const active = link.reminders.filter(({ status }) => status === 'active');
  const notifications = active.flatMap(({ id, text, fromName, schedule }) => {
    const words = {
      title: `Reminder from ${fromName || link.peerName}`,
      body: text,
      extra: { mark: REMINDER_MARK },
    };
    if (schedule.kind === 'once') return onceAt(schedule.at, now, { id: notificationId(id), ...words });
    // "07:05" becomes 7 and 5.
    const [hour = 0, minute = 0] = schedule.time.split(':').map(Number);
    // The day is part of the id, so a reminder for Monday and Sunday gets two ids. Monday, 1, is
    // handed over as weekday 2, and Sunday, 7, as 7 % 7 + 1 = 1. A daily reminder uses 0, which no
    // weekday has.
    const repeating = (day: number, weekday?: { weekday: number }): PhoneNotification => ({
      id: notificationId(id, day),
      ...words,
      schedule: { on: { hour, minute, ...weekday }, allowWhileIdle: true },
    });
    // Our week begins on Monday, the phone's on Sunday.
    return schedule.kind === 'daily'
      ? [repeating(0)]
      : schedule.days.map((day) => repeating(day, { weekday: (day % 7) + 1 }));
  });
  return notifications.slice(0, MOST_AT_ONCE);
}

/** Of an alarm whose repeating the phone has no words for, only the next time. */
export function alarmNotifications(
  vorlName: string,
  routines: Pick<Routine, 'id' | 'instructions' | 'status' | 'nextRunAt' | 'schedule'>[],
  now: number,
): PhoneNotification[] {
  return routines.flatMap((routine) => {
    const { id, status, nextRunAt, schedule } = routine;
    // A routine with no next run has nothing to ring for, and routines that aren't alarms are left
    // out too.
    if (status !== 'active' || !nextRunAt || !isAlarm(routine)) return [];
    const words = {
      title: vorlName,
      body: `⏰ ${alarmLabel(routine)}`,
      extra: { mark: ALARM_MARK },
    };
    // False for another kind of schedule and null for a cron expression that can't be repeated;
    // both lead to the single next time below.
    const times = schedule.kind === 'cron' && repeatingTimes(schedule.expr, nextRunAt);
    if (!times) return onceAt(nextRunAt, now, { id: notificationId(id), ...words });
    // `at` is the place in the list, not a time. It keeps the ids of one alarm apart: 7:00 and
    // 7:30 get 0 and 1.
    return times.map(
      (on, at): PhoneNotification => ({
        id: notificationId(id, at),
        ...words,
        schedule: { on, allowWhileIdle: true },
      }),
    );
  });
}

function onceAt(
  time: string,
  now: number,
  notification: Omit<PhoneNotification, 'schedule'>,
): PhoneNotification[] {
  const at = new Date(time);
  // The present moment counts as past. A time that can't be parsed gives NaN, which isn't greater
  // than `now`, so it is left out as well.
  return at.getTime() > now ? [{ ...notification, schedule: { at, allowWhileIdle: true } }] : [];
}

/**
 * The same id and day give the same number in every session, without a table to keep. For a hash
 * that isn't negative the result lies between 1 and 2,000,000,000, which fits a signed 32-bit
 * integer.
 */
const notificationId = (id: string, day = 0) => (fnv1a(`${id}:${day}`) % 2_000_000_000) + 1;
