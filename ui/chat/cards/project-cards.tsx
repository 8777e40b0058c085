// The cards on which the owner follows a vorl's projects.

import { documentRef } from '../../../core/foundation/vocabulary/message-data.ts';
import { nonBlankText } from '../../client/messages/values.ts';
import { Icon } from '../../kit/icon.tsx';
import { vorlHref } from '../../kit/pages/routes.ts';
import { useNow } from '../../kit/timers.ts';
import { LightMarkdown } from '../../markdown/light-markdown.tsx';
import { type MessageProps, useChat } from '../chat.ts';
import { MessageShell } from '../message/message-shell.tsx';
import { TaskGlyph } from '../tasks/task-glyph.tsx';
import { taskState } from '../tasks/task-state.ts';
import { DocumentCard } from './document-card.tsx';
import './project-cards.css';

/** A project on its way. */
export function TaskCard({ message: { text, data } }: MessageProps<'task'>) {
  // The link needs the vorl as well as the task, and the message's data supplies just the task
  // here, so the vorl comes from the chat.
  const { vorl } = useChat();
  // Asks for a new time every 1000 ms while the task runs, so that what depends on the time keeps
  // up. Any other status passes null instead of an interval.
  const now = useNow(data.status === 'running' ? 1000 : null);
  const state = taskState(data, now.getTime());
  return (
    <a className="card task-card" href={vorlHref(vorl.id, 'activity', String(data.taskId))}>
      <TaskGlyph state={state} />
      <span className="task-card-words">
        <strong>{text}</strong>
        <span data-tone={state.tone}>{state.label}</span>
        {state.doing && <small>{state.doing}</small>}
      </span>
      <Icon name="chevron" size={18} />
    </a>
  );
}

/** How a project ended, with the work that it handed in. */
export function ResultCard({ message }: MessageProps<'result'>) {
  const { vorl } = useChat();
  const { text, data } = message;
  // Just two outcomes exist here: "failed" stays failed, and whatever else the status says is
  // shown as completed. No time is passed, unlike in TaskCard, as the project has ended.
  const state = taskState({ status: data.status === 'failed' ? 'failed' : 'completed' });
  // A failed project shows no document, even if its message refers to one. Otherwise the card
  // below appears when documentRef finds a reference.
  const document = data.status === 'failed' ? null : documentRef(message);
  return (
    <MessageShell message={message}>
      <div className="card">
        <a className="task-card" href={vorlHref(vorl.id, 'activity', String(data.taskId))}>
          <TaskGlyph state={state} />
          <strong className="task-card-words">{nonBlankText(data.title) ?? 'Project'}</strong>
          <span className="for-screen-readers">{state.label}</span>
          <Icon name="chevron" size={18} />
        </a>
        <LightMarkdown text={text} />
        {document && <DocumentCard document={document} vorlId={vorl.id} note={text} />}
      </div>
    </MessageShell>
  );
}
