/*
 * Shows the notes a vorl keeps about its owner, grouped by kind, with a search field, a form for
 * adding one and a way to forget each. MemoryPage holds the search text and decides whether the
 * newest notes or all of them are listed; NewNote and Notes both work on that one list, so an
 * added or forgotten note concerns the same items. Filtering by the search text happens here in
 * the browser. What the vorl has learned by itself follows below as a section of its own.
 */
import { type SubmitEvent, useState } from 'react';
import type { WrittenNoteKind } from '../../../../core/foundation/vocabulary/note-kinds.ts';
import type { Note, Vorl } from '../../../../core/foundation/vocabulary/records.ts';
import { Avatar } from '../../../avatar/avatar.tsx';
import type { LiveVorl } from '../../../client/live/use-vorl.ts';
import { NEWEST_NOTES, notesApi } from '../../../client/requests/vorl-lists.ts';
import { Page } from '../../../kit/pages/page.tsx';
import { RemovableRow } from '../../../kit/rows/removable-row.tsx';
import { Section } from '../../../kit/rows/section.tsx';
import { EmptyState } from '../../../kit/states/empty-state.tsx';
import { WhenLoaded } from '../../../kit/states/when-loaded.tsx';
import { timeAgo } from '../../../kit/words/times.ts';
import { useVorlList, type VorlList } from '../use-vorl-list.ts';
import { LearnedSection } from './learned-section.tsx';
import './memory-page.css';

/** Lessons are notes too, but aren't listed with these. */
const KIND_TITLES: Record<WrittenNoteKind, string> = {
  preference: 'Preferences',
  person: 'People',
  fact: 'Things to know',
  decision: 'Decisions',
  todo: 'Open loops',
};

/**
 * The record is keyed by any string, so a source without an entry gives undefined at run time. The
 * detail line then shows the age alone.
 */
const NOTE_SOURCES: Record<string, string> = {
  owner: 'Added by you',
  vorl: 'Learned',
  feedback: 'From your feedback',
};

/** What a vorl has noted about its owner. */
export function MemoryPage({ state }: { state: LiveVorl }) {
  const { vorl } = state;
  const [query, setQuery] = useState('');
  const [isAllWanted, setIsAllWanted] = useState(false);
  // A search has to look through all notes, not just the newest, so typing switches to the full
  // list and clearing the field goes back, unless "Show all" was pressed. Spaces alone don't count
  // as a search.
  const isWhole = isAllWanted || query.trim() !== '';
  // The third argument names the list in use, so that the two aren't taken for one another. "Show
  // all" is offered below when exactly NEWEST_NOTES notes came back, since a full batch may mean
  // there are more; a shorter one holds everything.
  const notes = useVorlList(state, isWhole ? notesApi.list : notesApi.newest, isWhole ? 'all' : 'newest');

  return (
    <Page title="Memory" subtitle={`What ${vorl.name} knows about you. Private to you, and yours to edit.`}>
      <input
        type="search"
        aria-label="Search memories"
        placeholder="Search memories"
        value={query}
        onChange={(event) => setQuery(event.target.value)}
      />
      <NewNote vorl={vorl} notes={notes} />
      <WhenLoaded {...notes} trouble={`Couldn't load what ${vorl.name} remembers`}>
        {notes.items.length > 0 ? (
          <>
            <Notes notes={notes} wanted={query.trim().toLowerCase()} />
            {!isWhole && notes.items.length === NEWEST_NOTES && (
              <button type="button" className="button" onClick={() => setIsAllWanted(true)}>
                Show all
              </button>
            )}
          </>
        ) : (
          <EmptyState
            art={<Avatar look={vorl.look} mood="thinking" size={96} title="" />}
            title="Nothing yet"
          >
            As you work together, {vorl.name} keeps notes on your preferences, people and decisions — and
            learns from your 👍 and 👎.
          </EmptyState>
        )}
      </WhenLoaded>
      <LearnedSection state={state} />
    </Page>
  );
}

function NewNote({ vorl, notes }: { vorl: Vorl; notes: VorlList<Note> }) {
  const [kind, setKind] = useState<WrittenNoteKind>('preference');
  const [typed, setTyped] = useState('');
  // The trimmed text is what gets sent and what enables the button, so a note of nothing but
  // spaces can't be added.
  const content = typed.trim();

  async function add(event: SubmitEvent): Promise<void> {
    event.preventDefault();
    const isAdded = await notes.change(() => notesApi.add(vorl.id, { kind, content }), 'Remembered');
    // The field stays editable while the note is being added, so it is emptied only if it still
    // holds what was sent. If "Likes tea" was sent and the field now reads "Likes tea a lot", that
    // text is kept. A failed attempt clears nothing. The chosen kind stays for the next note.
    if (isAdded) setTyped((now) => (now === typed ? '' : now));
  }

  return (
    <form className="group new-note" onSubmit={add}>
      <input
        aria-label="New memory"
        placeholder={`Tell ${vorl.name} something to remember…`}
        autoComplete="off"
        value={typed}
        onChange={(event) => setTyped(event.target.value)}
      />
      <select
        aria-label="Kind"
        value={kind}
        onChange={(event) => setKind(event.target.value as WrittenNoteKind)}
      >
        {Object.entries(KIND_TITLES).map(([kind, title]) => (
          <option key={kind} value={kind}>
            {title}
          </option>
        ))}
      </select>
      <button type="submit" className="button is-main" disabled={!content || notes.busy}>
        Add
      </button>
    </form>
  );
}

function Notes({ notes: { items, save }, wanted }: { notes: VorlList<Note>; wanted: string }) {
  // Expects wanted to be trimmed and in lower case already, as MemoryPage passes it. An empty
  // string lets all notes through.
  const found = items.filter(({ content }) => content.toLowerCase().includes(wanted));
  // The groups follow the order of KIND_TITLES, and kinds without a match get no heading. A note
  // whose kind has no title there, such as a lesson, lands in no group and isn't shown.
  const groups = Object.entries(KIND_TITLES)
    .map(([kind, title]) => ({ title, notes: found.filter((note) => note.kind === kind) }))
    .filter(({ notes }) => notes.length > 0);

  // Tells a search without a match from having no notes at all, which MemoryPage covers with its
  // empty state.
  if (wanted && groups.length === 0) return <Section note="No memory speaks of that." />;
  return groups.map(({ title, notes }) => (
    <Section key={title} title={title}>
      {notes.map((note) => (
        <RemovableRow
          key={note.id}
          title={note.content}
          detail={[NOTE_SOURCES[note.source], timeAgo(note.updatedAt)].filter(Boolean).join(' · ')}
          question={{
            title: 'Forget this?',
            lead: note.content,
            confirm: 'Forget',
            // The note's full text is repeated in the question, so it's clear which one is about
            // to go. The promise from save is returned to the row that asked.
            onConfirm: () => save(() => notesApi.forget(note)),
          }}
        />
      ))}
    </Section>
  ));
}
