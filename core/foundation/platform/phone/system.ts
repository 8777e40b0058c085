/*
 * Answers for the phone what the computer's system module answers, with fixed values that touch no
 * platform API. Each export takes its type from that module, and since the import is type-only,
 * nothing of Node loads with it.
 */
import type * as computer from '../computer/system.ts';

export const operatingSystem: typeof computer.operatingSystem = 'phone';
export const architecture: typeof computer.architecture = 'unknown';
export const memoryBytes: typeof computer.memoryBytes = 0;

export const freeMemoryBytes: typeof computer.freeMemoryBytes = () => 0;
export const homeFolder: typeof computer.homeFolder = () => null;
export const ownersEnvironment: typeof computer.ownersEnvironment = () => ({});
export const temporaryFolder: typeof computer.temporaryFolder = () => null;
export const programPath: typeof computer.programPath = '';
export const codeFolder: typeof computer.codeFolder = '';
export const isAdministrator: typeof computer.isAdministrator = false;
