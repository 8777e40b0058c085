// The brains that a computer's settings name.

import type { Logger } from '../../foundation/logger.ts';
import { errorMessage, firstChars } from '../../foundation/text/text.ts';
import { OllamaManager } from '../../models/local/ollama.ts';
import type { ModelProvider } from '../../models/model.ts';
import { ScriptedProvider } from '../../models/scripted-provider.ts';
import { DEFAULT_LOCAL_MODEL, type ModelConfig, type ServerConfig } from './config.ts';

export interface Providers {
  local: ModelProvider;
  boost: ModelProvider | null;
}

/**
 * When Claude is the brain, it uses the key kept under the boost's settings, and there is no boost
 * beside it. For other brains, a boost exists only if that key is set.
 */
export async function createProviders({ model, boost }: ServerConfig, log: Logger): Promise<Providers> {
  if (model.provider === 'anthropic') {
    return { local: await claudeProvider(model.model, boost.apiKey), boost: null };
  }
  return {
    local: model.provider === 'demo' ? demoProvider() : await chatCompletions(model, log),
    boost: boost.apiKey ? await claudeProvider(boost.model, boost.apiKey) : null,
  };
}

/** Stands in for a brain until there is one: it only says how to get it. */
export function demoProvider(): ModelProvider {
  return new ScriptedProvider({
    id: 'demo',
    model: 'demo',
    // A request with a schema wants JSON, so it gets the fixed verdict, which asks the owner.
    // Other requests get the advice, with the owner's last words quoted up to 200 characters.
    handler: ({ jsonSchema, transcript }) => {
      if (jsonSchema) return { text: JSON.stringify(DEMO_VERDICT) };
      // Searched from the end by role, as the transcript may close with an entry that isn't the
      // user's.
      const heard = transcript.findLast(({ role }) => role === 'user');
      const words = heard && 'text' in heard ? `\n\n(You said: “${firstChars(heard.text, 200)}”)` : '';
      return { text: DEMO_REPLY + words };
    },
  });
}

/**
 * Declared below its use, which works because the handler reads it only when a turn runs, after
 * the module has loaded.
 */
const DEMO_REPLY =
  "I'm running in demo mode, so I can't really think yet. To bring me to life for free, install Ollama and run " +
  `\`ollama pull ${DEFAULT_LOCAL_MODEL}\`, then restart Kelvo with KELVO_MODEL_PROVIDER=ollama.`;

const DEMO_VERDICT = {
  risk: 'medium',
  authorization: 'unknown',
  verdict: 'ask',
  reason: 'Demo mode asks for everything.',
  notes: [],
};

// The libraries that speak to brains take longer to load than all else, so only the one in use is loaded.

export async function claudeProvider(model: string, apiKey: string | null): Promise<ModelProvider> {
  // A module is loaded once, so a brain and a boost that both come here share it.
  const { AnthropicProvider } = await import('../../models/anthropic/anthropic-provider.ts');
  return new AnthropicProvider({ model, apiKey });
}

async function chatCompletions(config: ModelConfig, log: Logger): Promise<ModelProvider> {
  const { OpenAICompatibleProvider } = await import('../../models/openai/openai-provider.ts');
  const { provider, model, baseURL, apiKey, pricePerMTokIn, pricePerMTokOut } = config;
  // One price above zero is enough to count as paid: 0 in and 0.5 out is paid, 0 and 0 is not. The
  // spread comes last and adds what differs between Ollama and other servers.
  return new OpenAICompatibleProvider({
    id: provider,
    baseURL,
    model,
    apiKey,
    paid: pricePerMTokIn > 0 || pricePerMTokOut > 0,
    pricePerMTokIn,
    pricePerMTokOut,
    ...(provider === 'ollama' ? ollamaOptions(config, log) : compatibleOptions(config)),
  });
}

function compatibleOptions({ contextLength, vision, reasoningParam, noThinkPiece }: ModelConfig) {
  // A length of zero or less means that none was set, and is passed on as null.
  return { contextLength: contextLength > 0 ? contextLength : null, vision, reasoningParam, noThinkPiece };
}

const NOT_OLLAMA =
  "The server at KELVO_MODEL_BASE_URL isn't Ollama. Set KELVO_MODEL_PROVIDER=openai-compatible, so that Kelvo speaks " +
  'of it as what it is.';

function ollamaOptions({ baseURL, contextLength, keepAlive }: ModelConfig, log: Logger) {
  const ollama = new OllamaManager(baseURL);
  // Only null switches this off, so a keepAlive of 0 is still sent. The result is dropped, and the
  // caller doesn't wait for it.
  const keepLoaded = (name: string) => void (keepAlive !== null && ollama.keepLoaded(name, keepAlive));
  // Without a chosen length there is nothing to prepare, so the model runs under its own name.
  if (contextLength <= 0) return { keepAlive, keepLoaded };
  const prepareModel = async (model: string) => {
    try {
      const name = await ollama.withContext(model, contextLength);
      // Getting the same name back is taken as the sign that the server isn't Ollama. That only
      // warns, and the name is still used.
      if (name === model) log.warn(NOT_OLLAMA);
      return name;
    } catch (error) {
      log.warn(
        `Couldn't give the brain its longer memory (${errorMessage(error)}). It may forget the chat until this ` +
          "works; it's tried again on the next message.",
      );
      // Thrown again after the warning, so that the caller doesn't go on as if the model were
      // prepared.
      throw error;
    }
  };
  return { keepAlive, keepLoaded, contextLength, prepareModel };
}
