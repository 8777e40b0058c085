import { ActivityPage } from '../chat/tasks/activity-page.tsx';
import { DocumentsPage } from '../settings/vorl/documents.tsx';
import type { VorlView } from './live/use-vorl.ts';
import { vorlHref } from './routes.ts';
import { SidePage } from './side-page.tsx';
import { WhenLoaded } from './when-loaded.tsx';

const PAGES = { activity: ActivityPage, documents: DocumentsPage };

/** What there is of a vorl beside its chat. */
export function VorlPage({ page, state }: { page: keyof typeof PAGES; state: VorlView }) {
  const { vorl } = state;
  const Page = PAGES[page];
  return (
    <SidePage label={`${vorl.name}'s ${page}`} chat={{ href: vorlHref(vorl.id), name: vorl.name }}>
      <WhenLoaded {...state} trouble="This page didn't load">
        <Page state={state} />
      </WhenLoaded>
    </SidePage>
  );
}
