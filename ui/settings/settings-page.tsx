/*
 * Builds the settings page from a table of sections. The page makes one `patch` from the live
 * state and hands the same three props to each section, so a new section needs an entry in the
 * table and no other wiring. Entries marked `notOnPhone` are dropped on a phone before they are
 * mounted, so their hooks don't run there. The page also follows the address to a section, which
 * goes by the `id` of an element in the document and not by the keys of the table.
 */
import { type ComponentType, useEffect } from 'react';
import type { LiveVorl } from '../client/live/use-vorl.ts';
import { isPhone } from '../kit/device/platform.ts';
import { Page } from '../kit/pages/page.tsx';
import { useRoute } from '../kit/pages/routes.ts';
import { AccountSection } from './account/account-section.tsx';
import { BrainSection } from './brain/brain-section.tsx';
import {
  CheckInsSection,
  PlayModeSection,
  SoundsSection,
  VorlsTalkSection,
} from './company/company-sections.tsx';
import { DesktopPetSection } from './company/desktop-pet-section.tsx';
import { FamilyRow } from './family/family-row.tsx';
import { FoldersSection } from './folders/folders-section.tsx';
import { HelpSection } from './general/help-section.tsx';
import { RegionSection } from './general/region-section.tsx';
import { WebSearchSection } from './general/web-search-section.tsx';
import { InboxSettings } from './inbox/inbox-settings.tsx';
import { EmailAccountsSection } from './mail/email-accounts-section.tsx';
import { PauseAndDelete } from './personal/pause-and-delete.tsx';
import { PersonalitySection } from './personal/personality-rows.tsx';
import { ProfileCard, Shortcuts } from './personal/profile-card.tsx';
import { ResearchSection } from './personal/research-rows.tsx';
import { ComputerSection, PhonesSection } from './phones/phones-section.tsx';
import type { SectionProps } from './section-props.ts';
import { SavedLogins } from './sign-ins/saved-logins.tsx';
import { SignInsSection } from './sign-ins/sign-ins-section.tsx';
import { SlackSection } from './slack/slack-section.tsx';
import { usePatch } from './use-patch.ts';
import { WhatsAppSection } from './whatsapp/whatsapp-section.tsx';

/** From top to bottom. Each loads what it needs by itself, and draws nothing when it has nothing to offer. */
const SECTIONS: Record<string, { Section: ComponentType<SectionProps>; notOnPhone?: true }> = {
  profile: { Section: ProfileCard },
  shortcuts: { Section: Shortcuts },
  account: { Section: AccountSection, notOnPhone: true },
  computer: { Section: ComputerSection },
  personality: { Section: PersonalitySection },
  checkIns: { Section: CheckInsSection },
  inbox: { Section: InboxSettings, notOnPhone: true },
  vorlsTalk: { Section: VorlsTalkSection },
  playMode: { Section: PlayModeSection },
  desktopPet: { Section: DesktopPetSection },
  sounds: { Section: SoundsSection },
  family: { Section: FamilyRow },
  research: { Section: ResearchSection },
  brain: { Section: BrainSection },
  region: { Section: RegionSection },
  webSearch: { Section: WebSearchSection },
  folders: { Section: FoldersSection, notOnPhone: true },
  email: { Section: EmailAccountsSection, notOnPhone: true },
  whatsapp: { Section: WhatsAppSection, notOnPhone: true },
  phones: { Section: PhonesSection },
  slack: { Section: SlackSection, notOnPhone: true },
  signIns: { Section: SignInsSection, notOnPhone: true },
  savedLogins: { Section: SavedLogins },
  pauseAndDelete: { Section: PauseAndDelete },
  help: { Section: HelpSection },
};

/** All that the owner can set, for this vorl and for the whole of Kelvo. */
export function SettingsPage({ state }: { state: LiveVorl }) {
  const patch = usePatch(state);
  // Its effect runs after React has put this page's first drawing into the document, so elements
  // that the sections draw at once can already be found.
  useScrollToSection();
  // Keys like these keep the order in which they are written, so moving an entry in the table
  // moves its section on the page. The name is also the React key: if it changed between renders,
  // the section would be mounted anew and lose its local state, such as an open dialog.
  return (
    <Page title="Settings">
      {Object.entries(SECTIONS)
        .filter(([, { notOnPhone }]) => !(notOnPhone && isPhone()))
        .map(([name, { Section }]) => (
          <Section key={name} vorl={state.vorl} state={state} patch={patch} />
        ))}
    </Page>
  );
}

/** An address that ends in a section's `id`, like "/brain", leads to that section. */
function useScrollToSection(): void {
  const route = useRoute();
  // Runs again when the route changes, so a link to another section scrolls even while the page
  // stays open. An `id` that isn't in the document at that moment is passed over without an error.
  useEffect(() => {
    if (route.view === 'vorl' && route.extra)
      document.getElementById(route.extra)?.scrollIntoView({ block: 'start' });
  }, [route]);
}
