// How a vorl starts and follows projects, and what a project can do besides its work: split up, ask, and wait.

import { z } from 'zod';
import { openGoal } from '../../brains/projects/open-goal.ts';
import { ownerText } from '../../brains/prompts/owner-message.ts';
import { MINUTE_MS } from '../../foundation/clock.ts';
import { writtenBy } from '../../foundation/text/pasted.ts';
import { truncate, truncateMiddle } from '../../foundation/text/text.ts';
import { OPEN_STATUSES } from '../../foundation/vocabulary/project-statuses.ts';
import type { Task } from '../../foundation/vocabulary/records.ts';
import { knowsPrivate } from '../../tools/knows-private.ts';
import { isAllAboutIt } from '../../tools/policy/follow-ups.ts';
import { mayEnd, maySleepUntil } from '../../tools/policy/routine-orders.ts';
import { namesStranger } from '../../tools/private-words.ts';
import { failed } from '../../tools/tool.ts';
import { momentOf } from '../standing/schedules.ts';
import type { RuntimeServices } from './runtime-services.ts';
import { defineBuiltInTool, timezoneFor } from './runtime-services.ts';

/**
 * Projects and their helpers are both Task records: start_task begins one with origin "owner", and
 * delegate begins one with origin "vorl" under a parent. Tools that have to pause a project don't
 * block. They return a wait beside their content, naming the tasks, the question or the time that
 * it waits for. Tasks named by id are looked up through ownTask, so another vorl's task looks like
 * one that doesn't exist. Refusals come back as failed results whose text is written for the
 * brain, often with what to do instead.
 */
const MOST_AT_ONCE = 5;
/**
 * Counted among helpers that are still open, so each one that finishes makes room for another.
 */
const MOST_HELPERS = 3;

const NOT_STOPPED = "They didn't ask you to stop it. Ask them in your reply whether they want that.";

const NOT_SO_LONG =
  'A project goes on for half a day at most. Finish now with what you have, and say what is still to come. If they asked for it ' +
  'later or again, set a routine for that with create_routine.';

const NO_ADDRESSES =
  'Offer no email address to choose that they never wrote. Ask without options: they can write it.';

/**
 * Shared by start_task and delegate, and exported, so a new limit here reaches both and whoever
 * else imports it.
 */
export const projectTitle = z.string().min(1).max(80);

export const startTask = defineBuiltInTool({
  name: 'start_task',
  description:
    'Start a background project for bigger things: research on the web, work with files, monitoring, multi-step ' +
    'errands, anything that will clearly take a while. Do quick things (an answer, a short draft, a list) right here ' +
    'instead. The project runs in parallel while you keep chatting, and its result comes back to this conversation. ' +
    'The goal must be self-contained: what done looks like, constraints, and anything they said that matters.',
  input: z.object({
    title: projectTitle.describe('Short title shown on the task card'),
    goal: z
      .string()
      .min(1)
      .describe('Self-contained description of the work and what done looks like, in their language'),
  }),
  app: 'kelvo',
  effect: 'owner',
  sessions: ['conversation', 'group'],
  summarize: ({ title }) => `Start task: ${title}`,
  async run({ title, goal }, { services, vorl, ownerMessage, session }) {
    const open = services.store.listTasks(vorl.id, { statuses: OPEN_STATUSES });
    // The limit holds for one message, not for the vorl as a whole. With five open projects from
    // this message a sixth is refused. Once one of them is done four are left, and another may
    // begin. Without a message, the comparison is with null.
    const begun = open.filter(
      ({ origin, originRef }) => origin === 'owner' && originRef === (ownerMessage?.id ?? null),
    );
    if (begun.length >= MOST_AT_ONCE) {
      return failed(
        `You already have ${begun.length} projects going for this message. Tell them what you haven't begun, and do it once these are done.`,
      );
    }
    // The request is kept in the owner's words beside the brain's goal, because later checks, as
    // in cancel_task, read ownerRequest to see what was really asked for.
    const task = services.projects.begin({
      vorlId: vorl.id,
      title,
      goal,
      origin: 'owner',
      originRef: ownerMessage?.id,
      ownerRequest: ownerMessage && ownerText(ownerMessage),
    });
    // In a group the brain also has to be told where the result will appear, or it could promise
    // it to the group.
    const started = `Started task ${task.id}: "${task.title}". It is running in the background`;
    return {
      content:
        session === 'group'
          ? `${started}, and its progress and result will come to your own chat with them, not to this group. Tell the group in one short line that you're on it and will report back in your own chat.`
          : `${started}.`,
    };
  },
});

export const delegate = defineBuiltInTool({
  name: 'delegate',
  description:
    'Hand a well-defined, big piece of this project to a helper that works in parallel and reports back. Only to split ' +
    'large independent work (research three vendors at once): a helper is a whole project of its own and you all share ' +
    "one brain, so do ordinary research yourself. At most three at a time, and a helper can't hand work on again. Then " +
    'call wait_for_tasks.',
  input: z.object({
    title: projectTitle,
    goal: z.string().min(1).describe('Self-contained instructions for the helper'),
  }),
  app: 'kelvo',
  effect: 'owner',
  sessions: ['task'],
  summarize: ({ title }) => `Delegate: ${title}`,
  async run({ title, goal }, { services, vorl, task }) {
    // Helpers are begun with origin "vorl", so this check keeps the tree one level deep. Other
    // code counts on that when it goes from a helper to its main project.
    if (!task || task.origin === 'vorl') {
      return failed(
        "You're a helper yourself: do this part yourself rather than handing it on, and report back.",
      );
    }
    const { store, projects } = services;
    const { id, ownerRequest, mode } = task;
    // The parentId ties the helper to this project: the count below and wait_for_tasks both go by
    // it. The request and the mode are handed down unchanged, so the helper works from the same
    // order as its parent.
    const begun = { vorlId: vorl.id, title, goal, origin: 'vorl', originRef: id, parentId: id } as const;
    const work = { ...begun, ownerRequest, mode };
    // Finished helpers are wanted here too, since one of them may already have done the same part.
    // That is why no statuses are given, and why those still going are counted separately below.
    const helpers = store.listTasks(vorl.id, { limit: 100 }).filter(({ parentId }) => parentId === id);
    // Strangers could learn something by which part of a request is looked up again, and when.
    const part = knowsPrivate(store, { task }) ? openGoal(store, work) : null;
    // Looks for a helper whose open goal is the same, whatever title or wording the brain chose
    // this time. A failed one doesn't count, so its part can be tried again. When part is null
    // nothing matches, and equal parts each get a helper.
    const same = helpers.find(
      (one) => part !== null && one.status !== 'failed' && openGoal(store, one) === part,
    );
    const going = helpers.filter(({ status }) => OPEN_STATUSES.includes(status)).length;
    // A part that is already with a helper starts nothing new, so it is let through even at the
    // limit. With three going, asking again for one of those parts gives back its id, while a
    // fourth part is refused.
    if (!same && going >= MOST_HELPERS) {
      return failed(
        `You already have ${going} helpers going. Call wait_for_tasks to collect them before handing out more, or do this part yourself.`,
      );
    }
    // A reused helper may be finished already. The answer is the same either way, as its result is
    // collected with wait_for_tasks in both cases.
    const helper = same ?? projects.begin(work);
    return {
      content: `Delegated to helper task ${helper.id}. Call wait_for_tasks when you need its result.`,
    };
  },
});

export const waitForTasks = defineBuiltInTool({
  name: 'wait_for_tasks',
  description: 'Pause until the given helper tasks finish, then receive their results.',
  input: z.object({ task_ids: z.array(z.string()).min(1).max(12) }),
  app: 'kelvo',
  effect: 'owner',
  sessions: ['task'],
  async run({ task_ids: taskIds }, { services, vorl, task }) {
    // Others may know what this project mustn't.
    const isHelper = (id: string) => ownTask(services, vorl.id, id)?.parentId === task?.id;
    // One wrong id refuses the whole call, so the project doesn't pause for part of what it named.
    // Its own id, a sibling's and another vorl's fail just as an invented one does.
    const unknown = taskIds.filter((id) => !isHelper(id));
    if (unknown.length > 0) return failed(`Unknown task ids: ${unknown.join(', ')}`);
    return { content: 'Waiting for helper tasks.', wait: { kind: 'tasks', taskIds } };
  },
});

export const listTasks = defineBuiltInTool({
  name: 'list_tasks',
  description: "List the vorl's recent projects and their status.",
  input: z.object({
    status: z.enum(['open', 'all']).default('open').describe('open = queued, running or waiting'),
  }),
  app: 'kelvo',
  effect: 'read',
  sessions: ['task'],
  async run({ status }, { services, vorl }) {
    const statuses = status === 'open' ? OPEN_STATUSES : [];
    const tasks = services.store.listTasks(vorl.id, { statuses, limit: 25 });
    return { content: tasks.map(taskLine).join('\n') || 'No tasks.' };
  },
});

export const getTask = defineBuiltInTool({
  name: 'get_task',
  description: 'Get the status and result of one project.',
  input: z.object({ task_id: z.string() }),
  app: 'kelvo',
  effect: 'read',
  sessions: ['conversation', 'task'],
  async run({ task_id }, { services, vorl }) {
    const task = ownTask(services, vorl.id, task_id);
    if (!task) return failed('No such task.');
    // A missing result gives null or an empty text, and a missing document gives nothing to print.
    // The filter below drops those, so no bare headings remain. The first line cuts the result at
    // 400, and the full one is cut in the middle at 4000.
    const document = services.store.getDocumentForTask(task.id);
    const lines = [
      taskLine(task),
      `goal: ${truncate(task.goal, 600)}`,
      task.result && `full result:\n${truncateMiddle(task.result, 4000)}`,
      document &&
        `document: ${document.id} "${document.title}" — the work itself; read it with read_document`,
    ];
    return { content: lines.filter(Boolean).join('\n') };
  },
});

export const cancelTask = defineBuiltInTool({
  name: 'cancel_task',
  description: 'Stop a running or waiting project. Completed actions are not undone.',
  input: z.object({
    task_id: z.string(),
    reason: z.string().default('Cancelled by the owner'),
  }),
  app: 'kelvo',
  effect: 'owner',
  sessions: ['conversation'],
  // Looks up the title so that touches names the project in words rather than by an id. An unknown
  // id gives an empty title here, and run refuses it.
  describe({ task_id }, { services, vorl }) {
    const title = ownTask(services, vorl.id, task_id)?.title ?? '';
    return { summary: `Cancel task ${task_id}`, touches: { task_id: title } };
  },
  async run({ task_id, reason }, context) {
    const { services, vorl } = context;
    const task = ownTask(services, vorl.id, task_id);
    if (!task) return failed('No such task.');
    // The title alone may be the brain's wording, so their own request is added for mayEnd to
    // compare with what they say now.
    const about = `${task.title} ${task.ownerRequest ?? ''}`;
    const open = services.store.listTasks(vorl.id, { statuses: OPEN_STATUSES });
    // A brain may have begun two for one order, and one that nobody ordered.
    const isOther = ({ id, parentId, origin, originRef }: Task) =>
      id !== task_id && !parentId && origin !== 'proactive' && !(originRef && originRef === task.originRef);
    // In "Read me that mail and delete it", "it" is no project. For the rest, the second brain has looked whether they mean that.
    const isMeant =
      (context.ownerMessage && isAllAboutIt(writtenBy(context.ownerMessage))) ||
      mayEnd(services.store, context, about, 'project task search look thing', !open.some(isOther));
    if (!isMeant) return failed(NOT_STOPPED);
    // A project that ended in the meantime is no error: the brain gets a plain answer, as what
    // they wanted is already so.
    const cancelled = services.projects.cancel(task_id, reason);
    return { content: cancelled ? `Cancelled ${task_id}.` : `Task ${task_id} is already finished.` };
  },
});

export const messageOwner = defineBuiltInTool({
  name: 'message_owner',
  description:
    "Send a short progress update, or a finding they should see now. Keep it brief and don't narrate every step; the " +
    'final answer is delivered automatically when the task ends.',
  input: z.object({ text: z.string().min(1).max(4000) }),
  app: 'kelvo',
  effect: 'owner',
  sessions: ['task'],
  // There is no wait in the result, so the project goes on without expecting an answer.
  async run({ text }, { services, vorl, task }) {
    services.writing.postMessage({ vorlId: vorl.id, text, taskId: task?.id });
    return { content: 'Sent.' };
  },
});

export const askOwner = defineBuiltInTool({
  name: 'ask_owner',
  description:
    "Ask when a decision needs their judgment, or information is missing that you can't find yourself. The task pauses " +
    'until they answer. Offer short options when there are clear choices.',
  input: z.object({
    question: z.string().min(1).max(1000),
    options: z.array(z.string().max(80)).max(4).default([]),
  }),
  app: 'kelvo',
  effect: 'owner',
  sessions: ['task'],
  summarize: ({ question }) => `Ask: ${question}`,
  async run({ question, options }, context) {
    const { services, task, callId } = context;
    // The question is kept with the task and the call that asked it, so there has to be a task to
    // pause.
    if (!task) return failed('Only a project can ask and wait.');
    // Chosen, it would count as whom they named.
    if (namesStranger(services.store, { options }, context)) return failed(NO_ADDRESSES);
    // The id links the pause to the question. The answer comes in under the same id through
    // answer_question.
    const { id } = services.waitingCalls.askQuestion(task, callId, question, options);
    return { content: "Waiting for the owner's answer.", wait: { kind: 'answer', questionId: id } };
  },
});

export const answerQuestion = defineBuiltInTool({
  name: 'answer_question',
  description:
    'Pass their latest message to a project that is waiting on their answer to a question. Their own words are ' +
    'forwarded verbatim.',
  input: z.object({ question_id: z.string() }),
  app: 'kelvo',
  effect: 'owner',
  sessions: ['conversation'],
  // The brain supplies only the id. The answer is taken from the message itself, so the brain
  // can't shorten or reword it on the way.
  async run({ question_id }, { services, vorl, ownerMessage }) {
    if (!ownerMessage) return failed('No owner message to forward.');
    return services.waitingCalls.answerQuestion(question_id, ownerText(ownerMessage), vorl.id, true)
      ? { content: 'Answer delivered; the project will continue.' }
      : failed('That question is not open anymore.');
  },
});

export const waitUntil = defineBuiltInTool({
  name: 'wait_until',
  description:
    'Pause this project and wake up later to continue, e.g. to check back on something. Give either minutes from now ' +
    'or an ISO date-time.',
  input: z.object({
    minutes: z.int().min(1).max(43_200).optional(),
    until: z.string().optional().describe('ISO 8601 date-time'),
    reason: z.string().max(300).default(''),
  }),
  app: 'kelvo',
  effect: 'owner',
  sessions: ['task'],
  // If both are given, until wins. At 09:00, minutes 90 gives 10:30, and no input gives 10:00. The
  // schema allows 43,200 minutes, which is 30 days, but maySleepUntil may refuse far less.
  async run({ minutes = 60, until }, context) {
    const { services, task } = context;
    const now = services.clock.now().getTime();
    const target =
      until === undefined ? now + minutes * MINUTE_MS : momentOf(until, timezoneFor(context))?.getTime();
    if (target === undefined) return failed('Invalid time.');
    // At least a minute ahead, so a time that has passed doesn't wake the project at once, over
    // and over. The check below gets this corrected time, which is also the one put into the wait.
    const wakeAt = new Date(Math.max(target, now + MINUTE_MS)).toISOString();
    if (task && !maySleepUntil(services.store, task, wakeAt)) return failed(NOT_SO_LONG);
    return { content: `Sleeping until ${wakeAt}.`, wait: { kind: 'timer', wakeAt } };
  },
});

/** A project in one line, for a brain. */
function taskLine({ id, status, title, result, error }: Task): string {
  // At most one of the conditions holds, as each asks for another status. A completed project
  // without a result gets the bare line: id, status and title.
  const parts = [
    `${id} · ${status} · "${title}"`,
    status === 'completed' && result && `result: ${truncate(result, 400)}`,
    status === 'failed' && error && `error: ${truncate(error, 200)}`,
    status === 'waiting' && 'waiting on the owner or a timer',
  ];
  return parts.filter(Boolean).join(' — ');
}

/**
 * Gives null for a missing task and for another vorl's alike, so the answer doesn't reveal that
 * the id exists elsewhere.
 */
function ownTask(services: RuntimeServices, vorlId: string, taskId: string): Task | null {
  const task = services.store.getTask(taskId);
  return task?.vorlId === vorlId ? task : null;
}
