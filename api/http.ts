import type { Context } from 'hono';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import type { z } from 'zod';
import { RuntimeError } from '../core/foundation/errors.ts';
import { readStart } from '../core/foundation/read-start.ts';
import { clamp } from '../core/foundation/vocabulary/clamp.ts';
import type { Refused } from './answers.ts';
import type { QueryName } from './queries.ts';
import type { ErrorView } from './views.ts';

/** A request that is refused by its route; the message is a whole sentence for the owner. */
export class HttpError extends RuntimeError {
  override readonly name = 'HttpError';
}

/** Answers a failure that is more than a sentence, in place of whatever the route answers otherwise. */
export function refused(c: Context, failure: ErrorView, status: ContentfulStatusCode): Refused {
  return c.json(failure, status) as Response as Refused;
}

/** What was looked for, or a refusal that says what is missing. */
export function found<Thing>(thing: Thing | null | undefined, whenMissing: string): Thing {
  if (thing === null || thing === undefined) throw new HttpError(whenMissing, 404);
  return thing;
}

/** Far more than the texts of any route add up to. */
const MAX_JSON_BYTES = 1_000_000;

/** The request's JSON as the schema wants it; fields that it doesn't name are dropped. */
export async function readJsonBody<Schema extends z.ZodType>(
  c: Context,
  schema: Schema,
): Promise<z.output<Schema>> {
  const { data, error } = schema.safeParse(await readJson(c.req.raw));
  if (!error) return data as z.output<Schema>;
  const [problem] = error.issues;
  throw new HttpError(`${problem?.path.join('.') || 'body'}: ${problem?.message || 'invalid'}`);
}

async function readJson(request: Request): Promise<unknown> {
  try {
    const { bytes, isWhole } = await readRequest(request, MAX_JSON_BYTES);
    if (isWhole) return JSON.parse(new TextDecoder().decode(bytes));
  } catch {
    throw new HttpError('Expected a JSON body.');
  }
  throw new HttpError("That's more than Kelvo can take at once.", 413);
}

/** On a phone the page's own requests come here. In Firefox those have no stream. */
const readRequest = async (request: Request, limit: number) =>
  readStart(request.body === undefined ? new Response(await request.blob()) : request, limit);

/** At most `limit` bytes of the body. A sender who breaks off is refused: that is no fault of Kelvo's. */
export function readBodyStart(request: Request, limit: number): ReturnType<typeof readStart> {
  return readRequest(request, limit).catch(() => {
    throw new HttpError("That didn't arrive whole. Try sending it again.");
  });
}

/** The whole body, or a refusal as soon as it turns out to be longer than `limit`. */
export async function readLimitedBody(request: Request, limit: number): Promise<Uint8Array> {
  if (!(Number(request.headers.get('content-length')) > limit)) {
    const { bytes, isWhole } = await readBodyStart(request, limit);
    if (isWhole) return bytes;
  }
  const megabytes = Math.round(limit / 1_000_000);
  throw new HttpError(`That file is more than ${megabytes} MB, which is the most a message can take.`, 413);
}

/** What the request's address says after its "?". */
export const queryOf = (c: Context, name: QueryName): string | undefined => c.req.query(name);

/** How many rows the request asks for: `usual` when it doesn't say, and never more than `most`. */
export function readLimit(c: Context, usual: number, most: number): number {
  const limit = Number(queryOf(c, 'limit'));
  return limit > 0 ? clamp(Math.floor(limit), 1, most) : usual;
}

/** The part of a chat that the request asks for. */
export function readPaging(c: Context): { before?: string; limit: number } {
  return { before: queryOf(c, 'before') || undefined, limit: readLimit(c, 100, 500) };
}
