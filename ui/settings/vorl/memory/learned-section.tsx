/*
 * Shows what a vorl has picked up (lessons, playbooks and the senders that matter) and lets its
 * owner change or remove it. LearnedSection fetches one view and hands it to the parts, along with
 * a Learning object that holds the shared busy state, the open editor and the functions for
 * changing and reloading. Changes follow one path: send the request, fetch the whole view again
 * and put it in place of the old one. Forgetting everything is confirmed first in a sheet and runs
 * its own sequence.
 */
import { useState } from 'react';
import type { LearnedView } from '../../../../api/views.ts';
import type { Vorl } from '../../../../core/foundation/vocabulary/records.ts';
import type { LiveVorl } from '../../../client/live/use-vorl.ts';
import { learnedApi } from '../../../client/requests/learned.ts';
import { useAnswer } from '../../../client/use-answer.ts';
import { toast } from '../../../kit/actions/toast.tsx';
import { useAction } from '../../../kit/actions/use-action.ts';
import { isPhone } from '../../../kit/device/platform.ts';
import { vorlHref } from '../../../kit/pages/routes.ts';
import { ButtonRow, NoteRow, Row, SwitchRow } from '../../../kit/rows/rows.tsx';
import { Section } from '../../../kit/rows/section.tsx';
import { ConfirmSheet } from '../../../kit/sheets/confirm-sheet.tsx';
import { timeAgo } from '../../../kit/words/times.ts';
import { LoadRow } from '../../section-load.tsx';
import { type Learning, LessonRow, PlaybookRow } from './learned-rows.tsx';
import './learned.css';

/** What a vorl has learned by itself, for its owner to keep or take back. */
export function LearnedSection({ state: { vorl, version, connected } }: { state: LiveVorl }) {
  // The answer is renamed to view, and what is left in load goes to the loading row. The key joins
  // version and connected, so it differs when either does: "7 false" becomes "7 true" once the
  // connection is back.
  const {
    answer: view,
    setAnswer,
    ...load
  } = useAnswer(() => learnedApi.view(vorl.id), `${version} ${connected}`);
  const { busy, run } = useAction();
  // Held here, above the lessons and playbooks, so that a single editor is open across both lists
  // and ForgetAll can close it.
  const [editing, setEditing] = useState<string | null>(null);
  if (!view) {
    return (
      <Section title="What it has learned">
        <LoadRow what={`what ${vorl.name} has learned`} {...load} />
      </Section>
    );
  }

  // The old view stays on screen until the new one has arrived, since setAnswer is called after
  // the fetch. Clearing it first would unmount the rows and with them any text being typed.
  const reload = async () => setAnswer(await learnedApi.view(vorl.id));
  // The request and the reload run as one piece of work, so busy covers both and the message in
  // told comes with the fresh list. If the request fails, the reload is skipped.
  const change = (work: () => Promise<unknown>, told?: string) => run(() => work().then(reload), told);
  const learning: Learning = { vorl, busy, change, reload, editing, setEditing };
  return (
    <>
      <Lessons view={view} learning={learning} />
      <Section
        title="Playbooks"
        note={<WherePlaybooksLive vorl={vorl} hasSome={view.playbooks.length > 0} />}
      >
        {view.playbooks.map((playbook) => (
          <PlaybookRow key={playbook.name} playbook={playbook} learning={learning} />
        ))}
      </Section>
      {view.senders.length > 0 && <Senders view={view} learning={learning} />}
      <ForgetAll learning={learning} />
    </>
  );
}

interface PartProps {
  view: LearnedView;
  learning: Learning;
}

/**
 * The switch governs new learning and nothing else here: lessons are listed whether it is on or
 * off. The hint for an empty list stands next to the switch, so learning can be turned on or off
 * before there is a single lesson.
 */
function Lessons({ view: { enabled, lessons }, learning }: PartProps) {
  const { id, name } = learning.vorl;
  return (
    <Section
      title="What it has learned"
      note="Lessons are only ever about how you like things done. Reword one, pin one so it always counts first, or delete it and it won't come back."
    >
      <SwitchRow
        title="Learn from how things go"
        detail={
          enabled
            ? `${name} notices what works and what doesn't, and writes down what it picks up.`
            : `Off. ${name} isn't noticing anything new. What it already learned stays until you remove it.`
        }
        checked={enabled}
        onChange={(on) => learning.change(() => learnedApi.setLearning(id, on))}
      />
      {lessons.length === 0 && (
        <NoteRow>
          Nothing learned yet. After a few projects and chats, {name} will write down what it picked up about
          how you like things done.
        </NoteRow>
      )}
      {lessons.map((lesson) => (
        <LessonRow key={lesson.id} lesson={lesson} learning={learning} />
      ))}
    </Section>
  );
}

/**
 * On a phone the text has no link to the apps page and just says where playbooks are kept.
 * Elsewhere the wording depends on whether there are any yet; both versions end in "in ", with its
 * trailing space, because the link to Apps finishes the sentence.
 */
function WherePlaybooksLive({ vorl, hasSome }: { vorl: Vorl; hasSome: boolean }) {
  if (isPhone()) return 'Playbooks are written and kept on your computer, in the “My playbooks” app.';
  return (
    <>
      {hasSome
        ? 'Playbooks live in the “My playbooks” app, which you can switch off or remove in '
        : `When a project goes well, ${vorl.name} may offer to write down how it did it. It always asks first. Playbooks live in the “My playbooks” app, in `}
      <a href={vorlHref(vorl.id, 'apps')}>Apps</a>.
    </>
  );
}

/**
 * The address serves as the key of the row and as the id for removal. Notes are reworded to speak
 * to the reader: "Often muted by the owner" becomes "Often muted by you". The word boundaries
 * leave "the ownership" alone, and a missing or blank note is filtered out along with its dot.
 */
function Senders({ view: { senders }, learning: { vorl, busy, change } }: PartProps) {
  return (
    <Section
      title="Who matters to you"
      note={`Learned from what you did with their messages: muting, replying, saying what matters. Remove one and ${vorl.name} forgets what it picked up about them.`}
    >
      {senders.map(({ address, important, note, updatedAt }) => (
        <Row
          key={address}
          title={address}
          detail={[
            important ? 'Usually matters to you' : "Usually doesn't matter to you",
            note?.trim().replace(/\bthe owner\b/gi, 'you'),
            timeAgo(updatedAt),
          ]
            .filter(Boolean)
            .join(' · ')}
        >
          <button
            type="button"
            className="button is-small"
            aria-label={`Remove what it learned about ${address}`}
            disabled={busy}
            onClick={() => change(() => learnedApi.deleteSender(vorl.id, address), 'Removed')}
          >
            Remove
          </button>
        </Row>
      ))}
    </Section>
  );
}

function ForgetAll({ learning: { vorl, busy, reload, setEditing } }: { learning: Learning }) {
  const [isAsking, setIsAsking] = useState(false);

  // Given to the sheet as its confirm action. If the request fails, the steps after it don't run:
  // no message appears, an open editor stays open and the list isn't fetched again.
  async function forget(): Promise<void> {
    const { forgot } = await learnedApi.forgetAll(vorl.id);
    // The counts of what was removed choose the message. No lessons and 2 playbooks make 2, so the
    // vorl "forgot"; 0 and 0 say that there was nothing. Senders play no part in this sum.
    toast(
      forgot.lessons + forgot.playbooks > 0
        ? `${vorl.name} forgot what it learned`
        : 'There was nothing to forget',
    );
    // Closes any open editor before the reload, because the lesson or playbook it belongs to has
    // just been removed and its id would otherwise linger as the one being edited.
    setEditing(null);
    await reload();
  }

  return (
    <Section>
      <ButtonRow
        kind="danger"
        title="Forget what it learned"
        disabled={busy}
        onClick={() => setIsAsking(true)}
      />
      {isAsking && (
        <ConfirmSheet
          title={`Forget what ${vorl.name} has learned?`}
          lead={`This removes every lesson and playbook ${vorl.name} has written down, and what it noticed along the way. Your own notes, rules and apps stay, and anything you deleted by hand before stays deleted.`}
          confirm="Forget it all"
          onConfirm={forget}
          onClose={() => setIsAsking(false)}
        />
      )}
    </Section>
  );
}
