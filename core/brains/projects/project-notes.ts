// What the runtime tells a project's brain on the way.

const PREFIX = 'Kelvo runtime note:';

/**
 * ProjectPace sends this when the step count reaches a multiple of maxStepsPerTask, so unlike the
 * two notes below it can come more than once: with 50, at step 50 and again at 100.
 */
export function stretchNote(steps: number): string {
  return `${PREFIX} you've been working on this for ${steps} steps. Don't stop to ask whether to continue, but don't go on for the sake of it either: if you have enough for a useful answer, give it now. If you're going round in circles, change your approach.`;
}

/**
 * The argument is text that durationText has already made, not milliseconds.
 */
export function wrapUpNote(worked: string): string {
  return `${PREFIX} you've been working for ${worked}, which is long enough. Wrap up now: write up what you have found, say clearly what you couldn't confirm, and give it to them. Only take one more step first if the answer would be seriously wrong without it.`;
}

/**
 * The flag picks the ending: true names hand_in as the way to deliver, false says that no tools
 * are left. It has to match what the brain can really call, or the note sends it to a tool that
 * isn't there.
 */
export function timeUpNote(handsIn: boolean, worked: string): string {
  const how = handsIn
    ? 'Use hand_in to hand in the write-up, then reply with a short note to them.'
    : 'You have no tools left: just reply with the write-up.';
  return `${PREFIX} your time is up (${worked}). Write the final answer now from what you have found, saying plainly anything you couldn't confirm. ${how}`;
}

export function saidSinceNote(words: string[]): string {
  const quoted = words.map((text) => `“${text}”`).join(' ');
  return `${PREFIX} since they asked for this, they wrote in the chat: ${quoted} What is about your project counts more than what they said before. Leave alone what is about something else.`;
}

/** One for each time that the work wasn't handed in. */
export const HAND_IN_NOTES = [
  "Before you finish, hand in your work with hand_in: a title, the short version, and the body, which is the finished work itself (the actual list, comparison, plan, draft or answer, laid out with headings, lists and tables, a clear recommendation or next steps, and your sources). Then reply with a short note to them. Don't paste the work into your reply.",
  "You haven't handed in your work yet. Call hand_in now with a title, the short version, and the whole finished work as the body. If a call fails, read what it says and call it again.",
] as const;

export const EMPTY_REPLY_NOTE = 'Your last reply was empty. Write what came of your work.';

export const CUT_OFF_NOTE = 'Your last reply was cut off. Continue from where you stopped.';

export const TOO_LONG_NOTE =
  "Your replies keep getting cut off because they're too long. Make each one shorter: write less in each call (split a long file or document across several calls, or hand in a shorter one), and carry on.";

export const DOCUMENT_CUT_OFF =
  'Your reply was cut off before the document was finished, so nothing was handed in. Call hand_in again with a shorter body: leave out the least important parts.';

/**
 * Only for a call that really did not run: it asks for the same call again, which would repeat the
 * effect of one that had.
 */
export const CALL_CUT_OFF = 'Your reply was cut off, so this call did not run. Re-issue it.';

export const CALL_DECLINED = 'The turn was declined; nothing ran.';
