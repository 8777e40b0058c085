/** Whether this key press belongs to a word still being composed. Safari ends one with keyCode 229 alone. */
export const isComposing = (event: KeyboardEvent): boolean => event.isComposing || event.keyCode === 229;

/** For fields that hold an address, a name to sign in with or a command: the keyboard must not improve them. */
export const AS_TYPED = { autoComplete: 'off', autoCapitalize: 'off', autoCorrect: 'off', spellCheck: false };
