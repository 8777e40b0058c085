// The floors of the house, and the check that every import keeps to them: `node scripts/floors.ts`.
import { globSync, readFileSync } from 'node:fs';
import { posix } from 'node:path';

/** Each wing from the top down; the rooms in one line share a floor. */
const WINGS = {
  core: [
    ['server', 'phone'],
    ['api'],
    ['core/runtime'],
    ['core/brains'],
    ['core/web', 'core/files', 'core/channels', 'core/apps', 'core/devices', 'core/play'],
    ['core/tools'],
    ['core/models'],
    ['core/foundation'],
  ],
  page: [
    ['phone'],
    ['ui/main.tsx', 'ui/shell'],
    ['ui/settings', 'ui/village', 'ui/first-run'],
    ['ui/chat'],
    ['ui/designer', 'ui/brain'],
    ['ui/kit', 'ui/client', 'ui/markdown', 'ui/avatar'],
  ],
};
const ROOMS = Object.values(WINGS).flat(2);

/** What the page may run of the core. From the rest it takes types alone. */
const PURE_WORDS = /^core\/foundation\/(vocabulary|text)\//;

/** Tests and the settings of the build may reach anywhere. */
const EXEMPT = /\.(test|fixture|config|d)\.tsx?$|\/fixtures\//;
const IMPORTS = /^(?:import|export) (type )?(?:[\w\s,*{}$]+ from )?'([^']+)'|\bimport\(\s*'([^']+)'/gm;

interface Import {
  file: string;
  /** A file of ours by its path from the root, or a package as it was written. */
  target: string;
  onlyTypes: boolean;
}

/** One sentence for each broken rule among these sources, which are given by their path from the root. */
export function brokenRules(sources: Record<string, string>): string[] {
  const files = Object.keys(sources).filter((file) => !EXEMPT.test(file));
  const imports = files.flatMap((file) => importsOf(file, sources[file] ?? ''));
  const ours = imports.filter(({ target }) => files.includes(target));
  return [
    ...files
      .filter((file) => !roomOf(file))
      .map((file) => `${file} is in no room: see the table in scripts/floors.ts.`),
    ...imports.filter(needsComputer).map(tell('only platform/computer/ may import from node: in the core')),
    ...ours.filter(runsUpwards).map(tell('imports run downwards only')),
    ...bothWays(ours).map(tell('between two rooms of one floor imports run one way only')),
    ...ours
      .filter(takesMoreThanWords)
      .map(tell('the page takes only pure words from core/, and all else by `import type`')),
    ...circles(ours).map((circle) => `${circle.join(' imports ')}: files may not form a circle.`),
  ];
}

function importsOf(file: string, source: string): Import[] {
  return [...source.matchAll(IMPORTS)].flatMap(([, type, written, loaded]) =>
    targetsOf(file, written ?? loaded ?? '').map((target) => ({ file, target, onlyTypes: Boolean(type) })),
  );
}

function targetsOf(file: string, written: string): string[] {
  if (written.startsWith('#platform/'))
    return ['computer', 'phone'].map(
      (place) => `${written.replace('#platform', `core/foundation/platform/${place}`)}.ts`,
    );
  // A query such as `?worker` only tells the bundler how to load the file.
  return [written.startsWith('.') ? posix.join(file, '..', written.replace(/\?.*/, '')) : written];
}

const tell = (rule: string) => (wrong: Import) => `${wrong.file} imports ${wrong.target}: ${rule}.`;

const roomOf = (file: string) => ROOMS.find((room) => file === room || file.startsWith(`${room}/`)) ?? '';

/** How many floors an import goes down; undefined when no wing has both rooms. */
function descent({ file, target }: Import): number | undefined {
  for (const floors of Object.values(WINGS)) {
    const floorOf = (path: string) => floors.findIndex((rooms) => rooms.includes(roomOf(path)));
    if (floorOf(file) >= 0 && floorOf(target) >= 0) return floorOf(target) - floorOf(file);
  }
}

const needsComputer = ({ file, target }: Import) =>
  file.startsWith('core/') && target.startsWith('node:') && !file.includes('/platform/computer/');

function runsUpwards(one: Import): boolean {
  const floors = descent(one);
  if (floors !== undefined) return floors < 0;
  // Of the ways from one wing to the other there is one: from the page to the core and the API.
  return !isFromPageToCore(one) && roomOf(one.file) !== '' && roomOf(one.target) !== '';
}

const isFromPageToCore = ({ file, target }: Import) => file.startsWith('ui/') && /^(core|api)\//.test(target);

const takesMoreThanWords = (one: Import) =>
  isFromPageToCore(one) && !one.onlyTypes && !PURE_WORDS.test(one.target);

/** Where two rooms of a floor use each other: the imports of the less travelled way, which is the likelier mistake. */
function bothWays(imports: Import[]): Import[] {
  const sideways = imports.filter((one) => roomOf(one.file) !== roomOf(one.target) && descent(one) === 0);
  const ways = Map.groupBy(sideways, ({ file, target }) => `${roomOf(file)} ${roomOf(target)}`);
  return [...ways].flatMap(([way, there]) => {
    const back = ways.get(way.split(' ').reverse().join(' ')) ?? [];
    return there.length <= back.length ? there : [];
  });
}

/** Chains of files that end where they began. */
function circles(imports: Import[]): string[][] {
  const importsByFile = Map.groupBy(imports, ({ file }) => file);
  const seen = new Set<string>();
  const follow = (file: string, way: string[]): string[][] => {
    if (way.includes(file)) return [[...way.slice(way.indexOf(file)), file]];
    if (seen.has(file)) return [];
    seen.add(file);
    return (importsByFile.get(file) ?? []).flatMap(({ target }) => follow(target, [...way, file]));
  };
  return [...importsByFile.keys()].flatMap((file) => follow(file, []));
}

if (import.meta.main) {
  const files = globSync('{server,phone,api,core,ui}/**/*.{ts,tsx}').map((file) =>
    file.replaceAll('\\', '/'),
  );
  const broken = brokenRules(
    Object.fromEntries(files.sort().map((file) => [file, readFileSync(file, 'utf8')])),
  );
  for (const sentence of broken) console.error(sentence);
  if (broken.length > 0) process.exitCode = 1;
}
