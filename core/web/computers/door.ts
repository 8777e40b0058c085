// How a command gets onto the network from behind its fence: through one door, with the guarded proxy behind it.

import { giveFile, resolvePath } from '#platform/files';
import { operatingSystem, programPath } from '#platform/system';
import { openGuardedProxy } from '../guard/guarded-proxy.ts';
import { gitOverSsh, sshFor } from './git-over-ssh.ts';
import { whyClosed } from './open-sites.ts';

export interface Door {
  /** Where the command finds it, on its own 127.0.0.1. */
  port: number;
  /** Stand between the fence's words and the command's. */
  words: string[];
  /** Tells programs to use it. */
  env: Record<string, string>;
  /** Why connections weren't made. */
  refusals: Set<string>;
  close(): Promise<void>;
}

export interface DoorOptions {
  /** A folder that only this command sees. */
  folder: string;
  allowPrivateNetwork: boolean;
  /** Its text shows where it may go. */
  command: string;
  installs?: boolean;
  user?: { uid: number; gid: number };
}

/** Free, since each command has a network of its own. */
const RELAY_PORT = 3128;

/** On Linux the command's network is its own, so only a socket file leads out of it; a Mac's fence can leave a port open. */
export async function openDoor({
  folder,
  allowPrivateNetwork,
  command,
  installs,
  user,
}: DoorOptions): Promise<Door> {
  const refusals = new Set<string>();
  let callsLeft = MOST_CALLS;
  const socketPath = operatingSystem === 'linux' ? resolvePath(folder, '.door') : undefined;
  const proxy = await openGuardedProxy({
    allowPrivateNetwork,
    socketPath,
    whyClosed: (site) => whyClosed(site, { command, installs }),
    programFor(asked) {
      const words = callsLeft-- > 0 ? sshFor(asked, command) : null;
      if (!words) refusals.add(NAMES_NO_REPOSITORY);
      const onFailure = (stderr: string) => void refusals.add(`ssh: ${stderr}`);
      return words && { words, env: { PATH: programPath }, user, onFailure };
    },
    onRefusal: (sentence) => refusals.add(sentence),
  });
  if (socketPath && user) await giveFile(socketPath, user);

  const port = socketPath ? RELAY_PORT : proxy.port;
  const words = socketPath ? ['bash', '--norc', '-c', START_RELAY, 'bash', RELAY, socketPath] : [];
  const env = { ...proxySettings(port), ...gitOverSsh(port) };
  return { port, words, env, refusals, close: proxy.close };
}

/** Nothing limits what they take of the computer. */
const MOST_CALLS = 20;
const NAMES_NO_REPOSITORY =
  'By SSH, git gets only to a repository whose whole address stands in the command, such as git@github.com:sam/blog.';

function proxySettings(port: number): Record<string, string> {
  const names = 'http_proxy https_proxy HTTP_PROXY HTTPS_PROXY YARN_HTTP_PROXY YARN_HTTPS_PROXY'.split(' ');
  const forJava = ['http', 'https'].map(
    (kind) => `-D${kind}.proxyHost=127.0.0.1 -D${kind}.proxyPort=${port}`,
  );
  return {
    ...Object.fromEntries(names.map((name) => [name, `http://127.0.0.1:${port}`])),
    NODE_USE_ENV_PROXY: '1',
    JAVA_TOOL_OPTIONS: `${forJava.join(' ')} -Daether.connector.http.useSystemProperties=true`,
  };
}

/** The command begins once the relay listens. The relay ends with it, as all does that was started behind the fence. */
const START_RELAY = `read -r < <(exec node -e "$1" "$2" </dev/null) && shift 2 && exec "$@"`;

/**
 * Runs behind the fence, and carries what arrives at a port to the socket file: few programs can speak to a proxy there.
 * It guards nothing. A server that the command itself started is not outside, so a request for it goes straight there.
 */
const RELAY = String.raw`
const net = require('node:net');
const FOR_THIS_COMPUTER = /^(\w+) (?:http:\/\/)?(localhost|127\.0\.0\.1|\[::1\]):(\d{1,5})(\S*) (\S+)\r\n/;

function join(caller, other) {
  caller.on('close', () => other.destroySoon()).pipe(other);
  other.on('error', () => caller.destroy()).pipe(caller);
}

function relay(caller, first) {
  const toDoor = () => {
    caller.unshift(first);
    join(caller, net.connect({ path: process.argv[1], allowHalfOpen: true }));
  };
  const [line, method, host, port, path, version] = FOR_THIS_COMPUTER.exec(first.toString('latin1')) ?? [];
  if (!line || port > 65535) return toDoor();

  const own = net.connect({ host: host.replace(/[[\]]/g, ''), port, allowHalfOpen: true }, () => {
    if (method === 'CONNECT') caller.write('HTTP/1.1 200 Connection Established\r\n\r\n');
    else {
      own.write(method + ' ' + path + ' ' + version + '\r\nConnection: close\r\n', 'latin1');
      own.write(first.subarray(line.length));
    }
    join(caller, own.off('error', toDoor));
  });
  own.on('error', toDoor);
}

net
  .createServer({ allowHalfOpen: true }, (caller) => {
    caller.on('error', () => {}).once('data', (first) => relay(caller.pause(), first));
  })
  .listen(${RELAY_PORT}, '127.0.0.1', () => console.log());
`;
