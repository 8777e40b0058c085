/*
 * Frames a vorl's activity or documents page with a label and a link to its chat, and leaves
 * loading and failure to WhenLoaded.
 */
import { ActivityPage } from '../chat/tasks/activity-page.tsx';
import type { VorlView } from '../client/live/use-vorl.ts';
import { vorlHref } from '../kit/routes.ts';
import { SidePage } from '../kit/side-page.tsx';
import { WhenLoaded } from '../kit/when-loaded.tsx';
import { DocumentsPage } from '../settings/vorl/documents.tsx';

/**
 * The keys are also the type of the page prop, so an entry added here is accepted there at once.
 */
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
