// What a shell command would do, read from its text: it decides whether a vorl may run it unasked. Whatever can't
// be read is for the owner to judge. What a script or program then does itself is not seen here.

import { wordSet } from '../../foundation/text/text.ts';
import type { Reach } from '../../foundation/vocabulary/effects.ts';
import { hasWindowsPath, reachesOutside, withRelativePaths } from './outside-paths.ts';
import { readShellScript, type ShellCommand } from './shell-script.ts';

export interface CommandEffect {
  effect: 'workspace' | 'delete' | 'communicate' | 'install';
  /** Null for a command that stays in the workspace. */
  why: string | null;
  /** What it may have of the computer when it runs. */
  reach: Reach;
  /** Whether it also sees its workspace when it gets something of the rest. */
  keepsWorkspace?: true;
  /** What of the owner's it copies into the workspace or to a server. */
  copies?: string[];
  /** Whether git could push to wherever a file of the workspace says, or what no card shows. */
  pushesBlindly?: true;
  /** Whether it needs more at once than one command gets, such as its workspace and the rest of the computer. */
  lacksWorkspace?: true;
}

const HARMLESS = anEffect('workspace', null, 'workspace');
const USES_NETWORK = anEffect('communicate', 'Reaches out over the network', 'network');
/** Rsync and scp also copy from one folder to another, and need no network then. */
const COPIES_HERE = { ...USES_NETWORK, reach: 'workspace' } satisfies CommandEffect;
const NEEDS_OWN_CONNECTION = { ...USES_NETWORK, reach: 'computer' } satisfies CommandEffect;
const OPENS_APPS = anEffect('communicate', 'Opens or drives other apps');
const OUTSIDE = anEffect('delete', 'Reaches outside its own workspace');
const RISKY = anEffect('delete', 'Could change or break the computer itself');
const INSTALLS_ON_SYSTEM = anEffect('install', 'Installs or fetches software');
const INSTALLS = { ...INSTALLS_ON_SYSTEM, reach: 'network' } satisfies CommandEffect;
const RUNS_DOWNLOADS = anEffect('install', 'Downloads and runs code from the internet', 'network');
const PUBLISHES = { ...USES_NETWORK };

/** Of a script's effects the last of these counts: what an owner can allow for good must not cover for the others. */
const WEAKEST_FIRST = [
  HARMLESS,
  COPIES_HERE,
  USES_NETWORK,
  PUBLISHES,
  NEEDS_OWN_CONNECTION,
  OPENS_APPS,
  OUTSIDE,
  RISKY,
  INSTALLS_ON_SYSTEM,
  INSTALLS,
  RUNS_DOWNLOADS,
];

/** A package brings scripts that no card shows: with these, or any language's manager, no command gets the whole computer. */
const RUN_PACKAGES = [PUBLISHES, INSTALLS, RUNS_DOWNLOADS];

const LANGUAGE_MANAGERS = wordSet(
  'npm pnpm yarn bun pip pip3 pipx uv cargo go gem composer dotnet mvn gradle',
);
const PACKAGE_MANAGERS = new Set([
  ...LANGUAGE_MANAGERS,
  ...wordSet(
    'brew apt apt-get aptitude dnf yum pacman apk snap flatpak winget choco scoop port zypper nix-env',
  ),
]);
/**
 * What lies in the workspace is on no card, so only one of these gets the whole computer beside it: it brings files in, or to another
 * computer. A second one could follow a link that the first has brought. Other options could name a program or a file of settings.
 */
const CARRIERS = wordSet('cp scp rsync');
const LIES_IN_WORKSPACE = /^(?![~/$])(?!.*\.\.)/;
const LIES_ELSEWHERE = /^(?:~?\/|[\w.@-]+:)(?!.*(?:\.\.|[*?[{$].*\/))/;
/** What the shell puts there in its place, such as the name of a file, may be one. */
const COULD_BE_OPTION = /^[*?[{]|\$/;
const GOES_TO_SERVER = /^[\w.@-]+:/;
const PLAIN_OPTION =
  /^-(?:[CPRfipqrvazhnu1-9]+|-(?:archive|compress|delete|exclude|progress|quiet|recursive|verbose)(?:=.*)?)$/;

const INSTALL_VERBS = wordSet('i install add ci link exec x dlx create sync upgrade get');
const PUBLISHING_VERBS = wordSet('publish login');
const CODE_RUNNERS = wordSet('npx bunx pnpx uvx');
const WEB_CLIENTS = wordSet(
  'curl wget http https iwr irm gh aws gcloud az kubectl heroku vercel netlify flyctl',
);
/** These can't use the HTTP proxy that is all of the network for a command with less than the whole computer. */
const OTHER_NETWORK_TOOLS = wordSet(
  'ssh scp sftp ftp rsync nc ncat netcat telnet socat nmap ping traceroute dig nslookup mail sendmail mutt swaks ollama',
);
const GIT_NETWORK_VERBS = wordSet('clone fetch pull push remote submodule');
/** Where to fetch from later */
const NOTES_ADDRESS = /^(?:-C \S+ )?remote(?: -v| (?:add|remove|rename|set-url|get-url)(?: [^-\s]\S*)*)?$/;
const APP_OPENERS = wordSet(
  'open xdg-open start osascript automator shortcuts powershell pwsh cmd wscript cscript mshta rundll32',
);
const SYSTEM_TOOLS = wordSet(
  'sudo su doas runas dd fdisk parted diskutil shutdown reboot halt poweroff kill killall pkill launchctl ' +
    'systemctl crontab schtasks docker podman mkfs',
);
const SHELLS = wordSet('sh bash zsh dash ksh csh');

/** Programs that start the one named after them, each with its options whose value is the next word. */
const COMMAND_WRAPPERS = new Map([
  ['time', 'fo'],
  ['nohup', ''],
  ['nice', 'n'],
  ['env', 'uC'],
  ['command', ''],
  ['builtin', ''],
  ['exec', 'a'],
  ['xargs', 'aEIdLnPs'],
  ['stdbuf', 'ioe'],
  ['timeout', 'ks'],
]);

/** A command that nests more scripts than this wants to be hard to read. */
const MOST_SCRIPTS = 20;

export interface CommandOptions {
  /** The workspace's own folder: paths in it stay inside. */
  root?: string;
  /** True where no path can reach the owner's computer. */
  sandboxed?: boolean;
}

export function commandEffect(
  command: string,
  { root = '', sandboxed = false }: CommandOptions = {},
): CommandEffect {
  const effects = [HARMLESS];
  const commands: ShellCommand[] = [];
  let hasManager = false;
  let pushesBlindly = false;
  const whole = withRelativePaths(command, root);
  const scripts = new Set([whole]);
  // Scripts that are found inside join the set, and so have their turn.
  for (const script of scripts) {
    if (scripts.size > MOST_SCRIPTS) return RISKY;
    if (!sandboxed && hasWindowsPath(script)) effects.push(OUTSIDE);

    for (const found of readShellScript(script)) {
      commands.push(found);
      for (const program of programsOf(found)) {
        effects.push(effectOf(program, found.piped));
        hasManager ||= LANGUAGE_MANAGERS.has(program.name);
        pushesBlindly ||= pushes(program) && !(script === whole && namesItsEnd(found));
        for (const inner of scriptsFor(program, found.input)) scripts.add(inner);
      }
      if (!sandboxed && reachesOutside(found)) effects.push(OUTSIDE);
    }
  }
  const strongest = WEAKEST_FIRST.findLast((effect) => effects.includes(effect)) ?? HARMLESS;
  const runsPackages = hasManager || RUN_PACKAGES.some((effect) => effects.includes(effect));
  if (pushesBlindly) return { ...strongest, pushesBlindly };
  if (strongest.reach !== 'computer') return strongest;
  const isElsewhere = commands.some((command) => command.words[0] === 'cd' && !leadsThere(command));
  if (runsPackages) return { ...strongest, reach: 'network', ...(isElsewhere && { lacksWorkspace: true }) };
  const last = commands.at(-1);
  const copied = last && commands.slice(0, -1).every(leadsThere) ? copiedBy(last) : null;
  if (copied && !last?.words.some((word) => COULD_BE_OPTION.test(word))) {
    const isLocal = last?.words.every((word) => !GOES_TO_SERVER.test(word));
    // Of "/home/sam/photos/*.jpg", it is "/home/sam/photos/".
    const copies = copied
      .filter((path) => /^[~/]/.test(path))
      .map((path) => path.replace(/[^/]*[*?[{].*$/s, ''));
    return { ...strongest, copies, keepsWorkspace: true, ...(isLocal && { reach: 'workspace' }) };
  }
  if (commands.some(({ words }) => words[0] === 'git' && words.includes('push')))
    return { ...strongest, pushesBlindly: true };
  return !isElsewhere && commands.some(needsWorkspace) ? { ...strongest, lacksWorkspace: true } : strongest;
}

function needsWorkspace({ words: [name = '', ...args] }: ShellCommand): boolean {
  const isHere = (path = '') => LIES_IN_WORKSPACE.test(path);
  const words = args.filter((arg) => !arg.startsWith('-'));
  if (name !== 'git') return CARRIERS.has(name) && words.some((path) => !path.includes(':') && isHere(path));
  return args[0] === '-C' ? isHere(args[1]) : args[0] !== 'clone' || isHere(words.slice(2).at(-1));
}

/** What may stand before a command that carries files */
const leadsThere = ({ words: [name = '', ...folders] }: ShellCommand): boolean =>
  /^(?:cd|mkdir)$/.test(name) && folders.every((folder) => LIES_IN_WORKSPACE.test(folder));

const pushes = ({ name, args }: Program): boolean => name === 'git' && verbsOf(args).includes('push');

/** Elsewhere, an address can be what is pushed: a branch may be called so. */
function namesItsEnd({ words: [name, ...args] }: ShellCommand): boolean {
  const [verb, to = ''] = args[0] === '-C' ? args.slice(2) : args;
  return name === 'git' && verb === 'push' && /^(?:\w+:\/\/[^/]+\/|[^/:@]+@[^/:]+:)./.test(to);
}

/** What a command copies that only brings files into the workspace or to a server; null for any other. */
function copiedBy({ words: [name = '', ...args], input }: ShellCommand): string[] | null {
  const options = args.filter(
    (arg, at) => arg.startsWith('-') && !(name === 'rsync' && namesSsh(arg, args[at + 1])),
  );
  if (!CARRIERS.has(name) || input || !options.every((option) => PLAIN_OPTION.test(option))) return null;
  const from = args.filter((arg, at) => !arg.startsWith('-') && !VALUED[name]?.test(args[at - 1] ?? ''));
  const to = from.pop() ?? '';
  if (name !== 'cp' && GOES_TO_SERVER.test(to)) return from;
  return LIES_IN_WORKSPACE.test(to) && from.every((path) => LIES_ELSEWHERE.test(path)) ? from : null;
}

/** Their options whose value is the next word */
const VALUED: Record<string, RegExp> = { scp: /^-[Pi]$/, rsync: /^-\w*e$/ };

/** "rsync -e 'ssh -p 2222'" */
const namesSsh = (option: string, program = ''): boolean =>
  /^-\w*e$/.test(option) && /^ssh(?: -[ip] [\w./~@-]+)*$/.test(program);

interface Program {
  /** As the command names it. */
  path: string;
  name: string;
  args: string[];
}

/** The programs that a command starts: its own, and those that `find` runs on what it finds. */
function programsOf({ words }: ShellCommand): Program[] {
  const own = programIn(words);
  if (own?.name !== 'find') return own ? [own] : [];
  const started = own.args.map((arg, at) =>
    /^-(?:exec|ok)(?:dir)?$/.test(arg) ? programIn(own.args.slice(at + 1)) : null,
  );
  return [own, ...started.filter((program) => program !== null)];
}

/** Passes over assignments and wrappers to the program itself. */
function programIn(words: string[]): Program | null {
  let valuedOptions: string | null = null;
  for (let at = 0; at < words.length; at++) {
    const word = words[at] as string;
    if (/^[a-z_]\w*\+?=/i.test(word)) continue;
    if (valuedOptions !== null && /^(?:-|[\d.]+[smhd]?$)/.test(word)) {
      const takesNext = /^-\w+$/.test(word) && valuedOptions.includes(word.slice(-1));
      if (takesNext) at++;
      continue;
    }
    const name = nameOf(word);
    const wrapper = COMMAND_WRAPPERS.get(name);
    if (wrapper === undefined) return { path: word, name, args: words.slice(at + 1) };
    valuedOptions = wrapper;
  }
  return null;
}

/** "/usr/bin/Python3.12" and "curl.exe" are python3 and curl. */
function nameOf(path: string): string {
  const file = path.split(/[/\\]/).at(-1) ?? '';
  return file.toLowerCase().replace(/\.(?:exe|cmd|bat|com|\d+)$/, '');
}

function effectOf({ path, name, args }: Program, piped: boolean): CommandEffect {
  const does = (verbs: Set<string>) => verbsOf(args).some((verb) => verbs.has(verb));
  const manages = PACKAGE_MANAGERS.has(name);

  if (CODE_RUNNERS.has(name)) return RUNS_DOWNLOADS;
  if (installsWithPython(name, args)) return INSTALLS;
  if (manages && does(INSTALL_VERBS)) return LANGUAGE_MANAGERS.has(name) ? INSTALLS : INSTALLS_ON_SYSTEM;
  if (manages && does(PUBLISHING_VERBS)) return PUBLISHES;
  if (WEB_CLIENTS.has(name)) return USES_NETWORK;
  const isLocal = CARRIERS.has(name) && !args.some((arg) => GOES_TO_SERVER.test(arg));
  if (OTHER_NETWORK_TOOLS.has(name)) return isLocal ? COPIES_HERE : NEEDS_OWN_CONNECTION;
  if (name === 'git' && does(GIT_NETWORK_VERBS) && !NOTES_ADDRESS.test(args.join(' '))) return USES_NETWORK;
  if (APP_OPENERS.has(name)) return OPENS_APPS;
  if (SYSTEM_TOOLS.has(name) || name.startsWith('mkfs.') || changesAccessBelow(name, args)) return RISKY;
  if (isMadeUpLater(path) || (piped && runsWhatItReads(name, args))) return RISKY;
  return HARMLESS;
}

/** The first word that is no option. One behind an option may be its value, so the next counts as well. */
function verbsOf(args: string[]): string[] {
  const isOption = (arg = '') => /^[-+]/.test(arg);
  const last = args.findIndex(
    (arg, at) => !isOption(arg) && !isOption(args[at - 1]) && !PACKAGE_MANAGERS.has(arg),
  );
  const leading = last < 0 ? args : args.slice(0, last + 1);
  return leading.filter((arg) => !isOption(arg)).map((arg) => arg.toLowerCase());
}

function installsWithPython(name: string, args: string[]): boolean {
  return /^python3?$/.test(name) && /(?:^| )-m ?pip3? /.test(args.join(' ')) && args.includes('install');
}

function changesAccessBelow(name: string, args: string[]): boolean {
  return /^ch(?:mod|own|grp)$/.test(name) && args.some((arg) => /^(?:-[a-zA-Z]*R|--recursive$)/.test(arg));
}

/** Which program it is shows only when the command runs; a folder in a variable is fine. */
function isMadeUpLater(path: string): boolean {
  return /[\s$`{]/.test(path.replace(/^\$[^\s/]*\//, ''));
}

function runsWhatItReads(name: string, args: string[]): boolean {
  return SHELLS.has(name) && (args.includes('-s') || scriptsIn(args).length === 0);
}

/** What a shell is told to run, as an argument or as its input. */
function scriptsFor({ name, args }: Program, input: string): string[] {
  if (name === 'eval') return [args.join(' ')];
  return SHELLS.has(name) ? [...scriptsIn(args), input] : [];
}

function scriptsIn(args: string[]): string[] {
  const option = args.findIndex((arg) => /^-(?=[a-zA-Z]+$)[^c]*c/.test(arg));
  const given = args.slice(option + 1).filter((arg) => !arg.startsWith('-'));
  return option < 0 ? given.slice(0, 1) : given;
}

function anEffect(
  effect: CommandEffect['effect'],
  why: string | null,
  reach: Reach = 'computer',
): CommandEffect {
  return { effect, why, reach };
}
