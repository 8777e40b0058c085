import { bytesToHex, randomBytes } from './crypto.ts';

let lastMillisecond = 0;
let madeInMillisecond = 0;

/**
 * A new record's id, such as `msg_…`. Ids made by one process sort by creation when compared as text,
 * even after the system clock stepped back.
 */
export function newId(prefix: string): string {
  const now = Date.now();
  if (now > lastMillisecond) {
    lastMillisecond = now;
    madeInMillisecond = 0;
  } else {
    madeInMillisecond += 1;
  }
  const time = lastMillisecond.toString(36).padStart(9, '0');
  const counter = madeInMillisecond.toString(36).padStart(4, '0');
  return `${prefix}_${time}${counter}${bytesToHex(randomBytes(4))}`;
}
