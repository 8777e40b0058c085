import { ActivityPage } from '../chat/tasks/activity-page.tsx';
import { DocumentsPage } from '../settings/vorl/documents.tsx';
import { Icon } from './kit/icon.tsx';
import type { VorlView } from './live/use-vorl.ts';
import { vorlHref } from './routes.ts';
import './vorl-page.css';

const PAGES = { activity: ActivityPage, documents: DocumentsPage };

/** What there is of a vorl beside its chat. */
export function VorlPage({ page, state }: { page: keyof typeof PAGES; state: VorlView }) {
  const { vorl } = state;
  const Page = PAGES[page];
  if (!vorl) return null;
  return (
    <section className="vorl-page" aria-label={`${vorl.name}'s ${page}`}>
      <a className="button is-quiet vorl-page-back" href={vorlHref(vorl.id)}>
        <Icon name="back" /> {vorl.name}
      </a>
      <Page state={state} />
    </section>
  );
}
