import type { Look } from '../../core/foundation/vocabulary/look.ts';
import { Avatar } from '../avatar/avatar.tsx';
import type { AvatarMood } from '../avatar/moods.ts';
import './glowing-vorl.css';

interface GlowingVorlProps {
  look: Look;
  mood?: AvatarMood;
  size: number;
  /** What it says in passing; nothing that must be read. */
  says?: string;
}

/** A vorl in the light of its own colour. */
export function GlowingVorl({ look, mood, size, says }: GlowingVorlProps) {
  return (
    <div className="glowing-vorl" style={{ '--glow': look.color }} aria-hidden="true">
      <Avatar look={look} mood={mood} size={size} />
      {says && <span className="glowing-vorl-words">{says}</span>}
    </div>
  );
}
