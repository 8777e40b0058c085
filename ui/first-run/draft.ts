import type { Look } from '../../core/foundation/vocabulary/look.ts';
import type { Vorl } from '../../core/foundation/vocabulary/records.ts';
import type { Tone } from '../../core/foundation/vocabulary/voices.ts';
import { randomLook } from '../avatar/looks.ts';
import { api } from '../client/requests/api.ts';
import { browserLanguages } from '../kit/device/device-region.ts';
import { deviceTimeZone } from '../kit/words/times.ts';

/** What the owner has told so far. Nothing of it leaves the page before the last step. */
export interface Draft {
  ownerName: string;
  look: Look;
  vorlName: string;
  /** In the order they were picked. */
  topics: string[];
  otherTopics: string;
  tone: Tone;
  instructions: string;
}

export const newDraft = (ownerName: string | null): Draft => ({
  ownerName: ownerName ?? '',
  look: randomLook(),
  vorlName: '',
  topics: [],
  otherTopics: '',
  tone: 'warm',
  instructions: '',
});

/** As many as the core takes. */
export const MOST_RESPONSIBILITIES = 12;

export const responsibilitiesOf = ({ topics, otherTopics }: Draft): string[] => [
  ...topics,
  ...otherTopics
    .split(/[,\n]/)
    .map((topic) => topic.trim())
    .filter(Boolean),
];

/** Makes the vorl, and its owner too when it is the first. */
export async function createFrom(draft: Draft, another: boolean): Promise<Vorl> {
  const fields = {
    vorlName: draft.vorlName.trim() || undefined,
    look: draft.look,
    tone: draft.tone,
    instructions: draft.instructions.trim(),
    responsibilities: responsibilitiesOf(draft),
  };
  if (another) return api.createVorl(fields);
  const { vorl } = await api.onboard({
    ownerName: draft.ownerName.trim(),
    timezone: deviceTimeZone(),
    locale: browserLanguages()[0],
    ...fields,
  });
  return vorl;
}
