// Which files a vorl may make unasked: those that merely show something. Whatever a program may run, install or trust waits for
// its owner. Nobody has to open one: Python takes a "csv.py" beside a script for a part of it.

import { typeByName } from './file-types.ts';

/** By the type that a name promises. TeX brings other files along. Archives are looked through besides. */
const PLAIN =
  /^(?:image|audio|video)\/|^text\/(?!javascript|x-tex)|pdf|rtf|gpx|msword|ms-(?:excel|powerpoint)$|openxml|opendocument|zip|-tar|7z|rar$/;

/** Text that a tool takes for a list of programs, or for orders */
const STEERS_TOOLS =
  /requirements[^/]{0,99}\.txt$|(?:^|\/)(?:(?:constraints|conanfile|cmakelists)\.txt|(?:agents?|claude|gemini|skill)\.md)$/i;

/** Said of any other file on the card that asks for it */
export const COULD_RUN = 'which could run or change something on your computer';

export const isPlain = (name: string): boolean => PLAIN.test(typeByName(name)) && !STEERS_TOOLS.test(name);
