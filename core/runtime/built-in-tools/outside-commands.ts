// What a command that works on its owner's files would surely get wrong: it runs as if they had typed it, but in an empty folder.

import { homeFolder } from '#platform/system';
import { readShellScript } from '../../tools/policy/shell-script.ts';
import type { Computer } from '../../web/computers/computer.ts';

const HOW_TO_HAND_OVER =
  "Hand over what you have made, for instance with send_file, and name what is the owner's by its whole path.";

export async function whyNotOutside(command: string, computer: Computer): Promise<string | null> {
  if (removesHome(command)) return 'No command removes a whole home. Write out the path of what should go.';
  const there = new Set((await computer.listFiles('.', 1)).map(({ path }) => path));
  const lost = beforeLeaving(command).find((word) =>
    there.has(word.replace(/^\.\//, '').replace(/\/.*/, '')),
  );
  return lost === undefined
    ? null
    : `This command doesn't see your workspace, where “${lost}” lies. ${HOW_TO_HAND_OVER}`;
}

/** What stands in it up to a "cd" to another folder */
function beforeLeaving(command: string): string[] {
  const commands = readShellScript(command);
  const leaves = commands.findIndex(({ words }) => words[0] === 'cd');
  return commands
    .slice(0, leaves < 0 ? undefined : leaves)
    .flatMap(({ words, files }) => [...words, ...files]);
}

/** "rm -rf ~/*", "rm -rf /home", "cd && rm -rf *" */
function removesHome(command: string): boolean {
  let isAtHome = false;
  return readShellScript(command).some(({ words: [name = '', ...args] }) => {
    if (name === 'cd') isAtHome = isWholeHome(args[0] ?? '~');
    const removes = /^(?:rm|unlink|shred)$/.test(name) || args.includes('-delete');
    return removes && args.some((arg) => isWholeHome(arg) || (isAtHome && /^(?:\.\/)?[*.]+$/.test(arg)));
  });
}

function isWholeHome(path: string): boolean {
  const folder = path.replace(/\/+(?:[*?.]+|\{.*)?$/, '');
  const home = homeFolder() ?? '/';
  return /^(?:~\w*|\$HOME|\$\{HOME\}|)$/.test(folder) ? path !== '' : `${home}/`.startsWith(`${folder}/`);
}
