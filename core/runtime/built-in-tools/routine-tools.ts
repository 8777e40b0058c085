// How a vorl keeps its owner's routines and alarms.

import { z } from 'zod';
import { truncate } from '../../foundation/text/text.ts';
import { ALARM } from '../../foundation/vocabulary/alarm.ts';
import type { Routine, Schedule } from '../../foundation/vocabulary/records.ts';
import { failed, type ToolContext } from '../../tools/tool.ts';
import { timezoneOrUtc } from '../people/owners.ts';
import { validateSchedule } from '../standing/schedules.ts';
import type { RuntimeServices } from './runtime-services.ts';
import { defineBuiltInTool } from './runtime-services.ts';

const NO_MORE_ROUTINES =
  "A routine's run can't make routines or repeating alarms. If one would help, say so in your result.";

const toolScheduleSchema = z.discriminatedUnion('kind', [
  z.object({
    kind: z.literal('once'),
    at: z.string().describe('ISO 8601 date-time with timezone offset, e.g. 2026-10-01T09:00:00-05:00'),
  }),
  z.object({
    kind: z.literal('cron'),
    expr: z
      .string()
      .describe("5-field cron in the owner's timezone, e.g. '0 9 * * 1-5' for weekdays at 9:00"),
  }),
]);

export const createRoutine = defineBuiltInTool({
  name: 'create_routine',
  description:
    'Schedule work: a one-off reminder or a recurring check (e.g. every weekday at 9:00 review the calendar). At each ' +
    'run you get the instructions as a new project. Confirm the schedule back to them in plain words.',
  input: z.object({
    title: z.string().min(1).max(80),
    instructions: z.string().min(1).describe('What to do on each run, self-contained'),
    schedule: toolScheduleSchema,
    notify: z.boolean().default(true).describe('Tell them when each run finishes'),
  }),
  app: 'routines',
  effect: 'owner',
  sessions: ['conversation', 'task'],
  // Research may only look and suggest, but what it scheduled would act.
  activeOnly: true,
  summarize: ({ title, schedule }) => `Routine "${title}" (${timesOf(schedule)})`,
  async run({ schedule, ...work }, context) {
    if (comesFromRoutine(context)) return failed(NO_MORE_ROUTINES);
    const made = plan(context, schedule, work);
    if ('problem' in made) return failed(`Invalid schedule: ${made.problem}`);
    const { id, nextRunAt, timezone } = made;
    return { content: `Routine ${id} scheduled; next run ${nextRunAt ?? 'never'} (${timezone}).` };
  },
});

export const setAlarm = defineBuiltInTool({
  name: 'set_alarm',
  description:
    'Set an alarm or timer: at its time they get a message, a sound and a notification, without you having to think. ' +
    'For "wake me at 7", "tell me in 10 minutes", "every weekday at 8:30". For something you must do or work out at ' +
    'that time, use create_routine instead. Confirm the time back in plain words.',
  input: z.object({
    label: z.string().min(1).max(120).describe("What it's for, as it should read when it goes off"),
    schedule: toolScheduleSchema,
  }),
  app: 'routines',
  effect: 'owner',
  sessions: ['conversation', 'task'],
  activeOnly: true,
  summarize: ({ label, schedule }) => `Alarm "${label}" (${timesOf(schedule)})`,
  async run({ label, schedule }, context) {
    if (schedule.kind === 'cron' && comesFromRoutine(context)) return failed(NO_MORE_ROUTINES);
    const text = label.trim();
    const made = plan(context, schedule, { title: `⏰ ${truncate(text, 70)}`, instructions: ALARM + text });
    if ('problem' in made) return failed(`Invalid time: ${made.problem}`);
    const { id, nextRunAt, timezone } = made;
    return { content: `Alarm ${id} set; it goes off ${nextRunAt ?? 'never'} (${timezone}).` };
  },
});

export const listRoutines = defineBuiltInTool({
  name: 'list_routines',
  description: 'List scheduled routines.',
  input: z.object({}),
  app: 'routines',
  effect: 'read',
  sessions: ['conversation', 'task'],
  async run(_, { services, vorl }) {
    const routines = services.store.listRoutines(vorl.id);
    return { content: routines.map(routineLine).join('\n') || 'No routines.' };
  },
});

export const updateRoutine = defineBuiltInTool({
  name: 'update_routine',
  description: 'Pause, resume or delete a routine.',
  input: z.object({ routine_id: z.string(), status: z.enum(['active', 'paused', 'deleted']) }),
  app: 'routines',
  effect: 'owner',
  sessions: ['conversation'],
  async run({ routine_id: id, status }, { services, vorl }) {
    if (services.store.getRoutine(id)?.vorlId !== vorl.id) return failed('No such routine.');
    services.routines.setStatus(vorl.id, id, status);
    return { content: `Routine ${id} is now ${status}.` };
  },
});

/** Routines that make routines would multiply with nobody asked. A helper has no helpers, so its parent tells. */
function comesFromRoutine({ services, task }: ToolContext<RuntimeServices>): boolean {
  const first = task?.parentId ? services.store.getTask(task.parentId) : task;
  return first?.origin === 'routine';
}

/** Keeps it on the owner's clocks and with the owner's own words, or says what is wrong with the schedule. */
function plan(
  { services, vorl, ownerMessage, task }: ToolContext<RuntimeServices>,
  schedule: Schedule,
  work: { title: string; instructions: string; notify?: boolean },
): Routine | { problem: string } {
  const timezone = timezoneOrUtc(services.store.getOwner(vorl.ownerId)?.timezone);
  const problem = validateSchedule(schedule, timezone);
  if (problem) return { problem };
  const ownerRequest = ownerMessage?.text || task?.ownerRequest || null;
  return services.routines.create({ vorlId: vorl.id, ...work, schedule, timezone, ownerRequest });
}

function routineLine({ id, status, title, schedule, nextRunAt }: Routine): string {
  return `${id} · ${status} · "${title}" · ${timesOf(schedule)} · next ${nextRunAt ?? '—'}`;
}

function timesOf(schedule: Schedule): string {
  return schedule.kind === 'once' ? schedule.at : schedule.expr;
}
