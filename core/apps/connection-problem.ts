/*
 * Turns a failed connection into one sentence for the owner, picked by the error's code or the
 * wording of its message; what matches nothing keeps its own message.
 */
import { errorMessage } from '../foundation/text/text.ts';
import type { ServerSpec } from '../foundation/vocabulary/records.ts';

/** Why a server couldn't be connected, in words that tell the owner what to do. */
export function connectionProblem(error: unknown, spec: ServerSpec): string {
  const message = errorMessage(error);
  const code = codeOf(error);
  if (spec.type === 'stdio') {
    if (code === 'ENOENT')
      return `The Kelvo server can't find the program “${spec.command}”. Is it installed?`;
    return /connection closed/i.test(message) ? 'The app stopped right after it started.' : message;
  }

  // The host keeps a port but drops path and query, so these don't show up in the sentences below.
  const { host } = new URL(spec.url);
  // A number is the status that the server answered with.
  if (code === 401 || code === 403 || /\b(?:unauthori[sz]ed|forbidden)\b/i.test(message))
    return `${host} wants you to sign in. Choose a saved key for it, then try again.`;
  if (code === 404) return `${host} has no app at that address. Check the path.`;
  if (code === 'ENOTFOUND' || code === 'EAI_AGAIN') return `Couldn't find ${host}. Check the address.`;
  if (code === 'ECONNREFUSED') return `Nothing answered at ${host}. Is the server running?`;
  // Has to come after the codes above: any other text code, such as ECONNRESET, ends here.
  if (typeof code === 'string' || /fetch failed|network|socket/i.test(message))
    return `Couldn't reach ${host}.`;
  return message;
}

function codeOf(error: unknown): unknown {
  if (!(error instanceof Error)) return undefined;
  // The outermost code wins. Node's fetch throws a bare "fetch failed" with ECONNREFUSED only in
  // its cause.
  return ('code' in error ? error.code : undefined) ?? codeOf(error.cause);
}
