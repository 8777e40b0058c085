/*
 * Lays out what an approval is about, from the summary down to the exact words, so that the owner
 * can judge it before answering. A summary is shown as a command, a list of files to be deleted or
 * plain words, in that order of trial. For a step on a web page, a picture comes with the lines
 * that matter most, and the full text takes over when the picture can't be loaded.
 */
import { useState } from 'react';
import { readFileList } from '../../../../core/foundation/vocabulary/cards/file-list.ts';
import { linkToShow } from '../../../client/request.ts';
import { Icon } from '../../../kit/icon.tsx';
import { MailPreview } from '../../tasks/mail-preview.tsx';
import { Verbatim } from '../verbatim.tsx';
import { type Asked, commandOf, tellingLines } from './asked.ts';
import { EFFECT_LABELS, effectTone } from './effect-words.ts';
import { RemovalList } from './removal-list.tsx';
import './asked-for.css';

/** What will happen, to whom or what, and all that goes along with it. */
export function AskedFor({ asked }: { asked: Asked }) {
  // Several of these can be there at once, and each shows up only if it has something to say. The
  // key on `OnPage` gives another approval a fresh start; otherwise a picture that failed for one
  // would stay hidden for the next.
  const { detail, mail, reason, isOnPage, tool } = asked;
  return (
    <>
      <Summary asked={asked} />
      {reason && <p className="asked-reason">{reason}</p>}
      {detail && (
        <Verbatim label="What will be done" isWhole isCode={tool.includes('file')}>
          {detail}
        </Verbatim>
      )}
      {mail && <MailPreview mail={mail} />}
      {isOnPage && <OnPage key={asked.approvalId} asked={asked} />}
    </>
  );
}

/** The page as it looks there. Where there is no picture of it, all its words stand in its place. */
function OnPage({ asked: { approvalId, pageSays: lines } }: { asked: Asked }) {
  // Assumes a picture until the image fails to load, since that is how its absence shows.
  const [hasPicture, setHasPicture] = useState(true);
  const address = linkToShow('GET /api/approvals/:id/picture', { id: approvalId });
  // Without the picture `telling` is all the lines, so the two lengths match and the fold-out at
  // the end, which would only repeat them, is left out. With it, 40 lines of which 15 are telling
  // show those 15 and offer all 40 in the fold-out.
  const telling = hasPicture ? tellingLines(lines) : lines;
  return (
    <>
      {hasPicture && (
        <a href={address} target="_blank" rel="noreferrer" title="Look closer">
          <img
            className="asked-page"
            src={address}
            alt="The page, with what would be pressed in a red frame"
            onError={() => setHasPicture(false)}
          />
        </a>
      )}
      {telling.length > 0 && (
        <div className="asked-page-says">
          <small>The page says</small>
          <Verbatim label="What the page says" isWhole>
            {telling.join('\n')}
          </Verbatim>
        </div>
      )}
      {telling.length < lines.length && (
        <details>
          <summary className="card-toggle">
            All that the page says <Icon name="chevron" size={16} />
          </summary>
          <Verbatim label="All that the page says">{lines.join('\n')}</Verbatim>
        </details>
      )}
    </>
  );
}

/**
 * A command returns early and so carries no effect pill; its reason follows "that", which is why
 * `commandOf` lowers its first letter.
 */
function Summary({ asked }: { asked: Asked }) {
  const { effect, summary } = asked;
  const run = commandOf(asked);
  if (run) {
    return (
      <>
        <p className="card-words">Run a command{run.why && ` that ${run.why}`}</p>
        {/* Whole, since the answers stand below it: what is out of sight could be what does harm. */}
        <code className="verbatim asked-command">{run.command}</code>
      </>
    );
  }
  // Only a deletion is tried as a list of files. Where it can't be read as one, the summary stands
  // as plain words, so nothing that was asked gets lost. The effect `owner` gets no pill.
  const removed = effect === 'delete' ? readFileList(summary) : null;
  return (
    <>
      <p className="card-words">
        {removed?.lead ?? summary}{' '}
        {effect && effect !== 'owner' && (
          <span className="pill" data-tone={effectTone(effect)}>
            {EFFECT_LABELS[effect]}
          </span>
        )}
      </p>
      {removed && <RemovalList list={removed} />}
    </>
  );
}
