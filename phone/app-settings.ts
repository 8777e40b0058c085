// What whoever packages the app may want to change.

export const APP_VERSION = '0.5.0';

/** Where the brains are downloaded from. */
export const MODEL_HUB = 'https://huggingface.co';
