// What whoever packages the app may want to change.

/** The app's own number: its details show it, and a guardian is told. */
export const APP_VERSION = '0.5.0';

/** Where the brains are downloaded from. */
export const MODEL_HUB = 'https://huggingface.co';

/** Where the invitations of a guardian's phone wait. Until one is named, they reach nobody. */
export const FAMILY_RELAY: string | undefined = undefined;
