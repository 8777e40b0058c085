// Talking to the two cloud services.

import { RuntimeError } from '../../foundation/errors.ts';
import { missingService } from '../../foundation/text/missing-service.ts';
import { redactSecrets } from '../../foundation/text/sensitive-data.ts';
import { within } from '../../foundation/time-limits.ts';
import type { ModelProvider, ProviderHealth } from '../model.ts';
import { priceOf } from '../prices.ts';
import type { CloudAccess, CloudEnvironment, CloudService } from './cloud-choice.ts';
import {
  HostedRefusal,
  hostedReason,
  keyErrorText,
  SERVICE_NAMES,
  serviceErrorText,
  unreachable,
} from './cloud-trouble.ts';

/** The one model that the hosted service lists; it picks the real one itself. */
export const HOSTED_MODEL = 'vorls';

/** The hosted service has no public address yet. Under this name no code can reach a stranger's server. */
const HOSTED_URL = 'https://vedid-iruze.invalid/cloud/v1';
const OPENAI_URL = 'https://api.openai.com/v1';

export const CHECK_TIMEOUT_MS = 15_000;
export const CLAUDE_UNREACHABLE: ProviderHealth = { ok: false, detail: "Can't reach the Claude API." };

export type CloudProviderFactory = (
  service: CloudService,
  secret: string,
  model: string,
) => ModelProvider | Promise<ModelProvider>;

export interface CloudServicesOptions {
  /** The installation's variables; a phone has none. */
  env?: CloudEnvironment;
  provider?: CloudProviderFactory;
  fetch?: typeof fetch;
}

interface CloudRequest {
  method?: string;
  code?: string;
  body?: object;
  /** What else a refusal must not repeat. */
  secret?: string;
  timeoutMs?: number;
}

export class CloudServices {
  readonly #env: CloudEnvironment;
  readonly #provider: CloudProviderFactory;
  readonly #fetch: typeof fetch | undefined;

  constructor({ env = {}, provider = cloudProviderFactory(env), fetch }: CloudServicesOptions) {
    this.#env = env;
    this.#provider = provider;
    this.#fetch = fetch;
  }

  async provider({ service, secret }: CloudAccess, model = HOSTED_MODEL): Promise<ModelProvider> {
    return this.#provider(service, secret, model);
  }

  async listModels(access: CloudAccess, timeoutMs = 12_000): Promise<string[]> {
    const provider = await this.provider(access, access.service === 'own' ? 'none' : HOSTED_MODEL);
    const listing = async () => (await provider.listModels?.(timeoutMs)) ?? [];
    const models = await within(CHECK_TIMEOUT_MS, listing(), null).catch((error) => {
      throw new RuntimeError(this.missing(access.service) ?? serviceErrorText(error, access));
    });
    if (!models) throw new RuntimeError(unreachable(SERVICE_NAMES[access.service]));
    return models;
  }

  /** The hosted brain, once the service has taken the code. */
  async testedHosted(access: CloudAccess): Promise<ModelProvider> {
    if (!(await this.listModels(access)).includes(HOSTED_MODEL))
      throw new RuntimeError("Vedid Iruze didn't offer anything to think with. Try again soon.");
    return this.provider(access);
  }

  /** A model of OpenAI, once it has shown that the key may use it. */
  async testedOwn(access: CloudAccess, model: string): Promise<ModelProvider> {
    const provider = await this.provider(access, model);
    const late = { ok: false, detail: "can't reach OpenAI" };
    const { ok, detail } = await within(CHECK_TIMEOUT_MS, provider.health(), late);
    if (ok) return provider;
    // Digits in an address could be taken for a status.
    const words = detail.replaceAll(cloudBaseUrl('own', this.#env), SERVICE_NAMES.own);
    throw new RuntimeError(keyErrorText(SERVICE_NAMES.own, redactSecrets(words, [access.secret])));
  }

  send(service: CloudService, path: string, init: RequestInit, timeoutMs: number): Promise<Response> {
    const fetchWith = this.#fetch ?? fetch;
    const address = cloudBaseUrl(service, this.#env) + path;
    return fetchWith(address, { ...init, signal: AbortSignal.timeout(timeoutMs) });
  }

  /** Asks one of the hosted service's own paths. */
  async cloudRequest(path: string, request: CloudRequest): Promise<Record<string, unknown>> {
    const { method = 'GET', code, body, secret = code ?? '', timeoutMs = 10_000 } = request;
    const headers = {
      ...(code && { authorization: `Bearer ${code}` }),
      ...(body && { 'content-type': 'application/json' }),
    };
    const init = { method, headers, body: body && JSON.stringify(body) };
    const answer = await this.send('vorls', path, init, timeoutMs).catch(() => {
      throw new RuntimeError(this.missing('vorls') ?? unreachable(SERVICE_NAMES.vorls));
    });
    if (!answer.ok) {
      const { code: reason = '', message } = await hostedReason(answer, secret);
      throw new HostedRefusal(message ?? `Vedid Iruze didn't answer (${answer.status}).`, reason);
    }
    const value: unknown = await answer.json().catch(() => {
      throw new RuntimeError("Vedid Iruze sent an answer that couldn't be read. Try again soon.");
    });
    return value && typeof value === 'object' ? { ...value } : {};
  }

  /** What the owner is told where Kelvo was set up without this service. */
  missing(service: CloudService): string | null {
    return missingService(cloudBaseUrl(service, this.#env), 'a hosted brain');
  }
}

function cloudBaseUrl(service: CloudService, env: CloudEnvironment): string {
  const [given = '', usual] =
    service === 'vorls' ? [env.KELVO_CLOUD_URL, HOSTED_URL] : [env.KELVO_OPENAI_URL, OPENAI_URL];
  return /^https?:\/\/\S/i.test(given.trim()) ? given.trim().replace(/\/+$/, '') : usual;
}

/** The client library is only loaded for those who use a cloud brain. */
function cloudProviderFactory(env: CloudEnvironment): CloudProviderFactory {
  return async (service, apiKey, model) => {
    const { OpenAICompatibleProvider } = await import('../openai/openai-provider.ts');
    const { inUsd, outUsd } = priceOf(model);
    return new OpenAICompatibleProvider({
      baseURL: cloudBaseUrl(service, env),
      apiKey,
      hosted: true,
      ...(service === 'vorls'
        ? { id: 'vorls', model: HOSTED_MODEL, picksModel: true, label: SERVICE_NAMES.vorls }
        : { id: 'openai', model, paid: true, pricePerMTokIn: inUsd, pricePerMTokOut: outUsd }),
    });
  };
}
