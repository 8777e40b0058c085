// What an alarm says when it goes off.

import { alarmsAskedFor } from '../../brains/replies/alarm-requests.ts';
import { lacksPasted, withoutPasted } from '../../foundation/text/pasted.ts';
import { capitalized, collapseSpaces } from '../../foundation/text/text.ts';
import { alarmLabel, isAlarm } from '../../foundation/vocabulary/alarm.ts';
import { tellsStrange } from '../../tools/payees-read.ts';
import { isNameFor, saysOnlyWhen } from '../../tools/policy/alarm-names.ts';
import { talkBefore, wordsBefore, writtenFor } from '../../tools/policy/owner-order.ts';
import { pointsBack, withoutCourtesies } from '../../tools/policy/requests.ts';
import { PLURALS, REMINDS_OF } from '../../tools/policy/routine-words.ts';
import { justSet } from '../../tools/policy/said-before.ts';
import { isOtherTime, tellingWords } from '../../tools/policy/telling-words.ts';
import { agreedTo } from '../../tools/policy/yes.ts';
import type { ToolContext } from '../../tools/tool.ts';
import type { RuntimeServices } from './runtime-services.ts';
import { wordsSaid } from './times-meant.ts';

/** It is read as the vorl's own word, each time that it goes off. So it is a piece of what the owner typed, or else all of that. */
export function labelOf(label: string, context: ToolContext<RuntimeServices>): string {
  if (label && context.approved) return label;
  const said = wishBehind(context);
  const own = withoutPasted(said);
  // "Text mum that I'm late, and remind me at 3 to call Tom"
  const starts = alarmsAskedFor(own).map(({ words }) => own.indexOf(words.split(' ', 3).join(' ')));
  const wishes = starts.map((start, at) => own.slice(start, starts[at + 1]));
  if ([own, ...wishes].some((wish) => isNameFor(label, wish))) return capitalized(label);
  const isFound = label !== '' && label.length <= LONGEST_FOUND && SEVERAL.test(wordsSaid(context));
  // By then, nobody knows any more who wrote it.
  if (isFound && !tellsStrange(context.services.store, label, context)) return `From what I read: ${label}`;
  const name = withoutCourtesies(said);
  return ONLY_WAKES.test(name) && saysOnlyWhen(name) ? 'Wake up' : capitalized(name);
}
/** "Wake me at 7 tomorrow" */
const ONLY_WAKES = /\bwake me\b(?!.* (?:to|and|for) )/i;

/** "Remind me to pay it", "No, at 9" and "Yes" say nothing without what was said before. */
function wishBehind({ services: { store }, ownerMessage, task }: ToolContext<RuntimeServices>): string {
  const said = collapseSpaces(writtenFor({ ownerMessage, task }));
  if (!ownerMessage) return said;
  const moved = isOtherTime(said) && justSet(store, ownerMessage);
  if (moved && isAlarm(moved)) return alarmLabel(moved).replace(OLD_TIME, '');
  const talk = talkBefore(store, ownerMessage).flatMap(({ role, text }) => (role === 'owner' ? text : []));
  const asked = isOtherTime(said) ? talk.findLastIndex((text) => alarmsAskedFor(text).length > 0) : -1;
  const [before = '', ...since] = talk.slice(asked);
  const offer = agreedTo(said, wordsBefore(store, ownerMessage));
  const isPart =
    offer !== '' ||
    isOtherTime(said) ||
    (pointsBack(said) && tellingWords(said).length < 3) ||
    (REMINDS_OF.test(said) && saysOnlyWhen(said));
  if (!isPart || !before || lacksPasted(before)) return offer || said;
  return [before, ...since.filter(isOtherTime), offer || said].join(' – ');
}

/** "Wake me at 7" isn't what rings at 8. */
const OLD_TIME = / (?:at|for|um|auf|à|a las|às|para as) \d[\d:.h]*(?: ?[ap]m| uhr)?(?=\W*$| to )/i;

/** "Set reminders for all the deadlines in that letter": what they are for stands only there. */
const SEVERAL = new RegExp(`(?<!\\p{L})(?:${PLURALS}|promemoria)(?!\\p{L})`, 'iu');
const LONGEST_FOUND = 40;
