// What the operating system offers to keep a vorl's commands in their place: programs that start another one with less
// of the computer in sight.

import { operatingSystem } from '#platform/system';
import { bubblewrapOptions } from './bubblewrap.ts';
import type { FencedPlace } from './fenced-place.ts';
import { seatbeltProfile } from './seatbelt.ts';

/** The words that start a command behind a fence; none where the system has no such program. */
export function fenceWords(place: FencedPlace): string[] {
  if (operatingSystem === 'linux') return ['bwrap', ...bubblewrapOptions(place)];
  if (operatingSystem === 'darwin') return ['sandbox-exec', '-p', seatbeltProfile(place)];
  return [];
}

/**
 * Prints the folders for `programs`: the first, which holds our Node, and whatever was installed whole, say in the
 * owner's home. What only stands in for a program elsewhere would fail where that one is out of sight.
 */
export const FIND_PROGRAMS = `first=\${PATH%%:*}; IFS=:
for folder in $PATH; do
  if [ -x "$folder/../lib" ] || [ "$folder" = "$first" ]; then
    case $folder in /*) [ -x "$folder" ] && printf '%s\\n' "$folder" ;; esac
  fi
done; true`;

/** Prints `secrets`, folders with a slash at their end; nothing unless Kelvo is root, since others can't read them anyway. */
export const FIND_SECRETS = `[ "$(id -u)" != 0 ] || find /etc \\
  -type d ! -perm -o=x -printf '%p/\\n' -prune -o -type f ! -perm -o=r -print`;
