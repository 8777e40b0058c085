// Which sites a command with the network gets to: those that its owner saw when they allowed it. What else runs with it, such
// as a script that lies in the workspace, could tell any other site what it finds there.

import { domainOf, wordSet } from '../../foundation/text/text.ts';

/** Where each package manager finds its software. Some of these take more of it from anybody, so no other gets there. */
const SOFTWARE: [manager: RegExp, sites: Set<string>][] = [
  [/\b(?:np[mx]|pnp[mx]|yarn|bunx?|corepack)\b/, wordSet('registry.npmjs.org registry.yarnpkg.com')],
  [/\b(?:gem|bundler?)\b/, wordSet('rubygems.org index.rubygems.org')],
  [
    /^/,
    wordSet(`pypi.org files.pythonhosted.org index.crates.io static.crates.io repo.packagist.org api.nuget.org
      repo.maven.apache.org repo1.maven.org plugins.gradle.org services.gradle.org`),
  ],
];
/** Where GitHub sends on to for its files: nobody hears there who asks for what. */
const DOWNLOADS = /^codeload\.github\.com$|^(?:raw|objects|release-assets|media)\.githubusercontent\.com$/;

/** The sites whose addresses stand in a command. */
export const sitesIn = (command: string): string[] =>
  (command.match(/https?:\/\/[^\s"'`<>|;&()]+/gi) ?? []).map(domainOf).filter(Boolean);

/** Why a command gets to no such site; null for one that is open to it. */
export function whyClosed(site: string, { command, installs }: { command: string; installs?: boolean }) {
  if (sitesIn(command).includes(site.replace(/^www\./, '')) || DOWNLOADS.test(site)) return null;
  if (installs && SOFTWARE.some(([manager, sites]) => sites.has(site) && manager.test(command))) return null;
  return `${site} was closed to this command. If it needs that site, add its address, say as a comment: # https://${site}`;
}
