import type { Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { accentStyle } from '../../avatar/accent-theme.ts';
import { Avatar } from '../../avatar/avatar.tsx';
import './author.css';

interface AuthorProps {
  vorl: Vorl;
  /** What it is called in the group. */
  name: string;
  /** Whether it begins to speak with this message, and whether it ends. */
  begins: boolean;
  ends: boolean;
}

/** Who said something in a group: its name above the first of several messages, its face beside the last. */
export function Author({ vorl, name, begins, ends }: AuthorProps) {
  return (
    <>
      {begins && (
        // A screen reader hears the name with each message.
        <p className="author-name has-accent" style={accentStyle(vorl.look.color)} aria-hidden="true">
          {name}
        </p>
      )}
      {ends && <Avatar className="author-face" look={vorl.look} size={32} title="" still />}
    </>
  );
}
