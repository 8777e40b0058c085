// What an MCP server's tools are to Kelvo: their names, what they count as, and their answers as text.

import type { McpTool } from '#platform/mcp-client';
import { sha256Hex } from '../foundation/crypto.ts';
import { isRecord } from '../foundation/text/json.ts';
import { wordSet } from '../foundation/text/text.ts';
import { type Effect, strictestEffect } from '../foundation/vocabulary/effects.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';

const EFFECT_VERBS: [Effect, Set<string>][] = [
  [
    'read',
    wordSet(`get list search find read fetch query lookup look view show describe count check retrieve browse download
      export preview inspect summarize analyze validate explain compare calculate estimate diff whoami status info`),
  ],
  [
    'modify',
    wordSet(`create add update edit set put patch write upload import move rename copy merge assign label tag mark
      schedule reschedule start stop run execute open close archive restore enable disable toggle save attach link
      convert apply commit push deploy fork star pin reset rotate replace submit`),
  ],
  [
    'communicate',
    wordSet(`send post publish reply comment share invite notify email message tweet dm broadcast forward announce
      react mention approve`),
  ],
  ['delete', wordSet('delete remove destroy drop purge erase trash wipe clear unlink unpublish')],
  [
    'purchase',
    wordSet(
      'pay purchase buy checkout charge order subscribe refund transfer donate book withdraw sell trade swap wire',
    ),
  ],
  ['security', wordSet('grant revoke authorize')],
  ['install', wordSet('install')],
];

const SECURITY_NOUNS =
  wordSet(`password passwords passwd 2fa mfa otp permission permissions role roles token tokens
  secret secrets credential credentials apikey key keys oauth collaborator collaborators`);
const PURCHASE_NOUNS = wordSet(
  'payment payments payout payouts payee payees trade order orders charge charges invoice invoices subscription subscriptions purchase purchases checkout transfer transfers refund refunds bid bids funds money',
);
const MESSAGE_NOUNS = wordSet(
  'comment comments message messages email emails reply post posts invitation invite review',
);

/** The owner's choice, or else what the name says. A server's hint can't make harmless what its name calls harmful. */
export function effectOfMcpTool(
  { name, annotations = {} }: McpTool,
  overrides: Record<string, Effect>,
): Effect {
  const override = Object.hasOwn(overrides, name) && overrides[name];
  if (override) return override;

  const named = effectOfToolName(name);
  const { readOnlyHint, destructiveHint } = annotations;
  if (readOnlyHint) return named === 'modify' ? 'read' : named;
  if (destructiveHint) return strictestEffect(named, 'delete');
  return readOnlyHint === false ? strictestEffect(named, 'modify') : named;
}

function effectOfToolName(name: string): Effect {
  const words = toolNameWords(name);
  // In each step of "find and delete" the first verb counts: what follows can be a thing, as in "get order".
  const steps = words.join(' ').split(/ (?:and|or|then) /);
  const effects = steps.flatMap((step, at) => {
    const verbs = step.split(' ').flatMap(effectOfVerb).slice(0, 1);
    // What is joined to a mere verb is one too, known or not: "find and cancel booking".
    const isVerb = effectOfVerb(steps[at - 1] ?? '').length > 0;
    return isVerb && effectOfVerb(step.replace(/ .*/, '')).length === 0
      ? [...verbs, 'modify' as const]
      : verbs;
  });
  const effect = effects.length > 0 ? strictestEffect(...effects) : 'modify';
  const names = (nouns: Set<string>) => words.some((word) => nouns.has(word));
  if (effect === 'read') return effect;
  if (names(SECURITY_NOUNS)) return 'security';
  if (names(PURCHASE_NOUNS)) return strictestEffect(effect, 'purchase');
  return effect === 'modify' && names(MESSAGE_NOUNS) ? 'communicate' : effect;
}

function effectOfVerb(word: string): Effect[] {
  return EFFECT_VERBS.filter(([, verbs]) => verbs.has(word)).map(([effect]) => effect);
}

function toolNameWords(name: string): string[] {
  return (
    name
      .replace(/([a-z0-9])([A-Z])/g, '$1 $2')
      .toLowerCase()
      .replace(/check[ _-]out/g, 'checkout')
      .match(/[a-z0-9]+/g) ?? []
  );
}

/** The name under which a brain calls the tool; one that is too long ends in a hash. */
export function toolNameFor(app: string, tool: string): string {
  const name = `${app}__${tool}`.replace(/[^\w-]/g, '_');
  return name.length <= 64 ? name : `${name.slice(0, 55)}_${sha256Hex(name).slice(0, 8)}`;
}

export const titleOfMcpTool = ({ title, annotations, name }: McpTool): string =>
  title || annotations?.title || name;

export function mcpInputSchema(schema: unknown): JsonObject {
  const { $schema, properties = {}, ...rest } = isRecord(schema) ? schema : {};
  return { ...rest, type: 'object', properties };
}

export function renderToolResult({ content, structuredContent, toolResult }: JsonObject): string {
  const pieces = (Array.isArray(content) ? content : []).filter(isRecord).map(renderPiece).filter(Boolean);
  if (pieces.length > 0) return pieces.join('\n\n');
  if (structuredContent !== undefined) return JSON.stringify(structuredContent, null, 2);
  return toolResult === undefined ? '(no output)' : JSON.stringify(toolResult);
}

function renderPiece({ type, text, mimeType, resource, name, uri }: JsonObject): string {
  if (type === 'text') return String(text ?? '');
  if (type === 'image' || type === 'audio') return `[${type}: ${mimeType}]`;
  if (type === 'resource_link') return `[link ${name}: ${uri}]`;
  if (type !== 'resource' || !isRecord(resource)) return '';
  return typeof resource.text === 'string' ? resource.text : `[resource ${resource.uri}]`;
}
