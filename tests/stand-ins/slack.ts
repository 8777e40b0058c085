// A Slack on this computer: the Web API and Socket Mode, as strict about tokens, blocks and lengths as the real one.

import { createServer, type ServerResponse } from 'node:http';
import { json } from 'node:stream/consumers';
import { expect } from 'vitest';
import { type WebSocket, WebSocketServer } from 'ws';
import { z } from 'zod';
import { listenOnFreePort } from '../fixtures/local-server.ts';

export const BOT_TOKEN = 'xoxb-1-only-for-the-bot';
export const APP_TOKEN = 'xapp-1-only-for-the-app';
const PEOPLE: Record<string, string> = { USAM: 'Sam', UEVE: 'Eve' };

const words = (most: number) =>
  z
    .string()
    .min(1)
    .max(most)
    .refine((text) => text.isWellFormed());
const mrkdwn = z.strictObject({
  type: z.literal('mrkdwn'),
  text: words(3000),
  verbatim: z.boolean().optional(),
});
const button = z.strictObject({
  type: z.literal('button'),
  text: z.strictObject({ type: z.literal('plain_text'), text: words(75), emoji: z.boolean() }),
  action_id: words(255),
  value: words(2000),
  style: z.enum(['primary', 'danger']).optional(),
});
const holding = <Type extends string, Element extends z.ZodType>(
  type: Type,
  element: Element,
  most: number,
) => z.strictObject({ type: z.literal(type), elements: z.array(element).min(1).max(most) });
const plain = z.strictObject({ type: z.literal('text'), text: words(3000) });
const block = z.union([
  z.strictObject({ type: z.literal('section'), text: mrkdwn }),
  holding('context', mrkdwn, 10),
  holding('rich_text', holding('rich_text_preformatted', plain, 50), 50),
  holding('actions', button, 25).refine(
    ({ elements }) => new Set(elements.map(({ action_id }) => action_id)).size === elements.length,
  ),
]);
const blocks = z.array(block).min(1).max(50);

export interface SlackPost {
  channel: string;
  ts: string;
  text: string;
  thread_ts?: string;
  username?: string;
  blocks?: z.output<typeof blocks>;
}

/** Why Slack wouldn't take a message; null when it would. */
export function refusalOf(message: { text?: string; blocks?: unknown }, longest = 4000): string | null {
  if (!message.text && !message.blocks) return 'no_text';
  if ((message.text?.length ?? 0) > longest) return 'msg_too_long';
  return blocks.optional().safeParse(message.blocks).success ? null : 'invalid_blocks';
}

export const buttonsOf = (post?: SlackPost) =>
  post?.blocks?.flatMap((each) => (each.type === 'actions' ? each.elements : [])) ?? [];

export async function startSlack() {
  const posts: SlackPost[] = [];
  const calls: string[] = [];
  const receipts = new Set<string>();
  const sockets: WebSocket[] = [];
  /** How a method answers in place of its own way, once for each entry. "link" is the opening of a socket. */
  const troubles: Record<string, ((response: ServerResponse) => void)[]> = {};
  let count = 0;
  const newTs = () => `1700000000.${String(++count).padStart(6, '0')}`;

  function answer(
    method: string,
    body: SlackPost & { users?: string },
    query: URLSearchParams,
  ): object | string {
    if (method === 'auth.test') return { team: 'Rivers & Co', user_id: 'UBOT' };
    if (method === 'apps.connections.open')
      return { url: `${url.replace('http', 'ws')}/link?ticket=${newTs()}` };
    if (method === 'conversations.open') return { channel: { id: `D${body.users}` } };
    if (method === 'users.info') {
      const name = PEOPLE[query.get('user') ?? ''];
      return name ? { user: { profile: { display_name: '', real_name: name } } } : 'user_not_found';
    }
    if (!/^[CD]\w+$/.test(body.channel)) return 'channel_not_found';
    if (method === 'chat.update') {
      const post = posts.find(({ channel, ts }) => channel === body.channel && ts === body.ts);
      return post ? (refusalOf(body) ?? Object.assign(post, body)) : 'message_not_found';
    }
    if (method !== 'chat.postMessage') return 'unknown_method';
    const post = { ...body, ts: newTs() };
    const refusal = refusalOf(body, 40_000);
    if (!refusal) posts.push(post);
    return refusal ?? post;
  }

  const server = createServer(async (request, response) => {
    const { pathname, searchParams } = new URL(request.url ?? '', url);
    const method = pathname.slice(1);
    const body = (await json(request)) as SlackPost;
    calls.push(method);
    const trouble = troubles[method]?.shift();
    if (trouble) return trouble(response);
    const token = method === 'apps.connections.open' ? APP_TOKEN : BOT_TOKEN;
    const isKnown = request.headers.authorization === `Bearer ${token}`;
    const result = isKnown ? answer(method, body, searchParams) : 'invalid_auth';
    response.end(
      JSON.stringify(typeof result === 'string' ? { ok: false, error: result } : { ok: true, ...result }),
    );
  });
  const socketServer = new WebSocketServer({
    server,
    verifyClient: (_, letIn) => {
      calls.push('link');
      if (!troubles.link?.shift()) letIn(true);
    },
  });
  socketServer.on('connection', (socket) => {
    sockets.push(socket);
    socket.on('message', (text) => receipts.add(JSON.parse(String(text)).envelope_id));
    socket.send(JSON.stringify({ type: 'hello' }));
  });
  const connections = new Set<{ destroy(): void }>();
  server.on('connection', (connection) => connections.add(connection));
  const url: string = `http://127.0.0.1:${await listenOnFreePort(server)}`;

  /** Resolves with its receipt. */
  async function send(type: string, payload: object): Promise<void> {
    const envelope_id = newTs();
    await expect.poll(() => sockets.at(-1)?.readyState, { timeout: 20_000 }).toBe(1);
    sockets.at(-1)?.send(JSON.stringify({ envelope_id, type, payload }));
    await expect.poll(() => receipts.has(envelope_id), { timeout: 20_000, interval: 10 }).toBe(true);
  }

  return {
    url,
    env: { SLACK_BOT_TOKEN: BOT_TOKEN, SLACK_APP_TOKEN: APP_TOKEN, KELVO_WEB_ADDRESSES: `slack=${url}` },
    posts,
    calls,
    sockets,
    troubles,
    /** A direct message, unless `more` makes it something else. */
    writes: (user: string, text: string, more: object = {}) =>
      send('events_api', {
        event: { type: 'message', channel_type: 'im', channel: `D${user}`, user, text, ts: newTs(), ...more },
      }),
    presses: (user: string, action: object | undefined) =>
      send('interactive', { type: 'block_actions', user: { id: user }, actions: [action] }),
    async [Symbol.asyncDispose]() {
      for (const connection of connections) connection.destroy();
      server.close();
    },
  };
}
