/*
 * Shows one project in a sheet and asks for it again and again while it is open. TaskSheet holds
 * the fetched view and hands it down together with refresh. Stopping the project, deciding on an
 * approval and answering a question each end in refresh, so the parts below never change the view
 * themselves. Until there is a view, NoProject stands in its place, for loading as well as for
 * failure.
 */
import { useEffect, useEffectEvent } from 'react';
import type { TaskView } from '../../../api/views.ts';
import type { Task, Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { RestingVorl } from '../../avatar/resting-vorl.tsx';
import { textsIn } from '../../client/messages/values.ts';
import { isNotFound } from '../../client/request.ts';
import { api } from '../../client/requests/api.ts';
import { useAnswer } from '../../client/use-answer.ts';
import { toast } from '../../kit/actions/toast.tsx';
import { isPhone } from '../../kit/device/platform.ts';
import { Sheet } from '../../kit/sheets/sheet.tsx';
import { EmptyState } from '../../kit/states/empty-state.tsx';
import { Loading } from '../../kit/states/loading.tsx';
import { timeAgo } from '../../kit/words/times.ts';
import { LightMarkdown } from '../../markdown/light-markdown.tsx';
import { AnswerForm } from '../cards/answer-form.tsx';
import { ApprovalChoices } from '../cards/approval/approval-choices.tsx';
import { askedInProject } from '../cards/approval/asked.ts';
import { AskedFor } from '../cards/approval/asked-for.tsx';
import { DocumentCard } from '../cards/document-card.tsx';
import { useCardRequest } from '../cards/use-card-request.ts';
import { useUnhurriedChoices } from '../cards/use-unhurried-choices.ts';
import { TaskGlyph } from './task-glyph.tsx';
import { TaskRow } from './task-row.tsx';
import { isOpenTask, stateOfTask, TASK_ORIGINS } from './task-state.ts';
import { TimelineItem } from './timeline-item.tsx';
import './task-sheet.css';

/**
 * The pause before the next question. It starts anew whenever the view, the problem or isOpen
 * changes.
 */
const REFRESH_MS = 2500;

interface TaskSheetProps {
  taskId: string;
  vorl: Vorl;
  onClose(): void;
}

/** Everything about one project, as it happens. */
export function TaskSheet({ taskId, vorl, onClose }: TaskSheetProps) {
  const { answer: view, problem, refresh } = useAnswer(() => api.task(taskId), taskId);
  // Without a view, the project counts as open unless the failure says that it wasn't found: a
  // lost connection is tried again, a missing project is not. As soon as there is a view, the
  // task's status alone decides.
  const isOpen = view ? isOpenTask(view.task) : !isNotFound(problem);
  // The timer calls the latest refresh through this, without refresh being a dependency of the
  // effect. As a dependency, a new function on a render would start the pause over.
  const refreshNow = useEffectEvent(refresh);
  // biome-ignore lint/correctness/useExhaustiveDependencies: each answer, also a failed one, is followed by the next question
  useEffect(() => {
    // No timer is set for a project that is over, so the asking ends with the answer that tells
    // so.
    if (!isOpen) return;
    const timer = setTimeout(refreshNow, REFRESH_MS);
    // Drops the waiting timer when the sheet closes or when an answer comes in sooner, such as
    // after a decision. Without it, timers would pile up and ask side by side.
    return () => clearTimeout(timer);
  }, [isOpen, view, problem]);

  return (
    <Sheet
      title={view?.task.title ?? 'Project'}
      action={view && isOpen && <StopButton taskId={taskId} onStopped={refresh} />}
      onClose={onClose}
    >
      {view ? <Project view={view} vorl={vorl} refresh={refresh} /> : <NoProject problem={problem} />}
    </Sheet>
  );
}

function NoProject({ problem }: { problem: Error | null }) {
  // No view and no problem: the first answer is still on its way.
  if (!problem) return <Loading />;
  // Only "not found" is final. After another failure the effect in TaskSheet keeps asking, and
  // this text gives way to the project once an answer arrives.
  const title = isNotFound(problem)
    ? "This project isn't here any more"
    : "Couldn't load this. Trying again…";
  return (
    <div role="status">
      <EmptyState art={<RestingVorl />} title={title} />
    </div>
  );
}

function StopButton({ taskId, onStopped }: { taskId: string; onStopped(): void }) {
  const { busy, send } = useCardRequest();
  async function stop(): Promise<void> {
    // A falsy result ends it here, so "Stopped" isn't claimed and nothing is fetched unless the
    // request went through.
    if (!(await send(api.cancelTask(taskId)))) return;
    toast(
      isPhone()
        ? 'Stopped. If your computer is at it, that ends once this phone is on its Wi-Fi.'
        : 'Stopped',
    );
    // Fetches the task at once instead of waiting for the timer. When its status is no longer an
    // open one, the button goes and the asking ends.
    onStopped();
  }
  return (
    <button type="button" className="button is-danger is-small" disabled={busy} onClick={stop}>
      Stop
    </button>
  );
}

interface ProjectProps {
  view: TaskView;
  vorl: Vorl;
  refresh(): void;
}

function Project({ view, vorl, refresh }: ProjectProps) {
  const { task, document, helpers, activity } = view;
  // An empty result falls through to the error, as || passes over empty strings. The heading below
  // tests task.result again and so fits whichever text was chosen.
  const outcome = task.result || task.error;
  return (
    <div className="task-sheet">
      <Standing task={task} />
      <Requests view={view} vorl={vorl} refresh={refresh} />
      {outcome && (
        <section>
          <h3>{task.result ? 'Result' : 'What happened'}</h3>
          <LightMarkdown text={outcome} />
        </section>
      )}
      {document && <DocumentCard document={document} vorlId={vorl.id} note={outcome ?? ''} />}
      <section>
        <h3>Goal</h3>
        <LightMarkdown text={task.goal} />
        {task.origin === 'owner' && task.ownerRequest && <small>You said: “{task.ownerRequest}”</small>}
      </section>
      {helpers.length > 0 && (
        <section>
          <h3>Helpers</h3>
          <Helpers helpers={helpers} />
        </section>
      )}
      <section>
        <h3>Timeline</h3>
        <ol className="timeline">
          {activity.map((record) => (
            <TimelineItem key={record.id} record={record} />
          ))}
        </ol>
      </section>
    </div>
  );
}

function Standing({ task }: { task: Task }) {
  const state = stateOfTask(task);
  return (
    <p className="task-sheet-state">
      <TaskGlyph state={state} />
      <span>
        <strong data-tone={state.tone}>{state.label}</strong>
        <small>
          {TASK_ORIGINS[task.origin]} · {timeAgo(task.createdAt)}
        </small>
      </span>
    </p>
  );
}

/** What the project waits for the owner to decide and to answer. */
function Requests({ view: { task, approvals }, vorl, refresh }: ProjectProps) {
  // Approvals that are no longer pending are left out, so a card goes away with the first view
  // that shows it decided.
  const open = approvals.filter(({ status }) => status === 'pending').map(askedInProject);
  const questions = questionsOf(task);
  // The ids are joined into one string that stays equal when a refresh brings the same requests,
  // and changes when one comes or goes. Approvals a and b with question q give "a,b,q". An array
  // would be a new value on each render.
  useUnhurriedChoices([...open.map(({ approvalId }) => approvalId), ...questions.map(({ id }) => id)].join());
  return (
    <>
      {open.map((asked) => (
        <section key={asked.approvalId} className="task-sheet-ask">
          <h3>{asked.isHandoff ? 'Needs you to do this' : 'Wants to'}</h3>
          <AskedFor asked={asked} />
          <ApprovalChoices asked={asked} vorl={vorl} onDecided={refresh} />
        </section>
      ))}
      {questions.map(({ id, question, options }) => (
        <section key={id} className="task-sheet-ask">
          <h3>Question</h3>
          <LightMarkdown text={question} />
          <AnswerForm questionId={id} options={options} onAnswered={refresh} />
        </section>
      ))}
    </>
  );
}

/**
 * Reads the questions from the calls that the task waits on, and only in the status "waiting";
 * calls that remain on a task in another status are ignored.
 */
function questionsOf({ status, waiting }: Task) {
  const calls = status === 'waiting' ? (waiting?.calls ?? []) : [];
  return calls.flatMap(({ state, questionId, input }) => {
    // An empty array makes flatMap drop the call: it isn't pending, or it asks no question.
    if (state !== 'pending' || !questionId) return [];
    // The call's input isn't typed as text, so String makes sure that the Markdown gets a string.
    return { id: questionId, question: String(input.question), options: textsIn(input.options) };
  });
}

/**
 * Helpers are tasks too and share the row of the lists. Each row links with the helper's own
 * vorlId, not with that of the vorl whose sheet is open.
 */
function Helpers({ helpers }: { helpers: Task[] }) {
  return (
    <div className="group">
      {helpers.map((helper) => (
        <TaskRow key={helper.id} task={helper} />
      ))}
    </div>
  );
}
