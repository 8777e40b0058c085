/*
 * Draws inbox messages as a card in one of two forms: flagged entries with buttons to answer them,
 * or a daily summary with a foldable list of what was skipped. FlagCard reads the message into a
 * view once, and headOf picks the heading from it. One useFlagChoices serves the whole card, so a
 * press in one row rests the buttons in every row. What a row offers follows from the choice
 * stored in its entry, so the card changes when a new message arrives, not at the press.
 */
import { useMemo, useState } from 'react';
import { digestText } from '../../../../core/foundation/vocabulary/inbox-words.ts';
import {
  type FlagEntry,
  type Flags,
  flagChoiceText,
  INBOX_SOURCE_SIGNS,
  readFlags,
  shortSender,
} from '../../../client/messages/flags.ts';
import { FLAGGED_THINGS } from '../../../client/messages/previews.ts';
import { Icon } from '../../../kit/icon.tsx';
import { vorlHref } from '../../../kit/pages/routes.ts';
import { type MessageProps, useChat } from '../../chat.ts';
import { Card, Outcome } from '../card.tsx';
import { type FlagChoices, useFlagChoices } from './use-flag-choices.ts';
import './flag-card.css';

/** Messages that the inbox thinks matter, or its summary of the day. */
export function FlagCard({ message }: MessageProps<'flag'>) {
  const { vorl } = useChat();
  // Reading is repeated only when the message object itself changes, not at each render that a
  // busy flag causes.
  const view = useMemo(() => readFlags(message), [message]);
  const choices = useFlagChoices(vorl.id, view);
  const { entries, waiting, digest, skipped } = view;
  const { note, title, icon, tone } = headOf(view, vorl.name);
  // The length is checked because every() is true of an empty list, which would mute a card that
  // has nothing decided. Choices of 'replied' and 'not_important' mute it; 'replied' and
  // 'important' don't.
  const isDone = entries.length > 0 && entries.every(isDecided);
  // Whether a computer would offer something to press here: an undecided entry with an id, or a
  // skipped message not yet flagged. It decides if a phone, which gets no such buttons, says where
  // to go.
  const isActionable =
    entries.some((entry) => entry.itemId && !isDecided(entry)) || skipped.some(({ flagged }) => !flagged);

  return (
    <Card icon={icon} tone={isDone ? 'muted' : tone} title={note}>
      {title && <p className="card-words">{title}</p>}
      {entries.map((entry) => (
        <FlagRow
          key={entry.itemId || entry.line}
          entry={entry}
          alone={entries.length === 1}
          choices={choices}
        />
      ))}
      {waiting > 0 && <p className="card-footnote">and {waiting} more that can wait</p>}
      {digest && skipped.length > 0 && (
        <SkippedList skipped={skipped} count={digest.skipped} choices={choices} />
      )}
      {choices.readOnly && isActionable && (
        <p className="card-footnote">
          {digest
            ? 'To flag one of these, open Vorls on your computer.'
            : 'To reply, open Vorls on your computer.'}
        </p>
      )}
    </Card>
  );
}

/** A single message is its own title. */
function headOf({ entries, digest, text }: Flags, name: string) {
  // A digest settles the heading before the entries are looked at, so a summary that also lists
  // entries is still headed as one.
  if (digest)
    return { icon: 'doc', tone: 'muted', note: 'Daily summary', title: text || digestText(digest) } as const;
  // Taking the first two is enough to tell none, one and several apart.
  const [entry, another] = entries;
  const bell = { icon: 'bell', tone: 'orange' } as const;
  // With no entry to show, the message's own text becomes the title, so the card still says
  // something.
  if (!entry) return { ...bell, note: `${name} flagged a message`, title: text };
  if (another)
    return { ...bell, note: `${name} flagged these`, title: `${entries.length} messages need a look` };
  // The empty title makes FlagCard leave out its title line, because the only FlagRow already
  // prints the entry's line. Icon and tone come from the kind of source.
  return {
    ...INBOX_SOURCE_SIGNS[entry.kind],
    note: `${name} flagged ${FLAGGED_THINGS[entry.kind]}`,
    title: '',
  };
}

/**
 * An entry marked 'important' still counts as open: it keeps its Reply and Not important buttons,
 * and its choice is shown as a footnote rather than an outcome.
 */
const isDecided = ({ choice }: FlagEntry) => choice !== null && choice !== 'important';

interface EntryProps {
  entry: FlagEntry;
  choices: FlagChoices;
}

function FlagRow({ entry, alone, choices }: EntryProps & { alone: boolean }) {
  const { line, urgent, snippet, reason, choice, taskId, itemId } = entry;
  return (
    <div className={alone ? 'flag' : 'flag is-listed'}>
      <p className="card-words">
        {line}{' '}
        {urgent && (
          <span className="pill" data-tone="red">
            Urgent
          </span>
        )}
      </p>
      {snippet && <blockquote className="card-quote">{snippet}</blockquote>}
      {reason && <p className="card-footnote">Why: {reason}</p>}
      {isDecided(entry) && <Outcome isGood>{flagChoiceText(entry)}</Outcome>}
      {choice === 'important' && <p className="card-footnote">{flagChoiceText(entry)}</p>}
      {choice === 'replied' && taskId && (
        <a className="button is-small" href={vorlHref(choices.vorlId, 'activity', taskId)}>
          Open project
        </a>
      )}
      {itemId && !choices.readOnly && <FlagButtons entry={entry} choices={choices} />}
    </div>
  );
}

function FlagButtons({ entry, choices: { busy, decide, reply } }: EntryProps) {
  const { itemId, from, action, choice } = entry;
  // Stands in for a missing sender in the spoken labels, as in "Reply to them".
  const sender = from || 'them';
  // This has to come before the isDecided check below, which is also true of 'not_important' and
  // would take Undo away. Undo doesn't clear the choice but sets it to 'important', which brings
  // the two usual buttons back.
  if (choice === 'not_important') {
    return (
      <div className="flag-links">
        <button
          type="button"
          className="link-button"
          aria-label={`Undo: the message from ${sender} is important after all`}
          disabled={busy}
          onClick={() => decide(itemId, 'important')}
        >
          Undo
        </button>
        <button
          type="button"
          className="link-button"
          disabled={busy}
          onClick={() => decide(itemId, 'mute_sender')}
        >
          Stop flagging {shortSender(from)}
        </button>
      </div>
    );
  }
  // Other decided entries, such as 'replied', have nothing left to press.
  if (isDecided(entry)) return null;
  // Reached with a choice of null or 'important'. Reply stands out as the main button only when
  // the entry's action is 'reply'.
  return (
    <div className="card-choices">
      <button
        type="button"
        className="button"
        aria-label={`Not important: the message from ${sender}`}
        disabled={busy}
        onClick={() => decide(itemId, 'not_important')}
      >
        Not important
      </button>
      <button
        type="button"
        className={action === 'reply' ? 'button is-main' : 'button'}
        aria-label={`Reply to ${sender}`}
        disabled={busy}
        onClick={() => reply(itemId)}
      >
        Reply
      </button>
    </div>
  );
}

/**
 * The count comes from the digest and may be larger than the list that came with it. With a count
 * of 12 and 5 messages listed, the button says 12 and the open list ends in "and 7 more".
 */
function SkippedList({
  skipped,
  count,
  choices: { readOnly, busy, decide },
}: Pick<Flags, 'skipped'> & { count: number; choices: FlagChoices }) {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <>
      <button type="button" className="card-toggle" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
        {isOpen ? 'Hide what I skipped' : `See what I skipped (${count})`} <Icon name="chevron" size={16} />
      </button>
      {isOpen && (
        <ul>
          {skipped.map(({ itemId, from, subject, flagged }) => (
            <li key={itemId} className="flag-skipped">
              <span className="row-text">
                {from} {subject && <small>{subject}</small>}
              </span>
              {flagged && <Outcome isGood>Flagged</Outcome>}
              {!flagged && !readOnly && (
                <button
                  type="button"
                  className="button is-small"
                  aria-label={`Important: the message from ${from}`}
                  disabled={busy}
                  onClick={() => decide(itemId, 'important')}
                >
                  Important
                </button>
              )}
            </li>
          ))}
        </ul>
      )}
      {isOpen && count > skipped.length && <p className="card-footnote">and {count - skipped.length} more</p>}
    </>
  );
}
