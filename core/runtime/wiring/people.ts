// The owner and their vorls, from the first hello to the last goodbye.

import { Owners } from '../people/owners.ts';
import { Reactions } from '../people/reactions.ts';
import { Reminders } from '../people/reminders.ts';
import { Suggestions } from '../people/suggestions.ts';
import { VorlRemoval } from '../people/vorl-removal.ts';
import { Vorls } from '../people/vorls.ts';
import type { Devices } from './devices.ts';
import type { Ground } from './ground.ts';
import type { Thinking } from './thinking.ts';
import type { Work } from './work.ts';

export function buildPeople(
  ground: Ground,
  { family, play, shop }: Devices,
  { learning }: Thinking,
  { projects }: Work,
) {
  // Vorls come before Owners, which is handed them.
  const vorls = new Vorls({ ...ground, projects, family, play, shop });
  const owners = new Owners({ ...ground, vorls });
  // Runs while the runtime is still being put together, so nothing that it leads to may call
  // `later()`.
  owners.fillRegions();
  const suggestions = new Suggestions({ ...ground, learning, projects });
  const reactions = new Reactions({ ...ground, learning });
  const reminders = new Reminders({ ...ground, family });
  // Gets the ground alone, so it has to reach the services it isn't handed, such as groups and
  // projects, through `later`.
  const removal = new VorlRemoval(ground);

  // Of the six services built here, removal is the one that joins the shared services; the others
  // are just returned.
  ground.services.join(removal);
  return { vorls, owners, suggestions, reactions, reminders, removal };
}
