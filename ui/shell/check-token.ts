/*
 * Tries a token on the server and stores it only once accepted. Each failure comes back as a key
 * of TOKEN_PROBLEMS, ready for looking up its sentence.
 */
import { addressOf, TOKEN_KEY } from '../client/request.ts';
import { transport } from '../client/transport.ts';

export const TOKEN_PROBLEMS = {
  rejected: "That access token wasn't accepted.",
  unreachable: "Couldn't reach the server. Check that it's running, then try again.",
  unsaved: "This browser won't keep the token (is this a private window?).",
};

/** Asks the server whether it takes a token, and keeps it if so. */
export async function checkToken(token: string): Promise<'ok' | keyof typeof TOKEN_PROBLEMS> {
  const headers = { authorization: `Bearer ${token}` };
  const answer = await transport()
    .fetch(addressOf('GET /api/state', {}), { headers })
    .catch(() => null);
  if (answer?.status === 401) return 'rejected';
  // No answer at all and any other failed status, such as 500, end up here alike.
  if (!answer?.ok) return 'unreachable';
  try {
    // Storage that is blocked or full throws, although the server took the token.
    localStorage.setItem(TOKEN_KEY, token);
    return 'ok';
  } catch {
    return 'unsaved';
  }
}
