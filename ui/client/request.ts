import type { Answers, NamesIn, Route } from '../../api/answers.ts';
import type { Bodies } from '../../api/bodies.ts';
import type { Queries } from '../../api/queries.ts';
import type { ErrorView } from '../../api/views.ts';
import { LINK_KEY_HEADER, withPass } from '../../core/foundation/text/address-pass.ts';
import { Refusal } from '../kit/actions/refusal.ts';
import { recall } from '../kit/device/remembered.ts';
import { transport } from './transport.ts';

/** Where the browser keeps the access token, for servers that ask for one. */
export const TOKEN_KEY = 'kelvo.token';

export const readToken = (): string | null => recall(TOKEN_KEY) || null;

/** From servers that ask for a token. */
let linkKey: string | null = null;

/** The core refused; the message is its sentence for the owner. */
export class ApiError extends Refusal {
  readonly status: number;
  readonly kind?: string;
  readonly retryAfterSeconds?: number;

  constructor(message: string, status: number, { kind, retryAfterSeconds }: Partial<ErrorView> = {}) {
    super(message);
    this.name = 'ApiError';
    this.status = status;
    this.kind = kind;
    this.retryAfterSeconds = retryAfterSeconds;
  }
}

/** Whether the core answered that there is no such thing. */
export const isNotFound = (error: unknown): boolean => error instanceof ApiError && error.status === 404;

type Value = string | number | boolean | undefined;
/** What an address leaves open, and what else the route can be told. */
type Told<Asked extends Route> = Record<NamesIn<Asked>, string> & {
  [Name in Asked extends keyof Queries ? Queries[Asked] : never]?: Value;
};

/**
 * Asks a route of the core, as `api/answers.ts` lists them: `request('GET /api/vorls/:id', { id })`. Sends JSON and answers
 * JSON, or null where the answer is empty. Without a connection it fails as `fetch` does.
 */
export async function request<Asked extends Route>(
  route: Asked,
  ...[told, body]: Asked extends keyof Bodies
    ? [told: Told<Asked>, body: Bodies[Asked]]
    : NamesIn<Asked> extends never
      ? [told?: Told<Asked>]
      : [told: Told<Asked>]
): Promise<Answers[Asked]> {
  const json = { body: JSON.stringify(body), headers: { 'content-type': 'application/json' } };
  const response = await rawRequest(route, (told ?? {}) as Told<Asked>, body === undefined ? {} : json);
  const text = await response.text();
  return (text ? JSON.parse(text) : null) as Answers[Asked];
}

interface RawBody {
  body?: BodyInit;
  headers?: Record<string, string>;
  signal?: AbortSignal;
}

/** For what isn't JSON, like sound: sends the body as it is, and answers the response unread. */
export async function rawRequest<Asked extends Route>(
  route: Asked,
  told: Told<Asked>,
  { headers, ...rest }: RawBody,
): Promise<Response> {
  const [method] = route.split(' ');
  const token = readToken();
  const response = await transport().fetch(addressOf(route, told), {
    method,
    headers: { ...headers, ...(token && { authorization: `Bearer ${token}` }) },
    ...rest,
  });
  if (!response.ok) throw refusal(response, await response.text());
  linkKey = response.headers.get(LINK_KEY_HEADER) ?? linkKey;
  return response;
}

/** Encodes all that is put in: some ids are read from the page's own address, which anyone can write into a link. */
export function addressOf<Asked extends Route>(route: Asked, told: Told<Asked>): string {
  const query = new URLSearchParams();
  let [, path = ''] = route.split(' ');
  for (const [name, value] of Object.entries<Value>(told)) {
    const open = new RegExp(`:${name}(?=/|$)`);
    if (open.test(path)) path = path.replace(open, () => encodeURIComponent(String(value)));
    else if (value !== undefined) query.set(name, String(value));
  }
  return query.size > 0 ? `${path}?${query}` : path;
}

/** The address for what can't send the token as a header, like streams. */
export const linkTo = <Asked extends Route>(route: Asked, told: Told<Asked>): string =>
  addressOf(route, { ...told, token: readToken() ?? undefined });

/** The same for what the page shows, such as pictures and downloads: its address is copied with it, and the token isn't. */
export function linkToShow<Asked extends Route>(route: Asked, told: Told<Asked>): string {
  const address = addressOf(route, told);
  return linkKey ? withPass(address, linkKey) : address;
}

function refusal({ status, statusText }: Response, text: string): ApiError {
  const told = errorOf(text);
  return new ApiError(told.error || statusText || "That didn't work.", status, told);
}

/** What stands between the page and the core may answer in its own way, with a page of its own. */
function errorOf(text: string): Partial<ErrorView> {
  try {
    return JSON.parse(text) ?? {};
  } catch {
    return {};
  }
}
