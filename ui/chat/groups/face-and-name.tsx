import type { Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { Avatar } from '../../avatar/avatar.tsx';

/** What a row says of a vorl that is in a group or could be. */
export function FaceAndName({ vorl: { look, name, status } }: { vorl: Vorl }) {
  const isPaused = status === 'paused';
  return (
    <>
      <Avatar look={look} mood={isPaused ? 'paused' : 'idle'} size={40} title="" still />
      <span className="row-text">
        {name}
        {isPaused && <small>Paused, so it won't answer</small>}
      </span>
    </>
  );
}
