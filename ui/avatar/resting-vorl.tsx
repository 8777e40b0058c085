import { Avatar } from './avatar.tsx';
import { RESTING_LOOK } from './looks.ts';

/** Sleeps where there is nothing to show. */
export const RestingVorl = () => <Avatar look={RESTING_LOOK} mood="paused" size={120} title="" />;
