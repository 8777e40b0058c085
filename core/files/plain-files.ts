// Which files a vorl may make unasked: those that merely show something. Whatever a program may run, install or trust waits for
// its owner, unless they asked for a program. Nobody has to open one: Python takes a "csv.py" beside a script for a part of it.

import { wordSet } from '../foundation/text/text.ts';
import { saidIn } from '../tools/chosen-sites.ts';
import { wordsBehind } from '../tools/policy/owner-order.ts';
import type { DescribeContext } from '../tools/tool.ts';
import { typeByName } from './file-types.ts';

/** By the type that a name promises. Archives are looked through besides. */
const PLAIN =
  /^(?:image|audio|video)\/|^text\/(?!javascript)|pdf|rtf|gpx|msword|ms-(?:excel|powerpoint)$|openxml|opendocument|zip|-tar|7z|rar$/;

/** Text that a tool takes for a list of programs */
const LISTS_PROGRAMS = /(?:^|\/)(?:requirements[^/]*|constraints|cmakelists)\.txt$/i;

/** What a program is made of, by its ending: a Makefile has none. */
const SOURCES = wordSet(`json xml toml yaml yml ini cfg conf env sql lock mod sum gradle cmake mk txt
  py pyi ipynb sh bash zsh fish ps1 bat cmd bas rb gemspec pl pm php lua r jl js mjs cjs jsx ts mts cts tsx vue svelte
  go rs c h cc cpp hpp m mm swift java kt kts groovy scala clj cs csproj fs vb ex exs hs ml vim el`).add('');

/** "Write a script that…", "Add a test", "Make me a website", but not "Put it into my code folder" */
const ASKS_FOR_PROGRAM = new RegExp(
  `(?<!\\p{L})(?:${[
    'scripts?|skripte?|programs?|programm|programme informatique|programa|programma|software|apps?|game|spiel|jeu|juego|gioco|jogo|spel',
    'web ?(?:site|page|app|seite)s?|homepage|site web|página web|sito web|python|java ?script|typescript|node|react|bash|cod(?:e|ing)',
    'functions?|funktion|modules?|tests?|refactor|bugs?|repo(?:sitory)?|compiler?|api|server|cli|ma[ck]ros?|query|json|xml|yaml|sql',
  ].join('|')})(?!\\p{L})(?![ -](?:folder|directory|files?|ordner|verzeichnis|map)(?!\\p{L}))`,
  'iu',
);

/** Said of any other file on the card that asks for it */
export const COULD_RUN = 'which could run or change something on your computer';

export function isPlain(name: string, { services, ...turn }: DescribeContext): boolean {
  if (PLAIN.test(typeByName(name)) && !LISTS_PROGRAMS.test(name)) return true;
  const said = saidIn(wordsBehind(services.store, { ownerMessage: null, ...turn }));
  const isWanted = ASKS_FOR_PROGRAM.test(said) || said.toLowerCase().includes(name.toLowerCase());
  return isWanted && SOURCES.has(/(?<=\.)[^.]*$/.exec(name)?.[0].toLowerCase() ?? '');
}
