/** Something wasn't done, and the message is a whole sentence that tells the owner why. */
export class Refusal extends Error {}

/** What went wrong, as a sentence for the owner. What is no refusal never reached the core. */
export const errorText = (
  error: unknown,
  otherwise = "Couldn't reach Kelvo. Try again in a moment.",
): string => (error instanceof Refusal ? error.message : otherwise);
