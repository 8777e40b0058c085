/*
 * Puts one of a vorl's side pages into a common frame with a label and a way back. The section
 * from the address picks the component in PAGES, WhenLoaded stands around it for the vorl's state,
 * and Suspense covers the pages whose code is fetched on first use.
 */
import { type ComponentType, lazy, Suspense } from 'react';
import { ActivityPage } from '../../chat/tasks/activity-page.tsx';
import type { LiveVorl } from '../../client/live/use-vorl.ts';
import { type VorlPageSection, vorlHref } from '../../kit/pages/routes.ts';
import { SidePage } from '../../kit/pages/side-page.tsx';
import { Loading } from '../../kit/states/loading.tsx';
import { WhenLoaded } from '../../kit/states/when-loaded.tsx';
import { DocumentsPage } from '../../settings/vorl/documents-page.tsx';
import { VorlInfoPage } from '../../settings/vorl/info-page.tsx';
import { MemoryPage } from '../../settings/vorl/memory/memory-page.tsx';
import { RoutinesPage } from '../../settings/vorl/routines/routines-page.tsx';
import { RulesPage } from '../../settings/vorl/rules/rules-page.tsx';

/**
 * React's lazy wants a module with a default export, so the named one is wrapped as such.
 */
const SettingsPage = lazy(() =>
  import('../../settings/settings-page.tsx').then(({ SettingsPage }) => ({ default: SettingsPage })),
);

const AppsPage = lazy(() =>
  import('../../settings/vorl/apps/apps-page.tsx').then(({ AppsPage }) => ({ default: AppsPage })),
);

/**
 * The Record type demands an entry for every section, so a new one without a page doesn't compile.
 */
const PAGES: Record<VorlPageSection, ComponentType<{ state: LiveVorl }>> = {
  info: VorlInfoPage,
  activity: ActivityPage,
  documents: DocumentsPage,
  routines: RoutinesPage,
  apps: AppsPage,
  memory: MemoryPage,
  rules: RulesPage,
  settings: SettingsPage,
};

export function VorlPage({ page, state }: { page: VorlPageSection; state: LiveVorl }) {
  const { vorl } = state;
  const Page = PAGES[page];
  // The way back goes up one level: from rules to info, and from info to the chat.
  const back =
    Page === VorlInfoPage
      ? { href: vorlHref(vorl.id), name: 'Chat' }
      : { href: vorlHref(vorl.id, 'info'), name: vorl.name };
  // The key mounts the frame anew for each section, so nothing of one page carries over to the
  // next.
  return (
    <SidePage key={page} label={`${vorl.name}'s ${page}`} back={back}>
      <WhenLoaded {...state} trouble="This page didn't load">
        <Suspense fallback={<Loading />}>
          <Page state={state} />
        </Suspense>
      </WhenLoaded>
    </SidePage>
  );
}
