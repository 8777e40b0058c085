// Programs that a vorl writes into a folder of its owner's. Nobody has to open one: a program of theirs beside "csv.py" takes
// that for its own part, and a "Makefile" runs when they next build something. So its card shows it, unless they asked for one.

import { endingOf } from '../../foundation/text/file-names.ts';
import { wordSet } from '../../foundation/text/text.ts';
import { saidIn } from '../../tools/chosen-sites.ts';
import { wordsBehind } from '../../tools/policy/owner-order.ts';
import type { DescribeContext } from '../../tools/tool.ts';

const SOURCES =
  wordSet(`py pyi pyx pth ipynb sh bash zsh fish ps1 psm1 rb gemspec pl pm php lua r jl js mjs cjs jsx ts mts cts tsx vue svelte
  go rs c h cc cpp hpp m mm swift java kt kts groovy gradle scala clj cs csproj fs vb ex exs hs ml mk cmake vim el`);

/** What tells a tool which programs to run, by its whole name */
const BUILD_FILES =
  /^(?:package\.json|composer\.json|deno\.jsonc?|(?:gnu)?makefile|justfile|rakefile|gemfile|podfile|vagrantfile|dockerfile|jenkinsfile|procfile|cmakelists\.txt|(?:docker-)?compose\.ya?ml|requirements.*\.txt|setup\.cfg|tox\.ini|pytest\.ini|(?:pyproject|cargo|pixi|mise)\.toml|pom\.xml|build\.xml)$/i;

/** "Write a script that…", "Add a test", "Make me a website", but not "Put it into my code folder" */
const ASKS_FOR_PROGRAM = new RegExp(
  `(?<!\\p{L})(?:${[
    'scripts?|skripte?|programs?|programm|programme informatique|programa|programma|software|apps?|game|spiel|jeu|juego|gioco|jogo|spel',
    'web ?(?:site|page|app|seite)s?|homepage|site web|página web|sito web|python|java ?script|typescript|node|react|bash|cod(?:e|ing)',
    'functions?|funktion|modules?|tests?|refactor|bugs?|repo(?:sitory)?|compiler?|api|server|cli',
  ].join('|')})(?!\\p{L})(?![ -](?:folder|directory|files?|ordner|verzeichnis|map)(?!\\p{L}))`,
  'iu',
);

export const isProgram = (name: string): boolean => SOURCES.has(endingOf(name)) || BUILD_FILES.test(name);

/** Whether the owner asks for a program, or for just this file. */
export function isProgramWanted(name: string, { services, vorl, task }: DescribeContext): boolean {
  const said = saidIn(wordsBehind(services.store, { vorl, task, ownerMessage: null }));
  return ASKS_FOR_PROGRAM.test(said) || said.toLowerCase().includes(name.toLowerCase());
}
