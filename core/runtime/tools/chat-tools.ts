// What a vorl can do in a chat besides writing.

import { z } from 'zod';
import { defineTool } from './tool.ts';

/**
 * Trimming comes before the length checks, so a bio of blanks alone is refused, and the 280
 * characters are counted without outer spaces.
 */
export const updateProfile = defineTool({
  name: 'update_profile',
  description:
    'Update your own short bio (one or two friendly sentences about who you are and how you help).',
  input: z.object({ bio: z.string().trim().min(1).max(280) }),
  app: 'kelvo',
  effect: 'owner',
  sessions: ['conversation'],
  // The id comes from the context and not from the input, so a vorl can't name another one to
  // change.
  async run({ bio }, { services, vorl }) {
    services.updateVorlProfile(vorl.id, { bio });
    return { content: 'Profile updated.' };
  },
});
