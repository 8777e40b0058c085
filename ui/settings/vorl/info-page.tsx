/*
 * Draws a vorl's profile with shortcuts to message, pause or resume it and open its settings, then
 * figures about the time spent together, then links to its other pages. The links come from a
 * table with one entry per page, so title, icon and tint are kept in one place. The figures are
 * fetched separately by TimeTogether, so the rest of the page doesn't wait for them.
 */
import type { Vorl } from '../../../core/foundation/vocabulary/records.ts';
import type { LiveVorl } from '../../client/live/use-vorl.ts';
import { api } from '../../client/requests/api.ts';
import { useAnswer } from '../../client/use-answer.ts';
import { isPhone } from '../../kit/device/platform.ts';
import { Icon, type IconName } from '../../kit/icon.tsx';
import { type VorlPageSection, vorlHref } from '../../kit/pages/routes.ts';
import { LinkRow, type Tint } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';
import { timeAgo } from '../../kit/words/times.ts';
import { pauseSwitch } from '../controls/pause-switch.ts';
import { VorlProfile } from '../controls/vorl-profile.tsx';
import './info-page.css';

/**
 * The Record type demands an entry for each page section except 'info', which is this page itself,
 * so a new section without a row fails the type check. The order of the entries is the order of
 * the rows on screen.
 */
const VORL_PAGE_SECTIONS: Record<
  Exclude<VorlPageSection, 'info'>,
  { title: string; icon: IconName; tint: Tint }
> = {
  activity: { title: 'Activity', icon: 'activity', tint: 'blue' },
  documents: { title: 'Documents', icon: 'doc', tint: 'purple' },
  routines: { title: 'Routines', icon: 'clock', tint: 'orange' },
  apps: { title: 'Apps', icon: 'grid', tint: 'indigo' },
  memory: { title: 'Memory', icon: 'memory', tint: 'teal' },
  rules: { title: 'Rules', icon: 'shield', tint: 'green' },
  settings: { title: 'Settings', icon: 'gear', tint: 'gray' },
};

/** A vorl's home beside the chat: who it is, and the way to its other pages. */
export function VorlInfoPage({ state }: { state: LiveVorl }) {
  // On a phone the apps row is left out of the links below. Object.entries gives its keys as plain
  // strings, which is why they are cast back to VorlPageSection for the link; that holds as long
  // as the table is the source.
  const { vorl } = state;
  const { isPaused, toggle } = pauseSwitch(state);
  return (
    <div className="page vorl-info">
      <VorlProfile state={state} size={128} heading="h1">
        <div className="vorl-info-actions">
          <a href={vorlHref(vorl.id)}>
            <Icon name="chat" size={24} /> message
          </a>
          <button type="button" onClick={toggle}>
            <Icon name={isPaused ? 'play' : 'pause'} size={24} /> {isPaused ? 'resume' : 'pause'}
          </button>
          <a href={vorlHref(vorl.id, 'settings')}>
            <Icon name="gear" size={24} /> settings
          </a>
        </div>
      </VorlProfile>
      <TimeTogether vorl={vorl} />
      <Section>
        {Object.entries(VORL_PAGE_SECTIONS)
          .filter(([section]) => section !== 'apps' || !isPhone())
          .map(([section, row]) => (
            <LinkRow key={section} {...row} href={vorlHref(vorl.id, section as VorlPageSection)} />
          ))}
      </Section>
    </div>
  );
}

/** Its place is kept while it loads, so that the rows below don't move from under a finger. */
function TimeTogether({ vorl }: { vorl: Vorl }) {
  const { answer, problem } = useAnswer(() => api.relationship(vorl.id), vorl.id);
  // Without an answer there are two cases: still loading gives an empty box, and a problem gives
  // nothing at all, so a failure takes away these figures but not the page.
  if (!answer) return problem ? null : <div className="group time-together" />;
  // Only exactly 1 takes the singular: 1 gives "day together", while 0 and 2 give "days together".
  // Without a last talk, a dash stands in for the age.
  const { daysTogether, daysTalked, lastTalkedAt } = answer;
  return (
    <ul className="group time-together" aria-label={`You and ${vorl.name}`}>
      <li>
        <strong>{daysTogether}</strong> {daysTogether === 1 ? 'day together' : 'days together'}
      </li>
      <li>
        <strong>{daysTalked}</strong> {daysTalked === 1 ? 'day you talked' : 'days you talked'}
      </li>
      <li>
        <strong>{lastTalkedAt ? timeAgo(lastTalkedAt) : '—'}</strong> last chat
      </li>
    </ul>
  );
}
