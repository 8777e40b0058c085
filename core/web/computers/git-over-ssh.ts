// Git behind a fence reaches a repository by SSH, with its owner's own keys, though it sees neither these nor the rest of the computer.

import { FOR_PROGRAM } from '#platform/forward-proxy';

/** The way there, for a door at this port. */
export const gitOverSsh = (port: number): Record<string, string> => ({
  GIT_SSH_COMMAND: 'node -e "$ASK_FOR_SSH" --',
  GIT_SSH_VARIANT: 'ssh',
  ASK_FOR_SSH: `
const words = Buffer.from(process.argv.slice(1).join(' ')).toString('base64');
const asked = require('node:http').request({ port: ${port}, host: '127.0.0.1', method: 'CONNECT', path: 'ssh.invalid:22', agent: false, headers: { '${FOR_PROGRAM}': words } });
asked.on('error', () => process.exit(1)).on('connect', (_, door, head) => {
  process.stdout.write(head);
  door.on('error', () => process.exit(1)).on('end', () => process.exit()).pipe(process.stdout, { end: false });
  process.stdin.pipe(door);
}).end();`,
});

/** With nothing else in it, as its card has made sure. */
const PUSHES = /^\s*(?:cd [^;&|\n]+(?:&&|[;\n])\s*)*git (?:-C \S+ )?push\s/;

/**
 * The call of ssh that git asks for; null unless the whole address stands in the command. Else a script in the workspace could read
 * and change whatever these keys open.
 */
export function sshFor(call: string, command: string): string[] | null {
  const asked =
    /^(?:-o SendEnv=GIT_PROTOCOL )?(?:-p (\d+) )?(\w[\w.-]*(?:@[\w.-]+)?) git-(upload|receive)-pack '([^']+)'$/;
  const [, port, host = '', way, path = ''] = asked.exec(call) ?? [];
  const addresses = [`${host}:${path}`, `ssh://${host}${port ? `:${port}` : ''}${path}`];
  const isNamed = command.split(/[\s'"]+/).some((word) => addresses.includes(word));
  if (!way || !isNamed || (way === 'receive' && !PUSHES.test(command))) return null;
  // To share a connection with later commands, it would go on in the background.
  return ['ssh', '-o', 'ControlMaster=no', ...(port ? ['-p', port] : []), host, `git-${way}-pack '${path}'`];
}
