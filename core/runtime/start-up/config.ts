// A computer's settings, read from its environment variables. Whatever can't be read falls back to its default.

import { resolvePath } from '#platform/files';
import type { RuntimeConfig } from '../../foundation/runtime-config.ts';
import { WEB_ADDRESSES, type WebAddresses } from '../../foundation/runtime-config.ts';
import { computerInfo } from '../../models/local/computer-info.ts';
import { contextLengthFor } from '../../models/local/local-models.ts';
import { DEFAULT_CLAUDE_MODEL } from '../../models/prices.ts';

const PROVIDERS = ['ollama', 'openai-compatible', 'anthropic', 'demo'] as const;
export type ProviderName = (typeof PROVIDERS)[number];

export const DEFAULT_LOCAL_MODEL = 'qwen3.5';
const DEFAULT_LOCAL_BASE_URL = 'http://127.0.0.1:11434/v1';

const DEFAULT_MODELS: Record<ProviderName, string> = {
  ollama: DEFAULT_LOCAL_MODEL,
  'openai-compatible': DEFAULT_LOCAL_MODEL,
  anthropic: DEFAULT_CLAUDE_MODEL,
  demo: 'demo',
};

/** From this many tokens on, a brain's context needs no smaller limits. */
const ROOMY_CONTEXT = 65_536;

export type Environment = Record<string, string | undefined>;

export interface ServerConfig {
  /** Absolute. */
  dataDir: string;
  host: string;
  port: number;
  /** What every API request must carry. */
  apiToken: string | null;
  /** Null lets the server answer to any name. */
  allowedHosts: string[] | null;
  model: ModelConfig;
  /** Claude for the harder work, when there is a key. */
  boost: { model: string; apiKey: string | null };
  monthlyBudgetUsd: number;
  /** The account service, where the owner has one. */
  accountsUrl?: string;
  /** Where a guardian's invitations wait for the child. */
  familyRelay?: string;
  slack: { botToken: string; appToken: string; ownerUserId: string | null } | null;
  computer: ComputerConfig;
  browser: BrowserConfig;
  /** Laid over the runtime's defaults. */
  runtime: Partial<RuntimeConfig>;
}

export interface ModelConfig {
  provider: ProviderName;
  model: string;
  baseURL: string;
  apiKey: string | null;
  pricePerMTokIn: number;
  pricePerMTokOut: number;
  contextLength: number;
  /** How long the model server keeps the model loaded; null leaves that to the server. */
  keepAlive: string | number | null;
  vision: boolean;
  reasoningParam: string | null;
  /** Model calls at once; 0 for no limit. */
  parallel: number;
  /** Of these, how many are kept for conversations. */
  reserved: number;
  noThinkPiece: string | null;
}

export interface ComputerUser {
  uid: number;
  gid: number;
}

export interface ComputerConfig {
  kind: 'local' | 'docker';
  image: string;
  network: string;
  memory: string;
  cpus: string;
  /** Who runs a vorl's commands, where the server may choose. */
  user: ComputerUser | null;
}

export interface BrowserConfig {
  enabled: boolean;
  executablePath: string | null;
  headless: boolean;
  sandbox: boolean | 'auto';
  liveWithoutScreen: boolean;
}

export function loadConfig(environment: Environment = {}): ServerConfig {
  const model = modelConfig(environment);
  const dataDir = resolvePath(environment.KELVO_DATA_DIR ?? './data');
  const { SLACK_BOT_TOKEN: botToken, SLACK_APP_TOKEN: appToken } = environment;
  return {
    dataDir,
    host: environment.KELVO_HOST ?? '127.0.0.1',
    port: numberOr(environment.KELVO_PORT, 4545),
    apiToken: environment.KELVO_API_TOKEN || null,
    allowedHosts: parseHosts(environment.KELVO_ALLOWED_HOSTS ?? ''),
    model,
    boost: {
      model: environment.KELVO_BOOST_MODEL || DEFAULT_CLAUDE_MODEL,
      apiKey: environment.ANTHROPIC_API_KEY || null,
    },
    monthlyBudgetUsd: numberOr(environment.KELVO_MONTHLY_BUDGET_USD, 0),
    accountsUrl: baseAddress(environment.KELVO_ACCOUNTS_URL),
    familyRelay: baseAddress(environment.KELVO_FAMILY_RELAY),
    slack:
      botToken && appToken
        ? { botToken, appToken, ownerUserId: environment.SLACK_OWNER_USER_ID || null }
        : null,
    computer: computerConfig(environment),
    browser: browserConfig(environment),
    runtime: { dataDir, ...runtimeConfig(environment, model) },
  };
}

function modelConfig(environment: Environment): ModelConfig {
  const provider = parseProvider(environment.KELVO_MODEL_PROVIDER ?? 'ollama');
  return {
    provider,
    model: environment.KELVO_MODEL || DEFAULT_MODELS[provider],
    baseURL: environment.KELVO_MODEL_BASE_URL || DEFAULT_LOCAL_BASE_URL,
    apiKey: environment.KELVO_MODEL_API_KEY || null,
    pricePerMTokIn: numberOr(environment.KELVO_MODEL_PRICE_IN, 0),
    pricePerMTokOut: numberOr(environment.KELVO_MODEL_PRICE_OUT, 0),
    contextLength: numberOr(environment.KELVO_CONTEXT_LENGTH, contextLengthFor(computerInfo())),
    keepAlive: parseKeepAlive(environment.KELVO_KEEP_ALIVE),
    vision: environment.KELVO_MODEL_VISION === '1',
    reasoningParam: environment.KELVO_MODEL_REASONING_PARAM?.trim() || null,
    parallel: Math.max(0, Math.floor(numberOr(environment.KELVO_MODEL_PARALLEL, 0))),
    reserved: Math.max(1, Math.floor(numberOr(environment.KELVO_MODEL_RESERVED, 1))),
    noThinkPiece: environment.KELVO_MODEL_NO_THINK?.trim() || null,
  };
}

function computerConfig(environment: Environment): ComputerConfig {
  return {
    kind: environment.KELVO_COMPUTER?.toLowerCase() === 'docker' ? 'docker' : 'local',
    image: environment.KELVO_COMPUTER_IMAGE || 'node:22-bookworm',
    network: environment.KELVO_COMPUTER_NETWORK || 'bridge',
    memory: environment.KELVO_COMPUTER_MEMORY || '2g',
    cpus: environment.KELVO_COMPUTER_CPUS || '2',
    user: parseComputerUser(environment.KELVO_COMPUTER_USER ?? ''),
  };
}

function browserConfig(environment: Environment): BrowserConfig {
  const sandbox = environment.KELVO_BROWSER_SANDBOX;
  return {
    enabled: !['0', 'off', 'false'].includes(environment.KELVO_BROWSER?.toLowerCase() ?? ''),
    executablePath: environment.KELVO_BROWSER_PATH || null,
    headless: environment.KELVO_BROWSER_HEADFUL !== '1',
    sandbox: sandbox === 'on' || (sandbox !== 'off' && 'auto'),
    liveWithoutScreen: environment.KELVO_BROWSER_LIVE === '1',
  };
}

/** Only what was set, or what a small brain needs smaller: the rest keeps the runtime's defaults. */
function runtimeConfig(
  environment: Environment,
  { provider, contextLength }: ModelConfig,
): Partial<RuntimeConfig> {
  const {
    KELVO_TASK_WRAPUP_MINUTES: wrapUp,
    KELVO_TASK_LIMIT_MINUTES: limit,
    KELVO_COMPACT_AT_CHARS: compactAt,
  } = environment;
  const braveApiKey = environment.KELVO_BRAVE_API_KEY?.trim();
  return {
    allowPrivateNetwork: environment.KELVO_ALLOW_PRIVATE_NETWORK === '1',
    ...contextSizedLimits(provider, contextLength),
    ...(wrapUp && { taskWrapUpMs: numberOr(wrapUp, 4) * 60_000 }),
    ...(limit && { taskLimitMs: numberOr(limit, 10) * 60_000 }),
    ...(braveApiKey && { braveApiKey }),
    ...(compactAt && { compactAtChars: numberOr(compactAt, 120_000) }),
    webAddresses: { ...WEB_ADDRESSES, ...parseAddresses(environment.KELVO_WEB_ADDRESSES) },
  };
}

/** Other services in place of those that Kelvo asks by itself: "bing=http://127.0.0.1:8080/search pictures=…" */
function parseAddresses(text = ''): Partial<WebAddresses> {
  const pairs = text.split(/\s+/).map((pair) => /^(\w+)=(https?:.+)$/.exec(pair)?.slice(1) ?? []);
  return Object.fromEntries(pairs.filter(([name = '']) => Object.hasOwn(WEB_ADDRESSES, name)));
}

function parseProvider(text: string): ProviderName {
  const name = text.toLowerCase();
  const provider = PROVIDERS.find((each) => each === name);
  if (provider) return provider;
  throw new Error(
    `KELVO_MODEL_PROVIDER must be ollama, openai-compatible, anthropic or demo (got "${name}").`,
  );
}

function parseHosts(text: string): string[] | null {
  if (text.trim() === '*') return null;
  return text
    .split(',')
    .map((host) => host.trim().toLowerCase())
    .filter(Boolean);
}

export function numberOr(text: string | undefined, fallback: number): number {
  const number = text?.trim() ? Number(text) : Number.NaN;
  return Number.isFinite(number) ? number : fallback;
}

function parseKeepAlive(text = ''): string | number | null {
  const time = text.trim();
  if (time.toLowerCase() === 'ollama') return null;
  return /^-?\d+$/.test(time) ? Number(time) : time || '1h';
}

/** "1000" or "1000:100"; the group is the user's own when none is named. */
function parseComputerUser(text: string): ComputerUser | null {
  const [, uid, gid = uid] = /^(\d+)(?::(\d+))?$/.exec(text.trim()) ?? [];
  return uid ? { uid: Number(uid), gid: Number(gid) } : null;
}

/** A local brain with a short context gets less to read and less to write. */
function contextSizedLimits(
  provider: ProviderName,
  contextTokens: number,
): Pick<RuntimeConfig, 'compactAtChars' | 'maxOutputTokens'> | null {
  const isLocal = provider === 'ollama' || provider === 'openai-compatible';
  if (!isLocal || contextTokens <= 0 || contextTokens >= ROOMY_CONTEXT) return null;
  return { compactAtChars: Math.round(contextTokens * 1.4), maxOutputTokens: Math.round(contextTokens / 4) };
}

const baseAddress = (text?: string) => text?.trim().replace(/\/+$/, '') || undefined;
