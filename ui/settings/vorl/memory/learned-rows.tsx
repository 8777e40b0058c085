/*
 * Draws the rows for lessons and playbooks, each of which can be read, edited in place or deleted.
 * LessonRow and PlaybookRow supply the texts and requests, and EditableRow does the shared work of
 * switching between the row and its Editor. All rows share one Learning object, whose editing
 * field decides which editor is open. Pinning and deleting go through its change function, whereas
 * an edit is saved by the editor itself, which then has the list reloaded, says "Saved" and
 * closes.
 */
import { type ReactNode, type SubmitEvent, useEffect, useRef, useState } from 'react';
import type { LearnedView } from '../../../../api/views.ts';
import { capitalized } from '../../../../core/foundation/text/text.ts';
import type { Vorl } from '../../../../core/foundation/vocabulary/records.ts';
import { learnedApi } from '../../../client/requests/learned.ts';
import { ErrorLine } from '../../../kit/actions/error-line.tsx';
import { toast } from '../../../kit/actions/toast.tsx';
import { useSubmit } from '../../../kit/actions/use-action.ts';
import { Icon } from '../../../kit/icon.tsx';
import { timeAgo } from '../../../kit/words/times.ts';
import { ConfidenceBadge } from './confidence-badge.tsx';

/** What the rows of the section share. */
export interface Learning {
  vorl: Vorl;
  busy: boolean;
  /**
   * Runs a request and then brings the list up to date; told is the message for when it worked.
   */
  change(work: () => Promise<unknown>, told?: string): Promise<boolean>;
  reload(): Promise<void>;
  /** The id of the lesson or the name of the playbook whose editor is open. */
  editing: string | null;
  /**
   * Takes the id of the row to open, or null to close. As there is a single value, opening one row
   * closes the editor of another, and its unsaved text is lost.
   */
  setEditing(id: string | null): void;
}

export function LessonRow({
  lesson,
  learning,
}: {
  lesson: LearnedView['lessons'][number];
  learning: Learning;
}) {
  const { id, text, pinned, confidence, from, updatedAt } = lesson;
  const { vorl, busy, change } = learning;
  return (
    <EditableRow
      id={id}
      learning={learning}
      editor={{
        label: 'What it learned',
        rows: 3,
        text,
        // Calls the request directly instead of through change, so that a refusal reaches the
        // editor and can be shown beside the text. EditableRow adds the reload.
        save: (content) => learnedApi.editLesson(vorl.id, id, { content }),
      }}
      action={{
        label: pinned ? 'Unpin' : 'Pin',
        // This button isn't disabled while a change runs, so the check on busy drops the click
        // instead. Sending the opposite of the pinned value shown makes one button serve for both
        // ways.
        run: () => busy || change(() => learnedApi.editLesson(vorl.id, id, { pinned: !pinned })),
      }}
      onDelete={() => change(() => learnedApi.deleteLesson(vorl.id, id), "Deleted. It won't come back.")}
    >
      <span>
        {pinned && (
          <span className="learned-pin" role="img" title="Pinned: it always counts first">
            <Icon name="pin" size={16} />
          </span>
        )}
        {text}
      </span>
      <small>
        <ConfidenceBadge confidence={confidence} /> · {capitalized(from)} · {timeAgo(updatedAt)}
      </small>
    </EditableRow>
  );
}

/**
 * A playbook has its name as its id, for the editor as well as for the requests. One that is
 * switched off is still listed and can be edited, with a note saying so.
 */
export function PlaybookRow({
  playbook,
  learning,
}: {
  playbook: LearnedView['playbooks'][number];
  learning: Learning;
}) {
  const { name, description, content, enabled } = playbook;
  const { vorl, change } = learning;
  // Kept in the row itself, so several playbooks can show their steps at once, unlike the editors.
  // It outlives editing too, because PlaybookRow stays mounted while EditableRow swaps its
  // content.
  const [showsSteps, setShowsSteps] = useState(false);
  return (
    <EditableRow
      id={name}
      learning={learning}
      editor={{
        label: 'The playbook',
        rows: 10,
        text: content,
        save: (text) => learnedApi.editPlaybook(vorl.id, name, text),
      }}
      action={{
        label: showsSteps ? 'Hide the steps' : 'See the steps',
        run: () => setShowsSteps(!showsSteps),
      }}
      onDelete={() => change(() => learnedApi.deletePlaybook(vorl.id, name), 'Deleted')}
    >
      <span>{name}</span>
      <small>
        {description}
        {!enabled && ' · Switched off in Apps'}
      </small>
      {showsSteps && <pre className="learned-steps">{content}</pre>}
    </EditableRow>
  );
}

/**
 * What differs between editing a lesson and a playbook. The promise from save must reject when
 * saving fails, or the editor would take it for a success.
 */
interface EditorProps {
  label: string;
  rows: number;
  text: string;
  save(text: string): Promise<unknown>;
}

interface EditableRowProps {
  id: string;
  learning: Learning;
  editor: EditorProps;
  /** The button before "Edit" and "Delete". */
  action: { label: string; run(): unknown };
  onDelete(): void;
  children: ReactNode;
}

function EditableRow({ id, learning, editor, action, onDelete, children }: EditableRowProps) {
  const { busy, reload, editing, setEditing } = learning;
  const isEdited = editing === id;
  // Remembers the state at the last effect run, so that closing an editor can be told from a row
  // that was never edited. Without it, rows would reach for the focus when they first appear.
  const wasEdited = useRef(isEdited);
  const editButton = useRef<HTMLButtonElement>(null);

  // The focus comes back from the editor that is gone.
  useEffect(() => {
    // When a focused element is removed, the browser makes the body the active element. Checking
    // for that means the focus returns to "Edit" only if it was lost with the editor, and isn't
    // pulled away from something the user has since moved to.
    if (wasEdited.current && document.activeElement === document.body) editButton.current?.focus();
    wasEdited.current = isEdited;
  }, [isEdited]);

  // The early return has to stay below the hooks, which React needs in the same order on each
  // render. The reload is chained to the save, so the editor stays busy until the fresh list is
  // there and the row comes back with its new text.
  if (isEdited)
    return (
      <Editor {...editor} save={(text) => editor.save(text).then(reload)} onClose={() => setEditing(null)} />
    );
  return (
    <div className="row learned-row">
      <div className="row-text">{children}</div>
      <div className="actions">
        <button type="button" className="button is-quiet is-small" onClick={action.run}>
          {action.label}
        </button>
        <button
          ref={editButton}
          type="button"
          className="button is-quiet is-small"
          onClick={() => setEditing(id)}
        >
          Edit
        </button>
        <button
          type="button"
          className="button is-quiet is-small learned-delete"
          disabled={busy}
          onClick={onDelete}
        >
          Delete
        </button>
      </div>
    </div>
  );
}

/**
 * Defined outside the component so that it stays the same function between renders. React calls a
 * new ref function again after each render, which would take the focus back with every keystroke.
 * It is also called with null when the field goes away, hence the question mark.
 */
const takeFocus = (field: HTMLElement | null): void => field?.focus();

function Editor({ label, rows, text, save, onClose }: EditorProps & { onClose(): void }) {
  // The given text is just the starting value: a reload while the editor is open doesn't overwrite
  // what was typed. Cancelling unmounts the editor, so the next opening starts from the stored
  // text again.
  const [typed, setTyped] = useState(text);
  const { busy, refusal, clearRefusal, run } = useSubmit();

  async function send(event: SubmitEvent): Promise<void> {
    event.preventDefault();
    // On a refusal the editor stays open with the typed text, and the reason appears in the error
    // line until the next change to the form.
    if (!(await run(() => save(typed)))) return;
    toast('Saved');
    onClose();
  }

  return (
    <form className="row is-tall" onSubmit={send} onChange={clearRefusal}>
      <textarea
        ref={takeFocus}
        aria-label={label}
        rows={rows}
        value={typed}
        onChange={({ target }) => setTyped(target.value)}
      />
      <ErrorLine>{refusal}</ErrorLine>
      <div className="actions">
        <button type="button" className="button is-small" onClick={onClose}>
          Cancel
        </button>
        <button type="submit" className="button is-main is-small" disabled={busy || !typed.trim()}>
          Save
        </button>
      </div>
    </form>
  );
}
