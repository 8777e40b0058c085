// What a command may take of this computer. Ordinary work never gets there; a runaway one leaves room for everybody else.

import { freeBytes } from '#platform/files';
import type { ProgramOutcome } from '#platform/processes';
import { freeMemoryBytes, memoryBytes } from '#platform/system';

const MB = 2 ** 20;
/** For each process of the command. */
const MEMORY = Math.max(2048 * MB, memoryBytes / 2);
const MOST_PROCESSES = 4096;
const FREE_DISK = 1024 * MB;
const FREE_MEMORY = 512 * MB;
/** Files in memory count for no limit, and grow by gigabytes in a second. */
const LOOK_EVERY_MS = 100;

/** How programs tell that they got no more memory, no further process, or no larger file. */
const SIGNS =
  /cannot allocate memory|out of memory|allocation failed|memoryerror|bad_alloc|resource temporarily unavailable|file size limit|file too large/i;
/** Exit codes of a program that was killed for its memory, or for the size of its file. */
const KILLED = [128 + 9, 128 + 25];
const MAY_HAVE_MET_ONE =
  `(It may have met a limit: a command gets ${Math.round(MEMORY / 2 ** 30)} GB of memory, ` +
  `${MOST_PROCESSES} processes at a time, and the disk but for its last gigabyte.)`;
const DISK_NEARLY_FULL = '(It was stopped: the disk was nearly full. Delete what you no longer need.)';
const MEMORY_NEARLY_FULL = '(It was stopped: the memory was nearly full.)';

export interface CommandLimits {
  /** Start the command with its limits set. Short of memory, the system ends it before anything else. */
  words: string[];
  /** Aborted when the disk or the memory is nearly full. */
  signal: AbortSignal;
  /** What to tell of a command that met a limit. */
  metBy(outcome: ProgramOutcome): string | false;
  release(): void;
}

/** For what its owner might have typed. */
export const WITHOUT_LIMITS: CommandLimits = {
  words: [],
  signal: new AbortController().signal,
  metBy: () => false,
  release() {},
};

/** Limits for one command that works in a folder; they hold until they are released. */
export async function limitCommand(folder: string, shell: string): Promise<CommandLimits> {
  const free = await freeBytes(folder);
  // On a disk that is nearly full already, half of the rest is the command's.
  const kept = Math.min(FREE_DISK, free / 2);
  const keptMemory = Math.min(FREE_MEMORY, freeMemoryBytes() / 2);
  const full = new AbortController();
  const look = (left: number) => {
    if (left < kept) full.abort(DISK_NEARLY_FULL);
    // Some of what a program holds counts for none of its limits.
    if (freeMemoryBytes() < keptMemory) full.abort(MEMORY_NEARLY_FULL);
  };
  // A command may remove its own folder, and then there is nothing to look at.
  const looking = setInterval(() => freeBytes(folder).then(look, () => {}), LOOK_EVERY_MS);

  const kilobytes = (bytes: number) => Math.floor(bytes / 1024);
  const limits = [`-d ${kilobytes(MEMORY)}`, `-u ${MOST_PROCESSES}`, `-f ${kilobytes(free - kept)}`];
  const set = limits.map((limit) => `ulimit ${limit};`).join(' ');
  const script = `{ ${set} echo 1000 > /proc/self/oom_score_adj; } 2>/dev/null; exec "$@"`;
  return {
    words: [shell, '--noprofile', '--norc', '-c', script, 'bash'],
    signal: full.signal,
    metBy({ exitCode, stderr }) {
      if (full.signal.aborted) return String(full.signal.reason);
      if (!exitCode) return false;
      return (KILLED.includes(exitCode) || SIGNS.test(stderr)) && MAY_HAVE_MET_ONE;
    },
    release: () => clearInterval(looking),
  };
}
