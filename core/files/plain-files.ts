// Which files a vorl may make unasked: those that merely show something. Whatever a program may run, install or trust waits for
// its owner, unless they asked for a program and nobody else had a say in it. Nobody has to open one: Python takes a "csv.py" beside a script for a part of it.

import { wordSet, wordsOf } from '../foundation/text/text.ts';
import { hearsOnlyOwner } from '../tools/knows-private.ts';
import { MY } from '../tools/policy/order-words.ts';
import { orderedNow, saidFor } from '../tools/policy/owners-say.ts';
import { tellQuietly } from '../tools/quiet-lines.ts';
import type { DescribeContext, ToolContext } from '../tools/tool.ts';
import { typeByName } from './file-types.ts';

/** By the type that a name promises. TeX brings other files along. Archives are looked through besides. */
const PLAIN =
  /^(?:image|audio|video)\/|^text\/(?!javascript|x-tex)|pdf|rtf|gpx|msword|ms-(?:excel|powerpoint)$|openxml|opendocument|zip|-tar|7z|rar$/;

/** Text that a tool takes for a list of programs, or for orders */
const STEERS_TOOLS =
  /(?:^|\/)(?:(?:requirements[^/]*|constraints|cmakelists)\.txt|(?:agents|claude|gemini|skill)\.md)$/i;

/** What a program is made of, by its ending: a Makefile has none. */
const CODE =
  wordSet(`py pyi ipynb sh bash zsh fish ps1 bat cmd bas rb pl pm php lua r jl js mjs cjs jsx ts mts cts tsx vue
  svelte go rs c h cc cpp hpp m mm swift java kt kts groovy scala clj cs fs vb ex exs hs ml vim el`);
const BESIDE_CODE = wordSet(
  'json xml toml yaml yml ini cfg conf env sql lock mod sum gradle cmake mk gemspec csproj txt md',
).add('');

/** Windows itself runs these at a double click. */
const RUNS_AT_ONCE = wordSet('bat cmd js');

/** Something new is "a script", "ein Programm"; "the program" is there already, and "a script for the school play" is none. */
const ASKS_FOR_PROGRAM = new RegExp(
  `(?<!\\p{L})(?:(?:an?|some|another|ein\\p{L}{0,2}|une?|una|uno|uma?|een) (?:\\p{L}+ ){0,2}(?:(?:scripts?|skript|program(?:m?a?|me informatique))(?! (?:for|of|für|pour|para|per|voor|de) (?:${MY}|an?) )|software|app)|python|(?:java|type) ?script|bash|source code)(?!\\p{L})`,
  'iu',
);

/** Said of any other file on the card that asks for it */
export const COULD_RUN = 'which could run or change something on your computer';

/** Some programs run such a file each time they start, wherever their owner's documents are. */
export const runsByItself = (name: string): boolean =>
  /^(?:.*profile|startup|autoexec|(?:site|user)customize)\.\w+$/i.test(name);

export const isPlainKind = (name: string): boolean =>
  PLAIN.test(typeByName(name)) && !STEERS_TOOLS.test(name);

export function isPlain(name: string, { services, ...turn }: DescribeContext): boolean {
  if (isPlainKind(name)) return true;
  const ending = endingIn(name);
  if (runsByItself(name) || RUNS_AT_ONCE.has(ending)) return false;
  // What others wrote may have found its way into a program.
  if (CODE.has(ending) && !hearsOnlyOwner(services.store, turn, undefined)) return false;
  const said = orderedNow(saidFor(services.store, { ownerMessage: null, ...turn })).join('\n');
  const isNamed = said.toLowerCase().includes(name.toLowerCase()) || ASKS_FOR_PROGRAM.test(said);
  return isNamed
    ? CODE.has(ending) || BESIDE_CODE.has(ending)
    : BESIDE_CODE.has(ending) && wordsOf(said).includes(ending);
}

/** However long: "mobileconfig" */
const endingIn = (name: string): string => /(?<=\.)[^.]*$/.exec(name)?.[0].toLowerCase() ?? '';

export const isProgram = (name: string): boolean => endingIn(name) === 'exe' || CODE.has(endingIn(name));

/** Whoever asks for a program mostly runs it without reading it. */
export function tellOfProgram(context: ToolContext, path: string): void {
  if (isProgram(path))
    tellQuietly(context, 'A program can do all that you can, so look before you run it: ', path);
}
