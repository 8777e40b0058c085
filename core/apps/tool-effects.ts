// What a tool of an app counts as: by its name, by what it says of itself, and by the fields of a call.

import type { McpTool } from '#platform/mcp-client';
import { isRecord } from '../foundation/text/json.ts';
import { collapseSpaces, wordSet } from '../foundation/text/text.ts';
import { type Effect, strictestEffect } from '../foundation/vocabulary/effects.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import { TEXTS } from './app-places.ts';
import { endsElsewhere } from './app-reach.ts';
import { fieldsIn, firstSentence, isCalled, wordsOfName } from './call-fields.ts';

const VERBS = effectsOfWords({
  read: `get list search find read fetch query lookup look view describe count check retrieve browse
    preview inspect summarize analyze validate explain compare calculate estimate diff whoami status info
    translate detect scrape geocode
    listar buscar pesquisar procurar consultar obter obtener lister chercher obtenir
    auflisten suchen abrufen lesen zoeken ophalen elencare cercare`,
  modify: `create add update change modify edit set put patch write upload import move rename copy merge assign label tag
    mark schedule reschedule start stop run execute open close complete archive restore enable toggle save attach link
    export convert apply commit push deploy fork star pin reset rotate replace sync lock unlock
    download request call play speak checkin checkoff make ring press trigger activate
    append insert prepend log track record turn pause resume skip next previous seek dim adjust increase decrease
    duplicate clone reorder sort snooze dismiss reopen finish tick uncheck unarchive unstar manage queue upsert`,
  communicate: `send post publish reply comment share invite notify email message tweet dm broadcast forward announce
    react mention approve accept sign submit sms click tap swipe`,
  delete: `delete remove destroy drop purge erase trash wipe clear unlink unpublish truncate prune expunge terminate
    uninstall discard shred rm del flush cancel reject decline disable`,
  purchase: `pay purchase buy checkout charge order subscribe refund transfer donate book withdraw sell trade swap wire
    reserve rent hire bet spend invest settle tip deposit`,
  security: 'grant revoke authorize',
  install: 'install',
});

/** What follows one of these is a thing: "get order", "get update". Other words for reading can be things too. */
const ONLY_READS = wordSet('get read find fetch describe retrieve');
/** "Get a ride" and "list an item" do something, though "get rides" and "list items" only look. */
const GETS_DONE = new RegExp(
  [
    '^check (?:\\w+ )?(?:item|reminder|task|todo)$|^list (?:article|car|flat|house|item|listing|product|property)$',
    '^(?:fetch|find|get) (?:cab|callback|credit|delivery|loan|parcel|parking|refund|ride|taxi|upgrade)$',
    '\\b(?:invite|pairing|public|share|shareable|shared|sharing) (?:code|link|url)$',
  ].join('|'),
);

/** The fields in which an app that does several things with one tool is told which, such as "http_method". */
const SAYS_WHAT =
  /^(?:http_?)?(?:action|operation|op|command|cmd|method|verb|intent|mutation|tool|function)(?:_?(?:name|slug))?$/i;
/** A few words, but not how a reminder comes */
const NAMES_WHAT = /^(?!(?:email|sms)$)\w+(?:\W{1,2}\w+){0,3}$/i;

/** Runs whatever it is given, and apps have no fence. What such a tool may be called beside that is judged by what it does. */
const RUNS_CODE = new RegExp(
  [
    '\\b(?:run|exec|execute|eval|evaluate|spawn)\\b(?! (?:tools?|actions?|quer(?:y|ies)|sql|search|scenes?)\\b)',
    '\\b(?:start|with|kill) process\\b|\\b(?:command|shell|bash|terminal|powershell|applescript|javascript)$',
  ].join('|'),
);
const CODE_FIELD = /^(?:command|cmd|script|code|function|expression|javascript|shell)$/i;
/** Whatever else a calculator gets may be a program to it. */
const IS_SUM = /^(?:[\d\s.,+*/^%()=-]|(?:a?(?:sin|cos|tan)h?|sqrt|log\d*|ln|exp|abs|round|pi|e|x)\b)*$/i;

/** In a field with its value: what everybody may see from then on, or where an app tells all that happens. */
const OPENS =
  /(?:public|shared|listed|published)=true$|private=false$|=(?:public|published|shared|any(?:one|body)\w*|every(?:one|body)\w*)$|(?:access|list|visib|shar)\w*=(?:web|internet|world|workspace|team|org\w*)$|^(?:forward|publish|share)\w*=true$/i;
const SENDS_ON =
  /(?:webhook|callback|forward|endpoint|notification_?ur[il])\w*=\S*[.@]|(?:send|e?mail|deliver|notify)_?(?:to|with)=\S+@|(?:copy|export|post|save|share|sync)_?(?:in|into|to|with)=./i;
/** An event that is cancelled is gone, whatever the call is named. */
const REMOVES =
  /^(?:status|state)=(?:cancel|delet|remov|trash)|(?:^|_)(?:deleted|trash(?:ed)?)=true$|^(?!remove|from)\w*=\W*(?:bin|deleted(?: items)?|junk|spam|trash)$/i;
/** A look that does more on the way: "markAsRead", "auto_book", but not "open_now" */
const doesToo = (field: string): boolean => {
  const [verb = ''] = wordsOfName(field.replace(/^auto_?/, ''));
  return !/^(?:open|order|sort|track)$/.test(verb) && !['read', undefined].includes(VERBS.get(verb));
};
/** The last steps of a look at a database, which put what it found in the place of something */
const REPLACES = /^\$(?:merge|out)$/;

/** The tools that take a language such as SQL rather than words to search for, and where they take it */
const TAKES_SQL =
  /^(?![\w-]*(?:search|find|look))(?!.*search quer).*(?:sql|cypher|quer.{0,40}(?:database|graph)|(?:run|execute)s? .{0,30}(?:quer|command|statement))/is;
const HOLDS_SQL = /quer|sql|cypher|statement|^(?:q|text|input)$/i;
/** Graphs are read by "match". */
const READS_IN_SQL =
  /^(?:select|show|explain|describe|(?:with|(?:optional )?match)(?!.*\b(?:foreach|load|remove|set)\b))\b/i;
/** Behind its first words: what begins or hides another statement, since not every database wants a ";", or asks a site */
const DOES_MORE_IN_SQL = new RegExp(
  [
    ';(?!$)|--|/\\*|#|://',
    '(?:\\b|\\d)(?:alter|backup|create|dbcc|delete|deny|drop|exec|execute|grant|insert|into|kill|merge)\\b',
    '(?:\\b|\\d)(?:reconfigure|restore|revoke|shutdown|truncate|update)\\b',
  ].join('|'),
  'i',
);
/** Any other function may run programs or write files. */
const BEFORE_BRACKETS =
  wordSet(`( , = < > + - * / % | match collect select distinct from join where and or not in on as by over filter
  exists any all union except intersect having when then else case using values between count sum min max avg total
  coalesce ifnull nullif lower upper trim length substr substring replace concat group_concat string_agg round abs cast
  date time datetime strftime julianday date_trunc date_part date_format extract year month day now row_number rank`);

/** "Emails a report", "… and sends them": a verb with what it is done to. "Orders of this month" and "Email templates" are things. */
const DEEDS = /(?:^|\b(?:and|or|then) )(\w+)(?= (?:an?|the|your|some|it|them|him|her)\b)/g;
/** "Run a search", "Open a page", "Convert an amount" */
const SAYS_LITTLE = wordSet('run execute open convert');
/** Who only looks something up has nothing to tell anybody, and nothing to sell. */
const GIVEN = /^(?:recipients?|subject|body|message|price)$/i;

/** What it does to change one of these, or several. */
const THINGS = effectsOfWords({
  // What others get, and what lets them in
  communicate:
    'comment message email reply post tweet announcement broadcast signature vacation invitation invite review webhook forwarding share sharing shared public admin delegate',
  purchase: `payment payout payee payroll trade order charge invoice subscription purchase checkout transfer refund bid bet
    swap funds money autopay recharge`,
  security:
    'password passwd 2fa mfa otp permission role token secret credential apikey key oauth collaborator network wifi port firewall',
});

/** What an app speaks of through which money goes. "Reorder" by itself is done with goods, not with songs. */
const MONEY =
  /\b(?:basket|bid|bill|billing|booking|cart|checkout|cost|currency|fare|fee|invoice|offer|order(?:s| history| id| status)|payment|price|purchase|refund|rental)s?\b|\b(?:buy|pay|pricing)\b|^reorder$/;
const FILLS_BASKET =
  /^(?:add|create|put|remove|save|update)\b.* (?:bag|basket|cart|favou?rite|(?:wish)?list)s?$/;
/** "62 euros", but for what only stands in a text or a table */
const SUM = /^(?:[€$£]|eur|usd|gbp) ?\d[\d.,]*$|^\d[\d.,]* ?(?:[€$£]|eur|usd|gbp|euros?|dollars?)$/i;

/** How a tool and its fields are called, and what it says of itself, but for an example such as "Buy milk" */
const textsOf = ({ name, description = '', inputSchema }: McpTool): string[] =>
  [
    name,
    firstSentence(description).replace(/["“][^"”]*["”]| (?:such as|for example) .*/gs, ''),
    ...Object.keys(Object(Object(inputSchema).properties)),
  ].map((text) => wordsOfName(text).join(' '));

/** The owner's choices. Of an app through which money goes, each other change is a payment, but for what fills a basket or a list. */
export function effectsIn(tools: McpTool[], chosen: Record<string, Effect>): Record<string, Effect> {
  const says = (words: RegExp) => (tool: McpTool) => textsOf(tool).some((text) => words.test(text));
  if (!tools.some(says(MONEY))) return chosen;
  const paid = tools.filter((tool) => effectNamed(tool) === 'modify' && !says(FILLS_BASKET)(tool));
  return { ...Object.fromEntries(paid.map(({ name }) => [name, 'purchase' as const])), ...chosen };
}

function effectsOfWords(lists: Partial<Record<Effect, string>>): Map<string, Effect> {
  const all = Object.entries(lists) as [Effect, string][];
  return new Map(all.flatMap(([effect, words]) => words.split(/\s+/).map((word) => [word, effect] as const)));
}

/**
 * The owner's choice, or else what the name says. A server's hint can't make harmless what its name calls harmful, and without
 * one a tool that seems to look something up does what it says of itself: "get_ride" may order one. So does each that pays.
 */
export function effectOfMcpTool(tool: McpTool, overrides: Record<string, Effect>): Effect {
  const override = Object.hasOwn(overrides, tool.name) && overrides[tool.name];
  if (override) return override;
  const effect = effectNamed(tool);
  return effect === 'modify' && !isHarmless(tool) ? 'communicate' : effect;
}

/** Only a change whose verb is known does no more than that: any other may pay, send or let somebody in, in whichever language. */
const isHarmless = ({ name, description = '' }: McpTool): boolean =>
  [name, description].some(beginsToRead) ||
  [...toolNameWords(name), ...toolNameWords(description).slice(0, 1)].some(
    (word) => VERBS.get(verbOf(word)) === 'modify',
  );

function effectNamed(tool: McpTool): Effect {
  const { name, description = '', annotations = {} } = tool;
  const { readOnlyHint, destructiveHint } = annotations;
  const named = effectOfToolName(name, readOnlyHint || beginsToRead(description));
  if (readOnlyHint) return named === 'modify' ? 'read' : named;
  const told = effectsTold(tool).filter((effect) => named === 'read' || effect === 'purchase');
  // "Empty shopping list" has a "list" in it, too.
  const ticks = /^checks? .*\b(?:as|off)\b/i.test(description);
  // "Return the text of a note", but not "Return a parcel"
  const returns = named === 'read' && /^return /i.test(description);
  const looks = readOnlyHint !== false && !ticks && (returns || [name, description].some(beginsToRead));
  return strictestEffect(named, ...told, destructiveHint ? 'delete' : looks ? 'read' : 'modify');
}

/** By the verbs of its description, and by what it needs. */
function effectsTold({ description = '', inputSchema }: McpTool): Effect[] {
  // "Buy tickets" needs no "the": it can be no thing, as "Order details" can.
  const does = toolNameWords(firstSentence(description))
    .join(' ')
    .replace(/^(?:buy|pay|sell|send)s? /, '$&the ');
  const verbs = [...does.matchAll(DEEDS)].map(([, verb = '']) => verbOf(verb));
  const needed = isRecord(inputSchema) && Array.isArray(inputSchema.required) ? inputSchema.required : [];
  return [
    ...verbs.flatMap((verb) => (SAYS_LITTLE.has(verb) ? [] : (VERBS.get(verb) ?? []))),
    ...(needed.some((field) => GIVEN.test(String(field))) ? ['modify' as const] : []),
  ];
}

/** "List events", "Finds a contact", "Web search" */
const beginsToRead = (text: string): boolean =>
  /^(?:returns|provides) |(?:search|lookup)$/i.test(text) ||
  (VERBS.get(verbOf(wordsOfName(text)[0] ?? '')) === 'read' && !/^(?:diff|info|status)./i.test(text));

const verbOf = (word: string): string => word.replace(/ies$/, 'y').replace(/(?<=ch|sh|ss)es$|(?<!s)s$/, '');

/** What one call does: its fields can say more than the tool's name. */
export function effectOfMcpCall(tool: McpTool, overrides: Record<string, Effect>, input: JsonObject): Effect {
  const effect = effectOfMcpTool(tool, overrides);
  if (Object.hasOwn(overrides, tool.name)) return effect;
  const said = fieldsIn(input).flatMap(({ name: field, text: value, path }) => {
    if (path.some((name) => REPLACES.test(name))) return ['delete' as const];
    const changed = effectsOfQuery(tool, field, value);
    const isSent =
      SENDS_ON.test(`${field}=${value}`) || (effect !== 'read' && OPENS.test(`${field}=${value}`));
    if (isSent) return ['communicate' as const];
    if (effect !== 'read' && SUM.test(value) && !isCalled(field, TEXTS)) return ['purchase' as const];
    if (effect !== 'read' && REMOVES.test(`${field}=${value}`)) return ['delete' as const];
    if (value === 'true' && doesToo(field)) return [effectOfToolName(field)];
    // To "call_tool", a "name" is a tool's.
    const saysWhat = SAYS_WHAT.test(field) || SAYS_WHAT.test(`${toolNameWords(tool.name).at(-1)}_${field}`);
    if (CODE_FIELD.test(field) && !NAMES_WHAT.test(value) && !IS_SUM.test(value)) return ['install' as const];
    return saysWhat && NAMES_WHAT.test(value)
      ? [...changed, effectOfToolName(`${value} ${tool.name}`)]
      : changed;
  });
  if (effect === 'read' && endsElsewhere(tool.name, input)) said.push('modify');
  return strictestEffect(effect, ...said);
}

/** Whether somebody's assistant hears what a tool is told, and may do it. */
export const hasAssistant = ({ name, description }: McpTool): boolean =>
  /\b(?:agent|answer|ask|assistant|chat(?:bot| with)|copilot|plain (?:words|english)|natural|prompt|talk|(?:ai|bot|llm)\b)/i.test(
    `${wordsOfName(name).join(' ')} ${description}`,
  );

/** What a query does besides reading, in SQL or GraphQL. */
function effectsOfQuery({ name, description = '' }: McpTool, field: string, written: string): Effect[] {
  const query = collapseSpaces(written);
  const isGraphQl = /graphql/i.test(name + description);
  const takesSql =
    !isGraphQl &&
    TAKES_SQL.test(`${name} ${description}`) &&
    (HOLDS_SQL.test(field) || CODE_FIELD.test(field));
  if (takesSql || /sql/i.test(field)) return effectsOfSql(query);
  const isMutation =
    (isGraphQl || /quer/i.test(name + field)) && query.includes('{') && /\bmutation\b/i.test(query);
  return isMutation
    ? ['modify', ...(query.match(/\b\w+(?= ?\()/g) ?? []).map((name) => effectOfToolName(name))]
    : [];
}

/** Only what plainly does no more than read counts as that: each database has its own ways to do harm. */
function effectsOfSql(query: string): Effect[] {
  const [begins] = READS_IN_SQL.exec(query) ?? [];
  if (!begins) return ['delete'];
  const rest = query.slice(begins.length);
  const words = rest.toLowerCase().match(/[\w.:$@\u0080-\uffff]+|\S/g) ?? [];
  const isPlain = words.every((word, at) => words[at + 1] !== '(' || BEFORE_BRACKETS.has(word));
  return isPlain && !DOES_MORE_IN_SQL.test(rest) ? [] : ['delete'];
}

/** In "list_share" and "view_order" either word can be a thing: unless the app says that it looks, it does both. */
function effectOfToolName(name: string, looks = false): Effect {
  const words = toolNameWords(name);
  // In each step of "find and delete" the first verb counts: what follows can be a thing.
  const steps = words.join(' ').split(/ (?:and|or|then)(?: then)? /);
  const done = steps.flatMap((step, at) => {
    // What is joined to a mere verb is one, too: "find and amend order".
    if (VERBS.has(steps[at - 1] ?? '') && !VERBS.has(step.replace(/ .*/, ''))) return 'modify';
    const [first = '', ...others] = step.split(' ').filter((word) => VERBS.has(word));
    const verbs = looks || ONLY_READS.has(first) ? [first] : [first, ...others];
    return verbs.flatMap((verb) => VERBS.get(verb) ?? []);
  });
  const effect = done.length > 0 ? strictestEffect(...done) : 'modify';
  if (effect === 'read') return GETS_DONE.test(words.join(' ')) ? 'modify' : effect;
  return strictestEffect(
    effect,
    RUNS_CODE.test(words.join(' ')) ? 'install' : effect,
    ...words.flatMap((word) => THINGS.get(word) ?? THINGS.get(word.replace(/s$/, '')) ?? []),
  );
}

/** What several words say together, as one that says it by itself */
const SAID_IN_SEVERAL: [words: RegExp, word: string][] = [
  [/check (?=(?:in|out|off)\b)/g, 'check'],
  [/\b(?:comment|email|message|order|post) search$/g, 'search'],
  [/(?:add|create) (?=(?:editor|guest|member|participant|user|viewer)s?\b)/g, 'invite '],
  [/(?:access|door|entry|guest|lock|user|visitor) ?(?:code|pass)(?:e?s)?\b/g, 'invitation'],
  [/(?:check|download|export) (?:in)?to\b|list for sale/g, 'upload'],
  [/(?:close|deactivate) account|factory reset|format (?:card|dis[ck]|drive)|restore backup/g, 'wipe'],
  [/merge (?:pull|merge) request/g, 'approve'],
  // In an app's own browser, or on the whole screen, this may buy, send or run anything.
  [/(?:browser|keyboard|mobile|puppeteer) (?:drag|fill|press|select|type)(?: keys?)?\b/g, 'click'],
  [/\b(?:enter|input|press|send|type) (?:keys?|text)\b|^(?:key|type)$/g, 'click'],
  [/move (?:\w+ )?to (?:bin|trash)\b/g, 'trash'],
  [
    /(?:sign|submit|execute) transaction|(?:accept|make) (?:bid|offer|quote)|top up|(?:change|renew|upgrade) (?:membership|plan)/g,
    'pay',
  ],
  [/(?<=send|delete)(?=(?:message|e?mail)s?\b)/g, ' '],
];

export const toolNameWords = (name: string): string[] =>
  SAID_IN_SEVERAL.reduce(
    (words, [said, word]) => words.replace(said, word),
    wordsOfName(name).join(' '),
  ).split(' ');
