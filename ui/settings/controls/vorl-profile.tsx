import type { ReactNode } from 'react';
import type { LiveVorl } from '../../client/live/use-vorl.ts';
import { GlowingVorl } from '../../designer/glowing-vorl.tsx';
import './vorl-profile.css';

interface VorlProfileProps {
  state: LiveVorl;
  size: number;
  /** The name is the page's title, or stands below another. */
  heading: 'h1' | 'h2';
  children: ReactNode;
}

/** Who a vorl is, and below that what can be done with it. */
export function VorlProfile({ state: { vorl, mood }, size, heading: Heading, children }: VorlProfileProps) {
  return (
    <div className="vorl-profile">
      <GlowingVorl look={vorl.look} mood={mood} size={size} />
      <Heading>{vorl.name}</Heading>
      <p className="vorl-profile-handle">@{vorl.handle}</p>
      {vorl.bio && <p className="vorl-profile-bio">{vorl.bio}</p>}
      {children}
    </div>
  );
}
