/*
 * Runs bash scripts in a workspace, behind a fence if a trial shows that one works here. The first
 * run gathers what the fence needs to know and tries it; later runs reuse that answer and add only
 * their own workspace and reach. Without a working fence, scripts run as plain bash after a
 * warning in the log. Where the fence may explain a failure, a note is added to stderr.
 */
import { realPath } from '#platform/files';
import { type ProgramOutcome, runProgram } from '#platform/processes';
import { operatingSystem, programPath } from '#platform/system';
import type { Logger } from '../foundation/logger.ts';
import type { Reach } from '../foundation/vocabulary/effects.ts';
import { type FencedPlace, FIND_PROGRAMS, FIND_SECRETS, fenceWords } from './fence.ts';

type Fence = Omit<FencedPlace, 'workspace' | 'reach'>;

export interface FencedShellOptions {
  /** Kelvo's data folder, which no command may see but for its own workspace. */
  hidden: string;
  /** Who runs the commands, where the server may choose. */
  user?: { uid: number; gid: number };
  log: Logger;
}

export interface ShellRun {
  workspace: string;
  reach: Reach;
  /** What the script gets as "$1", "$2" and so on. */
  args?: string[];
  input?: string;
  timeoutMs: number;
  signal?: AbortSignal;
}

const TRIAL_MS = 60_000;
const NETWORK_TROUBLE = /network is unreachable|name resolution|could not resolve|getaddrinfo|EAI_AGAIN/i;
const WHY_NO_NETWORK =
  '(This command had no network. One gets it when its own text shows that it needs it, and the owner agrees.)';
const WHY_NO_FILES =
  '(This command had the network, but nothing of this computer except its workspace. One gets more, say a key, when ' +
  'its own text names the path, and the owner agrees.)';

/** Runs the vorls' commands under bash, behind a fence where the system has one that works. */
export class FencedShell {
  readonly #options: FencedShellOptions;
  /**
   * Null until the first run. A promise that gives null means that the trial found no fence, and
   * it isn't repeated.
   */
  #fence: Promise<Fence | null> | null = null;

  constructor(options: FencedShellOptions) {
    this.#options = options;
  }

  get user() {
    return this.#options.user;
  }

  async run(script: string, { workspace, reach, args = [], ...how }: ShellRun): Promise<ProgramOutcome> {
    const folder = await pathBehindLinks(workspace);
    // Nothing is awaited between the check and the assignment, so runs that start together share
    // one trial.
    this.#fence ??= this.#tryFence(folder);
    const fence = await this.#fence;

    const words = fence ? fenceWords({ ...fence, workspace: folder, reach }) : [];
    const outcome = await this.#start([...words, ...bash(script, args)], folder, how);
    // Without a fence nothing was withheld, so there is nothing to explain.
    const why = fence && whatWasMissing(reach, outcome);
    if (why) outcome.stderr += `\n${why}`;
    return outcome;
  }

  async #tryFence(workspace: string): Promise<Fence | null> {
    // Runs unfenced, but with the user and PATH that commands get, since both scripts depend on
    // them. Each line of output is one path: "/a\n/b\n" gives two.
    const find = async (script: string) => {
      const { stdout } = await this.#start(bash(script), workspace, { timeoutMs: TRIAL_MS });
      return stdout.split('\n').filter(Boolean);
    };
    const fence = {
      hidden: await pathBehindLinks(this.#options.hidden),
      programs: await find(FIND_PROGRAMS),
      secrets: await find(FIND_SECRETS),
      resolver: await pathBehindLinks('/etc/resolv.conf'),
    };
    const words = fenceWords({ ...fence, workspace, reach: 'workspace' });
    if (words.length > 0) {
      // Having the program isn't enough: the system may refuse what it asks for, so "true" has to
      // succeed behind the whole fence.
      const trial = await this.#start([...words, 'true'], workspace, { timeoutMs: TRIAL_MS });
      if (trial.exitCode === 0) return fence;
    }
    this.#options.log.warn(
      "Nothing on this computer can fence in the vorls' commands: programs that a vorl writes itself can read and " +
        `change what Kelvo can.${operatingSystem === 'linux' ? ' Bubblewrap (bwrap) would prevent it.' : ''}`,
    );
    return null;
  }

  /** Of Kelvo's own environment, which holds its keys, a command gets nothing but where programs are. */
  #start(
    [program = '', ...args]: string[],
    workspace: string,
    how: Pick<ShellRun, 'input' | 'timeoutMs' | 'signal'>,
  ): Promise<ProgramOutcome> {
    // HOME is the workspace, so "~" in a command means that folder and not the home of the
    // server's user.
    return runProgram(program, args, {
      ...how,
      cwd: workspace,
      env: { PATH: programPath, HOME: workspace, LANG: 'C.UTF-8', TERM: 'dumb' },
      user: this.user,
    });
  }
}

/**
 * With reach "workspace" the error text decides, even at exit code 0, since a script can go on
 * after a failed download. With "network" any failure gets the note: "ls /missing" does, whatever
 * the cause. With "computer" there is none.
 */
function whatWasMissing(reach: Reach, { exitCode, stderr }: ProgramOutcome): string | false {
  if (reach === 'workspace') return NETWORK_TROUBLE.test(stderr) && WHY_NO_NETWORK;
  return reach === 'network' && exitCode !== 0 && WHY_NO_FILES;
}

/** Without start-up files, which a vorl could leave in its workspace. */
function bash(script: string, args: string[] = []): string[] {
  // The second "bash" becomes $0; without it, the first argument would land there and "$1" would
  // hold the second.
  return ['bash', '--noprofile', '--norc', '-c', script, 'bash', ...args];
}

/** Fences know no other. */
async function pathBehindLinks(path: string): Promise<string> {
  // A path that can't be resolved, such as a missing resolv.conf, stays as written.
  return (await realPath(path)) ?? path;
}
