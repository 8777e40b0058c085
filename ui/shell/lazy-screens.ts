// Screens that the page doesn't need to open, so that it opens at once.

import { lazy } from 'react';

/** Needed soon, so it is on its way from the start. */
const chat = import('../chat/chat-screen.tsx');

/**
 * The import above already runs when this module is evaluated, so the first render waits only for
 * what is left of it. React's lazy wants a default export, which is why the named one is wrapped.
 */
export const ChatScreen = lazy(() => chat.then(({ ChatScreen }) => ({ default: ChatScreen })));

/**
 * Here the import stands inside the function, so loading begins with the first render and its
 * result is kept for later ones. Until then the component suspends, and needs a Suspense boundary
 * above it.
 */
export const CallScreen = lazy(() =>
  import('../chat/voice/call/call-screen.tsx').then(({ CallScreen }) => ({ default: CallScreen })),
);

export const GroupScreen = lazy(() =>
  import('../chat/groups/group-screen.tsx').then(({ GroupScreen }) => ({ default: GroupScreen })),
);

export const NewGroupSheet = lazy(() =>
  import('../chat/groups/new-group-sheet.tsx').then(({ NewGroupSheet }) => ({ default: NewGroupSheet })),
);

export const OnboardingWizard = lazy(() =>
  import('../first-run/wizard.tsx').then(({ OnboardingWizard }) => ({ default: OnboardingWizard })),
);

export const PhoneConnectScreen = lazy(() =>
  import('./phone-connect.tsx').then(({ PhoneConnectScreen }) => ({ default: PhoneConnectScreen })),
);

/**
 * These calls belong at the top of a module: made inside a component, each render would give a new
 * type, and React would mount the screen afresh and lose its state.
 */
export const Gallery = lazy(() =>
  import('../avatar/gallery/gallery.tsx').then(({ Gallery }) => ({ default: Gallery })),
);

export const VorlPage = lazy(() =>
  import('./vorl/vorl-page.tsx').then(({ VorlPage }) => ({ default: VorlPage })),
);

export const OpenedWork = lazy(() =>
  import('./vorl/opened-work.tsx').then(({ OpenedWork }) => ({ default: OpenedWork })),
);

export const BrainFooter = lazy(() =>
  import('./chat-list/brain-footer.tsx').then(({ BrainFooter }) => ({ default: BrainFooter })),
);

export const VillageScreen = lazy(() =>
  import('../village/village-screen.tsx').then(({ VillageScreen }) => ({ default: VillageScreen })),
);

export const PlayChip = lazy(() =>
  import('../village/play/play-chip.tsx').then(({ PlayChip }) => ({ default: PlayChip })),
);

export const PetWindow = lazy(() =>
  import('./desktop/pet-window.tsx').then(({ PetWindow }) => ({ default: PetWindow })),
);

export const QuickWindow = lazy(() =>
  import('./desktop/quick-window.tsx').then(({ QuickWindow }) => ({ default: QuickWindow })),
);

export const ShopPage = lazy(() =>
  import('../village/shop/shop-page.tsx').then(({ ShopPage }) => ({ default: ShopPage })),
);

/**
 * React keeps a failed import too: rendering again throws the same error to the nearest error
 * boundary.
 */
export const FamilyPage = lazy(() =>
  import('../settings/family/page.tsx').then(({ FamilyPage }) => ({ default: FamilyPage })),
);
