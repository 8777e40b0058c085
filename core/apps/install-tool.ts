/*
 * Defines the tool with which a task adds an app. `describe` makes the text of the owner's card,
 * and throws when that text is too long, holds unseen characters or seems to hold a key. `run`
 * turns the same input into a draft, installs it and then connects, so the app is already there
 * when connecting fails. The helpers below write the command, the settings and the names of the
 * saved keys in such a way that the card shows where each word ends.
 */
import { z } from 'zod';
import { quoted } from '../foundation/text/quoted.ts';
import { redact } from '../foundation/text/sensitive-data.ts';
import { hasUnseen } from '../foundation/text/unseen.ts';
import { whoElseAnswers } from '../foundation/text/without-https.ts';
import { siteShown } from '../tools/great-sites.ts';
import { defineTool, failed, SUMMARY_ROOM, type Tool } from '../tools/tool.ts';
import { draftsFromConfig } from './manifests.ts';
import type { PluginManager } from './plugin-manager.ts';
import { keyList, secretNames } from './saved-keys.ts';

const texts = z.record(z.string(), z.string());
/**
 * The pattern takes one blank, underscore or hyphen between letters or digits: "Web Search-2"
 * passes, "x.test" fails at its dot.
 */
const NEW_APP = z.object({
  // On its card, a quote or an address in it could pass for where the app comes from.
  name: z
    .string()
    .max(40)
    .regex(/^[\p{L}\p{N}](?:[ _-]?[\p{L}\p{N}])*$/u, 'Give a plain name: letters, numbers and blanks'),
  description: z.string().max(300).optional(),
  url: z.url().optional(),
  command: z.string().min(1).optional(),
  args: z.array(z.string()).max(40).optional(),
  env: texts.optional(),
  headers: texts.optional(),
});
type NewApp = z.output<typeof NEW_APP>;

const MAKE_SURE =
  'Anybody can have a name like that, so add it only if this is exactly the one that you know.';
/**
 * The backslash keeps the `${` as plain text instead of filling in a value.
 */
const KEY_ADVICE = `Refer to the owner's saved keys as \${secret:Name}; never write a key itself.`;

/** Lets a project add an app. The owner approves all that will run, so what no card can show whole is refused. */
export function installTool(plugins: PluginManager, secretsOf: (vorlId: string) => string[]): Tool {
  return defineTool({
    name: 'install_app',
    description: `Add an app (an MCP server) so you and your future projects can use it. The owner approves it first. Give a url for a hosted app, or a command (like npx -y some-mcp-server). ${KEY_ADVICE}`,
    input: NEW_APP,
    app: 'kelvo',
    effect: 'install',
    sessions: ['task'],
    describe(app, { vorl }) {
      // With both, the url wins in the card's text, and `draftsFromConfig` also makes a hosted
      // server of it, so the command is left out on both sides.
      if (!app.url && !app.command) throw new Error('Give either a url or a command.');
      const summary = summaryOf(app);
      const details = [MAKE_SURE, whoElseAnswers(app.url ?? ''), settingsOf(app)].filter(Boolean).join('\n');
      const shown = `${summary}\n${details}`;
      if (shown.length > SUMMARY_ROOM)
        throw new Error('That is too long for the owner to check. Give a shorter command.');
      if (hasUnseen(shown))
        throw new Error("That holds characters that the owner couldn't see. Write it in plain letters.");
      // Any change that `redact` makes counts as a find, so the text must come back exactly as it
      // went in.
      if (redact(shown, secretsOf(vorl.id)) !== shown)
        throw new Error(`That seems to hold a key, which belongs in env or headers. ${KEY_ADVICE}`);
      return { summary, roomy: true, details };
    },
    async run(app, { vorl }) {
      // The schema knows no map of servers, so there is one draft to take.
      const [installed] = plugins.install(vorl.id, draftsFromConfig(app), { keysChosen: true });
      const { title, status, error, tools } = await plugins.connect(vorl.id, installed?.id ?? '');
      if (status === 'error') return failed(`Added ${title}, but it couldn't connect: ${error}`);
      // Names at most twelve tools, while the message still gives the full count.
      const names = tools.slice(0, 12).map(({ name }) => name);
      return {
        content: `Added ${title} with ${tools.length} tools (${names.join(', ')}). New projects can use it.`,
      };
    },
  });
}

function summaryOf({ name, url, command = '', args = [], env = {}, headers = {} }: NewApp): string {
  const what = url
    ? `Add an app of ${siteShown(url)} as ${quoted(name)}: ${url}`
    : `Install the app ${quoted(name)}, which gets your whole computer: ${[command, ...args].map(asOneWord).join(' ')}`;
  const keys = secretNames([...args, ...Object.values(env), ...Object.values(headers)]);
  return keys.length > 0
    ? `${what} — with your saved ${keys.length > 1 ? 'keys' : 'key'} ${keyList(keys)}`
    : what;
}

/** A variable can change what a command does. With an arrow, since a card hides whatever follows "PASSWORD=". */
function settingsOf({ url, env = {}, headers = {} }: NewApp): string {
  // Shows just the settings that the chosen kind of server uses. An env of MODE with the value "a
  // b" becomes the line `MODE → "a b"`.
  return Object.entries(url ? headers : env)
    .map((setting) => setting.map(asOneWord).join(' → '))
    .join('\n');
}

/**
 * Quotes a word with a blank in it, and an empty one, so the arguments `a b` and `c` show as `"a
 * b" c` and can't pass for three.
 */
const asOneWord = (word: string): string => (/^\S+$/.test(word) ? word : JSON.stringify(word));
