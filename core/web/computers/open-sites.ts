// Which sites a command with the network gets to: those that its owner saw when they allowed it. What else runs with it, such
// as a script that lies in the workspace, could tell any other site what it finds there.

import { domainOf, wordSet } from '../../foundation/text/text.ts';

/** Where package managers find their software. */
const SOFTWARE =
  wordSet(`pypi.org files.pythonhosted.org index.crates.io static.crates.io repo.packagist.org api.nuget.org
  repo.maven.apache.org repo1.maven.org`);
/**
 * These take software from anybody, too. So only a plain install gets there, with nothing beside it: whatever else runs in the
 * workspace could publish what lies there, be it a plugin or settings that are a program.
 */
export const NPM = 'registry.npmjs.org';
const TAKE_SOFTWARE = wordSet(`${NPM} rubygems.org index.rubygems.org`);
const PLAIN_INSTALL =
  /^(?:cd [\w./-]+|(?:npm (?:i|ci|add|install)|gem install)(?: (?:[\w@./^~][\w@./^~:=-]*|-[DEg]|--(?:save-dev|no-save|no-audit|no-fund|no-document|silent|legacy-peer-deps)))*)$/;

const isPlainInstall = (command: string): boolean =>
  command.split(/&&|[;\n]/).every((step) => PLAIN_INSTALL.test(step.trim()));

/** What is installed for all projects. Whatever else runs with it, or lies there, could leave something among that. */
const FOR_ALL =
  /^(?:(?:python3? -m )?pip3?|pipx|gem) install(?: (?:\w[\w.-]*(?:\[[\w,]+\])?(?:[=~<>]=[\w.]+)?|-[qU]|--(?:user|quiet|upgrade|no-cache-dir|no-document|break-system-packages)))+$/;
export const installsForAll = (command: string): boolean => FOR_ALL.test(command.trim());

/** Where GitHub sends on to for its files: nobody hears there who asks for what. */
const DOWNLOADS = /^codeload\.github\.com$|^(?:raw|objects|release-assets|media)\.githubusercontent\.com$/;

/** "git@github.com:sam/blog" and "ssh://github.com/sam/blog" */
const BY_SSH = /(?:ssh:\/\/(?:[\w.-]+@)?|(?<![\w./:@-])[\w.-]+@)([\w-]+(?:\.[\w-]+)+)[:/]/gi;

/** The sites whose addresses stand in a command. */
export const sitesIn = (command: string): string[] =>
  [
    ...(command.match(/https?:\/\/[^\s"'`<>|;&()]+/gi) ?? []),
    ...[...command.matchAll(BY_SSH)].map(([, host]) => `https://${host}`),
  ]
    .map(domainOf)
    .filter(Boolean);

/** Why a command gets to no such site; null for one that is open to it. */
export function whyClosed(site: string, { command, installs }: { command: string; installs?: boolean }) {
  if (TAKE_SOFTWARE.has(site))
    return isPlainInstall(command)
      ? null
      : `${site} is open only to “npm install …” or “gem install …”, with nothing else in the command. Run what you installed in the next one, such as node_modules/.bin/NAME.`;
  if (sitesIn(command).includes(site.replace(/^www\./, '')) || DOWNLOADS.test(site)) return null;
  if (installs && SOFTWARE.has(site)) return null;
  return `${site} was closed to this command. If it needs that site, add its address, say as a comment: # https://${site}`;
}
