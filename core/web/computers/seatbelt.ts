// The fence on a Mac.

import { homeFolder } from '#platform/system';
import { changesOnlyWorkspace, type FencedPlace, HOME_PREFIX, readableFolders } from './fenced-place.ts';

/** The last rule that fits counts. That a path exists isn't hidden: Node looks at every folder above a script. */
export function seatbeltProfile(place: FencedPlace): string {
  const { workspace, home, hidden, packages, code, reach } = place;
  return [
    '(version 1)(allow default)',
    ...(reach === 'computer' ? [] : sealedWorld(place)),
    ...(changesOnlyWorkspace(place) ? ONLY_READ : []),
    code ? `(deny file-write* ${below(code)})` : '',
    `(deny file-read-data file-write* ${below(hidden)})`,
    packages
      ? `(allow file-read-data ${packages.isOpen ? 'file-write* ' : ''}${below(packages.folder)})`
      : '',
    `(allow file-read-data file-write* ${below(workspace)} ${below(home)})`,
  ].join('');
}

const ONLY_READ = ['(deny file-write*)', '(allow file-write* (subpath "/dev"))'];

const sealedWorld = ({ programs, copies = [], doorPort }: FencedPlace): string[] => [
  // What other programs open or start for the command would have the whole network.
  '(deny network* lsopen appleevent-send job-creation)',
  doorPort ? `(allow network-outbound (remote ip "localhost:${doorPort}"))` : '',
  ...ONLY_READ,
  '(allow file-write* (subpath "/private/tmp") (subpath "/private/var/folders"))',
  `(deny file-write* (regex #"/${HOME_PREFIX}"))`,
  `(deny file-read-data ${below(homeFolder() ?? '/Users')})`,
  `(allow file-read-data ${[...readableFolders(programs), ...copies].map(below).join(' ')})`,
];

const below = (path: string): string => `(subpath ${JSON.stringify(path)})`;
