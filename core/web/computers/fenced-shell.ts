import {
  giveFile,
  isWithin,
  makeFolder,
  makeTemporaryFolder,
  realPath,
  removeFolder,
  resolvePath,
  writeFile,
} from '#platform/files';
import { findBash, type ProgramOptions, type ProgramOutcome, runProgram } from '#platform/processes';
import { codeFolder, operatingSystem, programPath } from '#platform/system';
import type { Logger } from '../../foundation/logger.ts';
import { whereItLeads } from '../../foundation/paths.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import type { Reach } from '../../foundation/vocabulary/effects.ts';
import { limitCommand } from './command-limits.ts';
import type { CommandOptions } from './computer.ts';
import { type Door, openDoor } from './door.ts';
import { type FencedPlace, FIND_PROGRAMS, FIND_SECRETS, fenceWords, HOME_PREFIX } from './fence.ts';
import { FIND_GIT_SETTINGS, NO_WORKSPACE_PROGRAMS, PYTHON_START } from './workspace-programs.ts';

/** What is the same for every command. */
type Fence = Pick<FencedPlace, 'hidden' | 'pythonStart' | 'code' | 'programs' | 'secrets'>;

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
  reach: Reach;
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
  '(This command had the whole computer, but not your workspace, whose files no card shows. Only git gets both, and what copies files into it or to a server.)';

const WHY_NOT_RUN =
  "(Not run: those settings of git could do more than the owner's card showed. Remove them first, with git config --unset.)";
const WHY_NO_SCRIPTS =
  "(npm ran no package's install script. “npm rebuild” does, without the network, if something is missing.)";

/** Runs the vorls' commands under bash, behind a fence where the system has one that works. */
export class FencedShell {
  readonly #options: FencedShellOptions;
  #trial: Promise<boolean> | null = null;
  #fence: Promise<Fence> | null = null;
  /** The last that had a workspace for itself, and all that came after it. */
  readonly #turns = new Map<string, Record<'alone' | 'others', Promise<unknown> | null>>();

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

  /** A command with more than its workspace gets an empty home: settings that the vorl left could change what it does. */
  async run(script: string, run: ShellRun): Promise<ProgramOutcome> {
    const workspace = await pathBehindLinks(run.workspace);
    if (run.reach === 'computer' && !run.keepsWorkspace)
      return this.#withEmptyHome((home) => this.#runAt(home, script, { ...run, workspace: home }));
    return this.#inTurn(workspace, run.reach, () => this.#runIn(workspace, script, run));
  }

  /** What a command with the whole computer finds in its workspace was looked through, so nobody changes it meanwhile. */
  #inTurn<Result>(workspace: string, reach: Reach, work: () => Promise<Result>): Promise<Result> {
    const { alone, others } = this.#turns.get(workspace) ?? { alone: null, others: null };
    const isAlone = reach === 'computer';
    const result = Promise.allSettled(isAlone ? [alone, others] : [alone]).then(work);
    const turns = isAlone
      ? { alone: result, others: null }
      : { alone, others: Promise.allSettled([others, result]) };
    this.#turns.set(workspace, turns);
    return result;
  }

  async #runIn(workspace: string, script: string, run: ShellRun): Promise<ProgramOutcome> {
    const runAt = (home: string) => this.#runAt(home, script, { ...run, workspace });
    if (run.reach === 'workspace') return runAt(workspace);
    const look = { workspace, reach: 'workspace', timeoutMs: TRIAL_MS, signal: run.signal } as const;
    const found = await this.#runAt(workspace, FIND_GIT_SETTINGS, look);
    if (found.timedOut) return found;
    if (found.stdout) return { exitCode: 1, stdout: '', stderr: found.stdout + WHY_NOT_RUN, timedOut: false };
    const out = run.reach === 'computer' && (await this.#linkOut(workspace, look));
    if (out)
      return {
        exitCode: 1,
        stdout: '',
        stderr: `(Not run: ${out} leads out of the workspace.)`,
        timedOut: false,
      };
    return this.#withEmptyHome(runAt);
  }

  /** A link in the workspace through which files could be copied to or from anywhere; the system's own programs are fine. */
  async #linkOut(workspace: string, look: ShellRun): Promise<string | undefined> {
    const { stdout } = await this.#runAt(workspace, 'find . -type l', look);
    for (const link of stdout.split('\n').filter(Boolean)) {
      const end = await whereItLeads(resolvePath(workspace, link));
      if (!end || !(isWithin(end, workspace) || /^\/(?:usr|bin|lib|opt|nix)\//.test(end))) return link;
    }
    return undefined;
  }

  async #runAt(
    home: string,
    script: string,
    { workspace, reach, keepsWorkspace, installs, began, args, ...how }: ShellRun,
  ): Promise<ProgramOutcome> {
    const shell = findBash();
    if (!shell) return { exitCode: null, stdout: '', stderr: NO_BASH, timedOut: false };
    const fence = (await this.tryFence()) && (await this.#lookAround());
    const door =
      fence && reach === 'network'
        ? await openDoor({ ...this.#options, folder: home, command: script, installs })
        : null;
    const limits = await limitCommand(workspace, shell);
    const packages =
      installs || reach === 'workspace'
        ? { folder: packagesOf(workspace), isOpen: installs ?? false }
        : undefined;
    if (packages) await makeFolder(packages.folder, this.user);
    try {
      const place = { workspace, home, packages, reach, doorPort: door?.port };
      const fenced = fence ? fenceWords({ ...fence, ...place }) : [];
      const words = [...fenced, ...(door?.words ?? []), ...limits.words, ...bash(script, args, shell)];
      const signal = AbortSignal.any([limits.signal, ...(how.signal ? [how.signal] : [])]);
      const env = {
        HOME: home,
        ...(reach !== 'workspace' && NO_WORKSPACE_PROGRAMS),
        ...door?.env,
        ...(fence && reach !== 'computer' && { PYTHONPATH: fence.pythonStart }),
        ...(began && { PROJECT_BEGAN: String(Date.parse(began) / 1000), PROJECT_WORKSPACE: workspace }),
        ...(packages && { PYTHONUSERBASE: packages.folder }),
        ...(installs && packageFolders(workspace)),
      };
      const outcome = await this.#start(words, { ...how, signal, cwd: workspace, env });
      const why =
        limits.metBy(outcome) ||
        (fence && whatWasMissing({ reach, keepsWorkspace }, door, outcome)) ||
        (installs && /\bnpm\b/.test(script) && WHY_NO_SCRIPTS);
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
      pythonStart: await this.#writePythonStart(),
      code: (await this.#start(bash('cd "$1"', [codeFolder]))).exitCode === 1 ? null : codeFolder,
      programs: await find(FIND_PROGRAMS),
      secrets: await find(FIND_SECRETS),
    }))();
    return this.#fence;
  }

  async #writePythonStart(): Promise<string> {
    const folder = resolvePath(await pathBehindLinks(this.#options.hidden), 'starts');
    await makeFolder(folder, this.user);
    const file = resolvePath(folder, 'sitecustomize.py');
    await writeFile(file, PYTHON_START);
    if (this.user) await giveFile(file, this.user);
    return folder;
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

/** Beside the workspace, where no other command can change it. */
export const packagesOf = (workspace: string): string => `${workspace}-packages`;

/** What a package manager would keep in its home goes where later commands look for it: their home is the workspace. */
function packageFolders(workspace: string): Record<string, string> {
  return {
    XDG_CACHE_HOME: `${workspace}/.cache`,
    XDG_DATA_HOME: `${workspace}/.local/share`,
    PIPX_BIN_DIR: `${workspace}/.local/bin`,
    npm_config_cache: `${workspace}/.npm`,
    CARGO_HOME: `${workspace}/.cargo`,
    GOPATH: `${workspace}/go`,
    NUGET_PACKAGES: `${workspace}/.nuget/packages`,
  };
}

function whatWasMissing(
  { reach, keepsWorkspace }: Pick<ShellRun, 'reach' | 'keepsWorkspace'>,
  door: Door | null,
  { exitCode, stderr }: ProgramOutcome,
): string | false {
  if (reach === 'workspace') return NETWORK_TROUBLE.test(stderr) && WHY_NO_NETWORK;
  if (door?.refusals.size) return `(${[...door.refusals].join(' ')})`;
  if (exitCode === 0) return false;
  if (reach === 'network') return WHY_NO_MORE;
  return !keepsWorkspace && WHY_NO_WORKSPACE;
}

/** Without start-up files, which a vorl could leave in its workspace. */
function bash(script: string, args: string[] = [], program = 'bash'): string[] {
  return [program, '--noprofile', '--norc', '-c', script, 'bash', ...args];
}

/** Fences know no other. */
async function pathBehindLinks(path: string): Promise<string> {
  return (await realPath(path)) ?? path;
}
