import {
  fileName,
  listFolder,
  makeFolder,
  makeTemporaryFolder,
  realPath,
  removeFolder,
} from '#platform/files';
import { findBash, type ProgramOptions, type ProgramOutcome, runProgram } from '#platform/processes';
import { codeFolder, operatingSystem, ownersEnvironment, programPath } from '#platform/system';
import { newId } from '../../foundation/identifiers.ts';
import type { Logger } from '../../foundation/logger.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import type { Reach } from '../../foundation/vocabulary/effects.ts';
import { limitCommand, WITHOUT_LIMITS } from './command-limits.ts';
import type { CommandOptions, Hold } from './computer.ts';
import { findCopied } from './copied-files.ts';
import { type Door, openDoor } from './door.ts';
import { FIND_PROGRAMS, FIND_SECRETS, fenceWords } from './fence.ts';
import { type FencedPlace, HOME_PREFIX } from './fenced-place.ts';
import { installsForAll } from './open-sites.ts';
import { FIND_GIT_SETTINGS, FIND_WAYS_OUT, NO_WORKSPACE_PROGRAMS } from './workspace-programs.ts';

/** What is the same for every command. */
type Fence = Pick<FencedPlace, 'hidden' | 'code' | 'programs' | 'secrets'>;

export interface FencedShellOptions {
  /** Kelvo's data folder, which no command may see but for its own workspace. */
  hidden: string;
  /** Whether a command that was given the network gets into private ones too. */
  allowPrivateNetwork: boolean;
  /** Who runs the commands, where the server may choose. */
  user?: { uid: number; gid: number };
  log: Logger;
}

export interface ShellRun extends CommandOptions {
  workspace: string;
  /** Where installed software lies. */
  packages: string;
  reach: Reach;
  hold?: Hold | undefined;
  /** What the script gets as "$1", "$2" and so on. */
  args?: string[];
  input?: string;
}

const TRIAL_MS = 60_000;
/** Folders that every system has: nothing is written there, and Kelvo must start on a full disk too. */
const TRIAL_PLACE: FencedPlace = {
  workspace: '/usr',
  home: '/usr',
  hidden: '/tmp',
  code: codeFolder,
  programs: [],
  secrets: [],
  reach: 'workspace',
};
const NETWORK_TROUBLE = /network is unreachable|name resolution|could not resolve|getaddrinfo|EAI_AGAIN/i;
const NO_FENCE =
  'A script that a vorl writes can do all that Kelvo can, unasked: read your files and keys, use the network, approve ' +
  'its own requests. Nothing on this computer fences commands in.';
const NO_BASH =
  operatingSystem === 'win32'
    ? 'Commands and workspace files need Git for Windows, which brings their shell: install it, then try again.'
    : 'Commands and workspace files need bash: install it, then try again.';
const WHY_NO_NETWORK =
  '(This command had no network. One gets it when its own text shows that it needs it, and the owner agrees.)';
const WHY_NO_MORE =
  '(This command had the network through an HTTP proxy, its workspace and an empty home, nothing else of this computer. ' +
  'One gets more, say a key or ssh, when its own text names it, and the owner agrees; one that runs a ' +
  "language's package manager never does.)";
const WHY_NO_WORKSPACE =
  '(This command had the whole computer, but not your workspace, whose files no card shows. Only cp, scp and rsync get both, without options like -o, if nothing else stands in the command. They change nothing but the workspace then.)';

const WHY_NOT_RUN =
  "(Not run: those settings of git could do more than the owner's card showed. Remove them first, with git config --unset.)";
const WHY_NO_WAY_OUT = '(Not run: this command sees the whole computer. Remove that first.)';
const WHY_NO_SCRIPTS =
  "(npm ran no package's install script. “npm rebuild” does, without the network, if something is missing.)";

/** Runs the vorls' commands under bash, behind a fence where the system has one that works. */
export class FencedShell {
  readonly #options: FencedShellOptions;
  #trial: Promise<boolean> | null = null;
  #fence: Promise<Fence> | null = null;
  /** The last that had a workspace for itself, and all that came after it. */
  readonly #turns = new Map<string, { alone: Promise<void> | undefined; others?: Promise<void> }>();

  constructor(options: FencedShellOptions) {
    this.#options = options;
  }

  get user() {
    return this.#options.user;
  }

  /** Whether commands can be fenced in. It is tried once, and the log tells when they can't. */
  tryFence(): Promise<boolean> {
    this.#trial ??= (async () => {
      const words = fenceWords(TRIAL_PLACE);
      const works = words.length > 0 && (await this.#start([...words, '/bin/sh', '-c', ':'])).exitCode === 0;
      const remedy = operatingSystem === 'linux' ? ' A working bubblewrap (bwrap) would.' : '';
      if (!works) this.#options.log.warn(NO_FENCE + remedy);
      return works;
    })();
    return this.#trial;
  }

  /** Each command gets an empty home: settings that the vorl left there could change what it does. */
  async run(script: string, run: ShellRun): Promise<ProgramOutcome> {
    const workspace = await pathBehindLinks(run.workspace);
    if (run.reach === 'computer' && !run.keepsWorkspace)
      return this.inTurn({ ...run, isAlone: true }, () => this.#runOutside(workspace, script, run));
    // What such a command finds was looked through, so nobody changes it meanwhile.
    const isAlone = run.reach !== 'workspace';
    return this.#withEmptyHome((home) =>
      run.installs && installsForAll(script)
        ? this.#runAt(home, script, { ...run, workspace: home })
        : this.inTurn({ ...run, isAlone }, () => this.#runIn(home, script, { ...run, workspace })),
    );
  }

  /** Of the workspace, it gets a new folder alone. What it leaves there stays: that may be the owner's only copy. */
  async #runOutside(workspace: string, script: string, run: ShellRun): Promise<ProgramOutcome> {
    const home = `${workspace}/${newId('left')}`;
    await makeFolder(home, this.user);
    // Not all films are meant by "rm -r /home/sam/films/$old", and "cat *.txt > /home/sam/list" would only empty that list.
    const careful = `set -u; shopt -s failglob\n${script}`;
    const outcome = await this.#runAt(home, careful, { ...run, workspace: home });
    if ((await listFolder(home)).length === 0) await removeFolder(home);
    else outcome.stderr += `\n(What it left where it began is in your workspace, in ${fileName(home)}.)`;
    return outcome;
  }

  /** Does `work` when it's its turn in the workspace, and if it has to be alone, while no command runs there. */
  async inTurn<Result>(
    { workspace: path, hold, isAlone }: Pick<ShellRun, 'workspace' | 'hold'> & { isAlone: boolean },
    work: () => Promise<Result>,
  ): Promise<Result> {
    const workspace = await pathBehindLinks(path);
    if (!hold) return this.#takeTurn(workspace, isAlone, work);
    hold.begun ??= new Promise((begin) => {
      void this.#takeTurn(workspace, true, () => {
        begin();
        return hold.ended;
      });
    });
    await hold.begun;
    return work();
  }

  #takeTurn<Result>(workspace: string, isAlone: boolean, work: () => Promise<Result>): Promise<Result> {
    const { alone, others } = this.#turns.get(workspace) ?? {};
    const result = Promise.all(isAlone ? [alone, others] : [alone]).then(work);
    // Whatever the commands said would else be kept for as long as Kelvo runs.
    const done = Promise.allSettled([others, result]).then(() => {
      if (this.#turns.get(workspace) === turns) this.#turns.delete(workspace);
    });
    const turns = isAlone ? { alone: done } : { alone, others: done };
    this.#turns.set(workspace, turns);
    return result;
  }

  async #runIn(home: string, script: string, run: ShellRun): Promise<ProgramOutcome> {
    const { workspace, packages, reach, copies = [], signal } = run;
    if (reach === 'workspace') return this.#runAt(home, script, run);
    const place = { workspace, packages, copies, reach: 'workspace' } as const;
    const look = { ...place, args: await findCopied(copies), timeoutMs: TRIAL_MS, signal };
    const [find, why] =
      reach === 'network' ? [FIND_GIT_SETTINGS, WHY_NOT_RUN] : [FIND_WAYS_OUT, WHY_NO_WAY_OUT];
    const found = await this.#runAt(home, find, look);
    if (found.stdout) return notRun(found.stdout + why);
    // A look that was cut off may have found nothing yet.
    return found.exitCode === 0 ? this.#runAt(home, script, run) : found;
  }

  async #runAt(
    home: string,
    script: string,
    { workspace, packages: folder, reach, keepsWorkspace, copies: named, installs, args, ...how }: ShellRun,
  ): Promise<ProgramOutcome> {
    const shell = findBash();
    if (!shell) return notRun(NO_BASH, null);
    const fence = (await this.tryFence()) && (await this.#lookAround());
    const copies = fence && named ? await findCopied(named).catch(errorMessage) : undefined;
    if (typeof copies === 'string') return notRun(copies);
    const door =
      fence && reach === 'network'
        ? await openDoor({ ...this.#options, folder: home, command: script, installs })
        : null;
    const isOwners = reach === 'computer' && !keepsWorkspace;
    const limits = isOwners ? WITHOUT_LIMITS : await limitCommand(workspace, shell);
    // They can start by themselves.
    const getsPackages = installs || (reach === 'workspace' && !copies);
    if (getsPackages) await makeFolder(folder, this.user);
    const packages = getsPackages
      ? { folder: await pathBehindLinks(folder), isOpen: installs === true && workspace === home }
      : undefined;
    try {
      const place = { workspace, home, packages, copies, reach, doorPort: door?.port };
      const fenced = fence ? fenceWords({ ...fence, ...place }) : [];
      const words = [...fenced, ...(door?.words ?? []), ...limits.words, ...bash(script, args, shell)];
      const signal = AbortSignal.any([limits.signal, ...(how.signal ? [how.signal] : [])]);
      const env = {
        HOME: home,
        ...(!isOwners && (reach !== 'workspace' || copies) && NO_WORKSPACE_PROGRAMS),
        ...((copies || isOwners) && ownersEnvironment()),
        ...door?.env,
        ...(packages && packageFolders(packages.folder, workspace)),
        // Some pips would refuse else, though the system's own packages are out of reach.
        ...(fence && packages && { PIP_BREAK_SYSTEM_PACKAGES: '1' }),
      };
      const outcome = await this.#start(words, { ...how, signal, cwd: workspace, env });
      const why =
        limits.metBy(outcome) ||
        (fence && whatWasMissing({ reach, keepsWorkspace }, door, outcome)) ||
        (installs && /\bnpm\b/.test(script) && WHY_NO_SCRIPTS) ||
        (home !== workspace && (await whatGoesWith(home)));
      if (why) outcome.stderr += `\n${why}`;
      return outcome;
    } finally {
      limits.release();
      await door?.close();
    }
  }

  #lookAround(): Promise<Fence> {
    const find = async (script: string) =>
      (await this.#start(bash(script))).stdout.split('\n').filter(Boolean);
    this.#fence ??= (async () => ({
      hidden: await pathBehindLinks(this.#options.hidden),
      code: (await this.#start(bash('cd "$1"', [codeFolder]))).exitCode === 1 ? null : codeFolder,
      programs: await find(FIND_PROGRAMS),
      secrets: await find(FIND_SECRETS),
    }))();
    return this.#fence;
  }

  async #withEmptyHome<Result>(work: (home: string) => Promise<Result>): Promise<Result> {
    const home = await makeTemporaryFolder(HOME_PREFIX, this.user);
    try {
      return await work(home);
    } finally {
      await removeFolder(home).catch((error) =>
        this.#options.log.warn("couldn't remove a command's home", { error: errorMessage(error) }),
      );
    }
  }

  /** Of Kelvo's own environment, which holds its keys, a command gets nothing but where programs are. */
  #start([program = '', ...args]: string[], how: Partial<ProgramOptions> = {}): Promise<ProgramOutcome> {
    return runProgram(program, args, {
      timeoutMs: TRIAL_MS,
      cwd: '/',
      ...how,
      env: { PATH: programPath, LANG: 'C.UTF-8', TERM: 'dumb', ...how.env },
      user: this.user,
    });
  }
}

const notRun = (stderr: string, exitCode: number | null = 1): ProgramOutcome => ({
  exitCode,
  stdout: '',
  stderr,
  timedOut: false,
});

/** Where package managers keep what they would put into a home: what any project may use, or this one alone. */
function packageFolders(folder: string, workspace: string): Record<string, string> {
  return {
    PYTHONUSERBASE: folder,
    PIPX_HOME: `${folder}/pipx`,
    PIPX_BIN_DIR: `${folder}/bin`,
    GEM_HOME: `${folder}/gems`,
    CARGO_HOME: `${workspace}/.cargo-home`,
    GOPATH: `${workspace}/.go`,
    NUGET_PACKAGES: `${workspace}/.nuget`,
  };
}

function whatWasMissing(
  { reach, keepsWorkspace }: Pick<ShellRun, 'reach' | 'keepsWorkspace'>,
  door: Door | null,
  { exitCode, stderr }: ProgramOutcome,
): string | false {
  if (reach === 'workspace' && NETWORK_TROUBLE.test(stderr)) return WHY_NO_NETWORK;
  if (door?.refusals.size) return `(${[...door.refusals].join(' ')})`;
  if (reach === 'workspace') return false;
  if (exitCode === 0) return false;
  if (reach === 'network') return WHY_NO_MORE;
  return !keepsWorkspace && WHY_NO_WORKSPACE;
}

async function whatGoesWith(home: string): Promise<string | false> {
  const names = (await listFolder(home)).map(({ name }) => name).filter((name) => !name.startsWith('.'));
  return (
    names.length > 0 &&
    `(Each command has a home of its own, and this one is gone with: ${names.join(', ')}. Keep files in your workspace.)`
  );
}

/** Without start-up files, which a vorl could leave in its workspace. */
function bash(script: string, args: string[] = [], program = 'bash'): string[] {
  return [program, '--noprofile', '--norc', '-c', script, 'bash', ...args];
}

/** Fences know no other. */
async function pathBehindLinks(path: string): Promise<string> {
  return (await realPath(path)) ?? path;
}
