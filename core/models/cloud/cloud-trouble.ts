// What went wrong at a cloud service, in words for the owner and without the secret: some services repeat it.

import { RuntimeError } from '../../foundation/errors.ts';
import { redactSecrets } from '../../foundation/text/sensitive-data.ts';
import { errorMessage, firstChars } from '../../foundation/text/text.ts';
import type { CloudAccess } from './cloud-choice.ts';

export const SERVICE_NAMES = { vorls: 'Vedid Iruze', own: 'OpenAI' };
export const NEEDS_CODE = 'Add your Vedid Iruze code first.';
export const MANAGED_DEVICE = "A guardian manages this device, so the cloud brain isn't available here.";

const NETWORK_TROUBLE = /can't reach|enotfound|econn|fetch failed|network|connection error|timed? ?out/i;
const KEY_TROUBLE = /401|403|incorrect api key|invalid|authentication|permission/i;

/** The hosted service said no, for a reason that it names. */
export class HostedRefusal extends RuntimeError {
  readonly code: string;

  constructor(message: string, code: string) {
    super(message);
    this.code = code;
  }
}

export const unreachable = (name: string): string =>
  `Couldn't reach ${name}. Check your internet connection and try again.`;

/** Why a maker of models, by its name, didn't take a key. The words must be free of the key. */
export function keyErrorText(name: string, words: string): string {
  if (KEY_TROUBLE.test(words)) return `${name} says that key isn't valid. Check you copied all of it.`;
  return notAccepted(name, words);
}

/** Why a service's client failed. */
export function serviceErrorText(error: unknown, { service, secret }: CloudAccess): string {
  const words = redactSecrets(errorMessage(error), [secret]);
  if (service === 'own') return keyErrorText(SERVICE_NAMES.own, words);
  return reasonIn(error, secret).message ?? notAccepted(SERVICE_NAMES.vorls, words);
}

/** The hosted service's own code and sentence in a refusal; what stands between us and it has neither. */
export async function hostedReason(answer: Response, secret: string) {
  return reasonIn(await answer.json().catch(() => null), secret);
}

function reasonIn(body: unknown, secret: string): { code?: string; message?: string } {
  const { code, message } = (body as { error?: { code?: unknown; message?: unknown } } | null)?.error ?? {};
  if (typeof code !== 'string' || !code.startsWith('vorls_')) return {};
  return typeof message === 'string' && message
    ? { code, message: redactSecrets(message, [secret]) }
    : { code };
}

function notAccepted(name: string, words: string): string {
  return NETWORK_TROUBLE.test(words)
    ? unreachable(name)
    : `${name} didn't accept it: ${firstChars(words, 200)}`;
}
