/*
 * Gives a vorl a computer by way of the docker command line. Each command or file operation first
 * waits for `#start`, which reuses or makes the container, and then goes through `docker exec`.
 * Callers that come during a start share its promise, and `reset` can abort that start before it
 * removes the container and its volume, which bear the same name.
 */
import { type ProgramOptions, type ProgramOutcome, runProgram } from '#platform/processes';
import { unlessAborted } from '../../foundation/time-limits.ts';
import type { CommandOptions, CommandOutcome, Computer, WorkspaceEntry } from './computer.ts';
import { listFiles, pathInside, type RunScript, readBytes, readFile, writeFile } from './workspace-files.ts';

export interface DockerComputerOptions {
  vorlId: string;
  image: string;
  network: string;
  memory: string;
  cpus: string;
}

const WORKSPACE = '/workspace';
/** The image may have to be downloaded. */
const START_MS = 600_000;
const FILE_TIMEOUT_MS = 60_000;
/** How long after its own time-out we still wait for a script. */
const GRACE_MS = 15_000;

/**
 * Runs "$1", and ends it with all that it started once our end of the input is closed: Docker lets a command run on whose
 * caller was stopped or killed.
 */
const UNTIL_WE_ARE_GONE = `exec 3<&0 </dev/null
set -m
bash -c "$1" 3<&- &
command=$!
{ read -ru 3; kill -KILL -- "-$command"; } 3<&3 >/dev/null 2>&1 &
watch=$!
exec 2>/dev/null
wait "$command"
code=$?
kill -KILL -- "-$watch"
exit "$code"`;

/** A container of a vorl's own, which keeps its files in a volume. */
export class DockerComputer implements Computer {
  readonly kind = 'docker';
  readonly root = WORKSPACE;
  readonly #name: string;
  readonly #settings: string[];
  /**
   * Null means that no start is under way, not that the container is stopped.
   */
  #starting: Promise<void> | null = null;
  /** Ends a start that nobody needs any more. */
  #givenUp = new AbortController();

  constructor({ vorlId, image, network, memory, cpus }: DockerComputerOptions) {
    this.#name = `kelvo-${vorlId}`;
    // The image comes last, since `docker run` takes what follows it as the command. Joined by
    // spaces, the list is also the label, such as "--network none --memory 2g --cpus 2 node:22".
    this.#settings = ['--network', network, '--memory', memory, '--cpus', cpus, image];
  }

  async exec(command: string, { timeoutMs, signal }: CommandOptions): Promise<CommandOutcome> {
    const starting = this.#start();
    // The signal ends this caller's wait alone; the start goes on for the others that share it.
    await (signal ? unlessAborted(signal, starting, () => new Error('Stopped.')) : starting);
    // The second "bash" becomes `$0` and the command `$1`. `set -m` gives it a process group of
    // its own, which the watcher kills as a whole when `read` meets the end of the input.
    // Otherwise the script passes on the command's own exit code.
    return this.#inside(['bash', '-c', UNTIL_WE_ARE_GONE, 'bash', command], {
      keepsInputOpen: true,
      timeoutMs,
      signal,
    });
  }

  async readFile(path: string): Promise<string> {
    return readFile(this.#runScript, pathInside(WORKSPACE, path));
  }

  async readBytes(path: string, limit: number): Promise<Uint8Array> {
    return readBytes(this.#runScript, pathInside(WORKSPACE, path), limit);
  }

  async writeFile(path: string, text: string): Promise<{ path: string; bytes: number }> {
    return writeFile(this.#runScript, pathInside(WORKSPACE, path), text);
  }

  async listFiles(path: string, depth: number): Promise<WorkspaceEntry[]> {
    return listFiles(this.#runScript, pathInside(WORKSPACE, path), depth);
  }

  async reset(): Promise<void> {
    this.#givenUp.abort();
    // A start that is still running could make the container again after its removal. Whether it
    // failed doesn't matter here.
    await this.#starting?.catch(() => undefined);
    // The container goes first, since Docker removes no volume that one still uses. If this fails,
    // the next step fails too and tells why.
    await docker(['rm', '--force', this.#name]);
    const { exitCode, stderr } = await docker(['volume', 'rm', '--force', this.#name]);
    if (exitCode !== 0) throw new Error(`Docker couldn't remove the workspace: ${stderr.trim()}`);
  }

  /**
   * An arrow function, so that it keeps `this` when it is handed on. Inside, `timeout` ends the
   * script after 60 seconds, or 65 if it needs a KILL; our own limit is 75, so the script doesn't
   * outlive the docker client.
   */
  readonly #runScript: RunScript = async (script, args, input) => {
    await this.#start();
    const seconds = String(FILE_TIMEOUT_MS / 1000);
    return this.#inside(['timeout', '--kill-after=5', seconds, 'sh', '-c', script, 'sh', ...args], {
      timeoutMs: FILE_TIMEOUT_MS + GRACE_MS,
      input: input ?? '',
    });
  };

  #inside(command: string[], how: ProgramOptions): Promise<ProgramOutcome> {
    const place = ['--workdir', WORKSPACE, '--env', `HOME=${WORKSPACE}`, this.#name];
    // Without `--interactive`, neither a script's input nor the end of ours would reach the
    // container.
    return docker(['exec', '--interactive', ...place, ...command], how);
  }

  #start(): Promise<void> {
    if (!this.#starting) {
      // An aborted controller stays aborted, so after a `reset` the old one would end the next
      // start at once.
      this.#givenUp = new AbortController();
      this.#starting = this.#startContainer(this.#givenUp.signal).finally(() => {
        // Cleared after failures too, so the next call tries again, and also finds out when the
        // container was stopped meanwhile.
        this.#starting = null;
      });
    }
    return this.#starting;
  }

  /** One that was made with other settings is made anew; what the vorl wrote stays. */
  async #startContainer(signal: AbortSignal): Promise<void> {
    const settings = this.#settings.join(' ');
    const made = await docker(['container', 'inspect', '--format', '{{.Config.Labels.kelvo}}', this.#name]);
    // A missing container gives another exit code and so gets made. `docker start` also succeeds
    // on one that already runs.
    if (made.exitCode === 0 && made.stdout.trim() === settings) {
      if ((await docker(['start', this.#name])).exitCode === 0) return;
    }
    await docker(['rm', '--force', this.#name]);
    const identity = ['--name', this.#name, '--label', `kelvo=${settings}`];
    const place = ['--volume', `${this.#name}:${WORKSPACE}`, '--workdir', WORKSPACE];
    // `--init` puts a small process first in the container, which clears up after ended processes
    // that lost their parent; `sleep` wouldn't.
    const rights = ['--init', '--security-opt', 'no-new-privileges'];
    const { exitCode, stderr } = await docker(
      ['run', '--detach', ...identity, ...place, ...rights, ...this.#settings, 'sleep', 'infinity'],
      { timeoutMs: START_MS, signal },
    );
    if (exitCode !== 0) throw new Error(`Docker couldn't start the workspace: ${stderr.trim()}`);
  }
}

function docker(args: string[], how: Partial<ProgramOptions> = {}): Promise<ProgramOutcome> {
  return runProgram('docker', args, { timeoutMs: FILE_TIMEOUT_MS, ...how });
}
