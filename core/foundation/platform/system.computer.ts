import { homedir, tmpdir, totalmem } from 'node:os';
import { delimiter, dirname } from 'node:path';

/** The operating system as the platform names it; "darwin" is macOS. */
export const operatingSystem: string = process.platform;

/** The processor architecture of this process, such as "arm64". */
export const architecture: string = process.arch;

export const memoryBytes = totalmem();

/** Null on a phone, as is the temporary folder. */
export function homeFolder(): string | null {
  return homedir();
}

export function temporaryFolder(): string | null {
  return tmpdir();
}

/** Where programs are found, as PATH tells it; first of all the Node that Kelvo runs on. */
export const programPath = [dirname(process.execPath), process.env.PATH].join(delimiter);

/** Whether programs can be started as another user. */
export const isAdministrator: boolean = process.getuid?.() === 0;
