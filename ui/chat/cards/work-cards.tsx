// The cards on which the owner follows a vorl's projects, and answers what it asks or offers.

import { plainText } from '../../../core/foundation/text/markdown-text.ts';
import { documentRef } from '../../../core/foundation/vocabulary/message-data.ts';
import { api } from '../../client/api.ts';
import { familyApi } from '../../client/family.ts';
import { nonBlankText, textsIn } from '../../client/messages/values.ts';
import { Icon } from '../../kit/icon.tsx';
import { vorlHref } from '../../kit/routes.ts';
import { useNow } from '../../kit/timers.ts';
import { LightMarkdown } from '../../markdown/light-markdown.tsx';
import { type MessageProps, useChat } from '../chat.ts';
import { MessageShell } from '../message/message-shell.tsx';
import { TaskGlyph } from '../tasks/task-glyph.tsx';
import { taskState } from '../tasks/task-state.ts';
import { AnswerForm } from './answer-form.tsx';
import { Card, Outcome } from './card.tsx';
import { DocumentCard } from './document-card.tsx';
import { useCardRequest } from './use-card-request.ts';
import './work-cards.css';

/** A project on its way. */
export function TaskCard({ message: { text, data } }: MessageProps) {
  const { vorl } = useChat();
  // Gets 1000 only while the status is 'running', and null for every other status. `now` is used
  // for nothing but the state below, so a new time can change the glyph, the label and the line
  // about what is being done, but not the title or the link.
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
export function ResultCard({ message }: MessageProps) {
  // Throws outside of a vorl's own chat, so this card can't stand in a group. The vorl's id is
  // needed for the link to the project and for the document.
  const { vorl } = useChat();
  const { text, data } = message;
  // Anything but 'failed' is shown as completed, also a missing status. Only the status is handed
  // over, not the whole data as in TaskCard, so nothing else in the data can sway how the end is
  // shown.
  const state = taskState({ status: data.status === 'failed' ? 'failed' : 'completed' });
  // A failed project shows no document, even if its message refers to one.
  const document = data.status === 'failed' ? null : documentRef(message);
  return (
    <MessageShell message={message}>
      <div className="card">
        <a className="task-card" href={vorlHref(vorl.id, 'activity', String(data.taskId))}>
          <TaskGlyph state={state} />
          <strong className="task-card-words">{nonBlankText(data.title) ?? 'Project'}</strong>
          <Icon name="chevron" size={18} />
        </a>
        <LightMarkdown text={text} />
        {document && <DocumentCard document={document} vorlId={vorl.id} note={text} />}
      </div>
    </MessageShell>
  );
}

/** What a project needs to know before it goes on. */
export function QuestionCard({ message: { id, text, data } }: MessageProps) {
  // Null when the title is missing or blank, and then the card is headed just "Question".
  const project = nonBlankText(data.taskTitle);
  const answer = nonBlankText(data.answer);
  // Built while the question is still open too, but handed to the card only once it is settled. An
  // answer "Blue" reads "You: Blue". Settled without an answer, it counts as not good and reads
  // "No longer needed".
  const outcome = (
    <Outcome isGood={answer !== null}>{answer ? `You: ${answer}` : 'No longer needed'}</Outcome>
  );
  // The tone, the settled form and the answer form all hang on the exact status 'open', and have
  // to change together. A missing status counts as settled here, while SuggestionCard takes it for
  // open.
  return (
    <Card
      icon="question"
      tone={data.status === 'open' ? 'orange' : 'muted'}
      title={project ? `Question · ${project}` : 'Question'}
      settled={data.status === 'open' ? undefined : { gist: plainText(text), outcome }}
    >
      <div className="card-words">
        <LightMarkdown text={text} />
      </div>
      {data.status === 'open' && <AnswerForm questionId={id} options={textsIn(data.options)} />}
    </Card>
  );
}

/** Something that the vorl could do, which starts only when the owner says so. */
export function SuggestionCard({ message: { id, text, data } }: MessageProps) {
  // Both buttons share this one `busy`, so whenever it is set, the idea can be neither accepted
  // nor dismissed.
  const { busy, send } = useCardRequest();
  // The default steps in only when the status is undefined. Any other value that is neither 'open'
  // nor 'accepted' ends up as "Dismissed" below.
  const { status = 'open' } = data;
  const title = nonBlankText(data.title);
  const outcome =
    status === 'accepted' ? (
      <span className="card-outcome" data-tone="green">
        {nonBlankText(data.doneLabel) ?? 'Started ✓'}
      </span>
    ) : (
      <Outcome isGood={false}>Dismissed</Outcome>
    );
  // Once settled, the card is summed up by its title, or by the text without its Markdown if it
  // has none. The labels of the buttons come from the message where it has them, with fixed words
  // for blank ones.
  return (
    <Card
      icon="sparkle"
      tone="accent"
      title="Idea"
      settled={status === 'open' ? undefined : { gist: title ?? plainText(text), outcome }}
    >
      {title && <p className="card-words">{title}</p>}
      <LightMarkdown text={text} />
      {status === 'open' && (
        <div className="card-choices">
          <button type="button" className="button" disabled={busy} onClick={() => send(api.dismiss(id))}>
            {nonBlankText(data.dismissLabel) ?? 'Not now'}
          </button>
          <button
            type="button"
            className="button is-main"
            disabled={busy}
            onClick={() => send(api.accept(id))}
          >
            {nonBlankText(data.acceptLabel) ?? 'Do it'}
          </button>
        </div>
      )}
    </Card>
  );
}

/** What a parent asked the vorl to remind of. */
export function ReminderCard({ message: { id, text, data } }: MessageProps) {
  const { vorl } = useChat();
  const { busy, send } = useCardRequest();
  // Any string counts as done, since the time in it is never read. Being done changes the icon and
  // the tone and takes the button away, but the card gets no settled form, so its words stay in
  // full.
  const isDone = typeof data.doneAt === 'string';
  // The heading already names who asked, so the same words are cut from the start of the text:
  // "Reminder from Ana: Call at 8:30" becomes "Call at 8:30". The cut ends at the first colon, and
  // a text without that beginning stays whole.
  return (
    <Card
      icon={isDone ? 'check' : 'bell'}
      tone={isDone ? 'green' : 'accent'}
      title={`${vorl.name} · reminder from ${nonBlankText(data.fromName) ?? 'a parent'}`}
    >
      <p className="card-words">{text.replace(/^Reminder from [^:]*:\s*/, '')}</p>
      {!isDone && (
        <div className="card-choices">
          <button type="button" className="button" disabled={busy} onClick={() => send(familyApi.done(id))}>
            Done
          </button>
        </div>
      )}
    </Card>
  );
}
