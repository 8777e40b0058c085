// A command that its owner let onto the network reaches this server too, and could then allow itself everything else.

import { readdirSync, readFileSync, readlinkSync } from 'node:fs';
import type { Socket } from 'node:net';
import type { Hono } from 'hono';
import { sleep } from '../core/foundation/clock.ts';

/** A program can give its connection to another, or end, just while it is looked for. */
const LOOK_AGAIN_MS = 50;

type Caller = { incoming: { socket: Socket } };

/** Answers everybody but the programs that Kelvo itself started. Only Linux shows who is at the other end. */
export function exceptOwnPrograms({ fetch }: Hono): (request: Request, env: Caller) => Promise<Response> {
  const others = new WeakSet<Socket>();
  return async (request, env) => {
    const { socket } = env.incoming;
    if (!others.has(socket) && (await isFromOwnProgram(socket))) {
      return Response.json({ error: "A vorl's own programs can't speak for its owner." }, { status: 403 });
    }
    others.add(socket);
    return fetch(request, env);
  };
}

async function isFromOwnProgram({ remotePort, localPort }: Socket): Promise<boolean> {
  const isOwn = () => {
    const callers = callersOf(remotePort, localPort);
    // Who is gone already can't be asked any more.
    const isGone = callers.length > 0 && callers.every((caller) => caller === '0');
    return isGone || callers.some((caller) => holds(process.pid, `socket:[${caller}]`));
  };
  if (isOwn()) return true;
  if (startedBy(process.pid).length === 0) return false;
  await sleep(LOOK_AGAIN_MS);
  return isOwn();
}

/** The numbers of the callers' sockets, "0" for one that nobody holds any more. None for a caller on another machine. */
function callersOf(...ports: (number | undefined)[]): string[] {
  const [from, to] = ports.map((port = 0) => port.toString(16).toUpperCase().padStart(4, '0'));
  const connections = ['tcp', 'tcp6'].map((kind) =>
    look(() => readFileSync(`/proc/net/${kind}`, 'utf8'), ''),
  );
  const rows = connections.join('').matchAll(new RegExp(`:${from} \\w+:${to}(?: +\\S+){6} +(\\d+)`, 'g'));
  return [...rows].map(([, socket = '']) => socket);
}

/** Whether the process, or one that it started, has the file open. */
function holds(process: number | string, file: string): boolean {
  const folder = `/proc/${process}/fd`;
  const isOpen = look(() => readdirSync(folder), []).some(
    (open) => look(() => readlinkSync(`${folder}/${open}`), '') === file,
  );
  return isOpen || startedBy(process).some((child) => holds(child, file));
}

function startedBy(process: number | string): string[] {
  const folder = `/proc/${process}/task`;
  const threads = look(() => readdirSync(folder), []);
  const started = threads.map((thread) =>
    look(() => readFileSync(`${folder}/${thread}/children`, 'utf8'), ''),
  );
  return started.join('').match(/\d+/g) ?? [];
}

/** Processes end while they are looked at, and other systems have no such files. */
function look<Found>(find: () => Found, otherwise: Found): Found {
  try {
    return find();
  } catch {
    return otherwise;
  }
}
