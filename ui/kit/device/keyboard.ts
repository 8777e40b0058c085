/** Whether this key press belongs to a word still being composed. Safari ends one with keyCode 229 alone. */
export const isComposing = (event: KeyboardEvent): boolean => event.isComposing || event.keyCode === 229;
