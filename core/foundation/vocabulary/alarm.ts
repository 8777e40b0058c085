/** A routine whose instructions begin so is an alarm: the rest is what it's for, and no brain is needed. */
export const ALARM = '[alarm] ';
