/*
 * Draws the top of the settings: the vorl's profile with a button that opens its appearance
 * dialog, and links that stand in an element of class `mobile-only`. Whether the dialog is open is
 * local to the card, while changes to the vorl leave through the `patch` that the page hands down.
 */
import { useState } from 'react';
import { isPhone } from '../../kit/device/platform.ts';
import { vorlHref } from '../../kit/pages/routes.ts';
import { LinkRow } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';
import { VorlProfile } from '../controls/vorl-profile.tsx';
import type { SectionProps } from '../section-props.ts';
import { AppearanceDialog } from './appearance-dialog.tsx';
import './personal.css';

export function ProfileCard({ vorl, state, patch }: SectionProps) {
  const [isEditing, setIsEditing] = useState(false);
  return (
    <div className="group">
      <VorlProfile state={state} size={112} heading="h2">
        <button type="button" className="button" onClick={() => setIsEditing(true)}>
          Edit appearance
        </button>
      </VorlProfile>
      {isEditing && <AppearanceDialog vorl={vorl} patch={patch} onClose={() => setIsEditing(false)} />}
    </div>
  );
}

/** In a narrow window, the pages that are most often wanted from here. */
export function Shortcuts({ vorl }: SectionProps) {
  // On a phone the Apps link is left out, so there the section holds the Memory link alone.
  return (
    <div className="mobile-only">
      <Section>
        {!isPhone() && <LinkRow icon="grid" tint="indigo" title="Apps" href={vorlHref(vorl.id, 'apps')} />}
        <LinkRow icon="memory" tint="teal" title="Memory" href={vorlHref(vorl.id, 'memory')} />
      </Section>
    </div>
  );
}
