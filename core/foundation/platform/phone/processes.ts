/*
 * Finds no shell and runs nothing: `commandOutputSync` throws at the call, while `runProgram`
 * gives a rejected promise.
 */
import type * as computer from '../computer/processes.ts';

export const commandOutputSync: typeof computer.commandOutputSync = refuse;
export const findBash: typeof computer.findBash = () => null;
export const runProgram: typeof computer.runProgram = async () => refuse();

function refuse(): never {
  throw new Error("Running programs isn't available on the phone.");
}
