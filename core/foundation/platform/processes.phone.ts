/*
 * Refuses both ways of running a program: the synchronous one throws at once, the asynchronous one
 * rejects.
 */
import type * as computer from './processes.computer.ts';

export const commandOutputSync: typeof computer.commandOutputSync = refuse;
export const runProgram: typeof computer.runProgram = async () => refuse();

function refuse(): never {
  throw new Error("Running programs isn't available on the phone.");
}
