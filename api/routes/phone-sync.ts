// Pairing a phone with a computer, from either end.

import { z } from 'zod';
import type { SyncClient } from '../../core/devices/sync/client.ts';
import type { SyncHost } from '../../core/devices/sync/host.ts';
import { SyncProblem } from '../../core/devices/sync/protocol.ts';
import { errorMessage } from '../../core/foundation/text/text.ts';
import { HttpError, readJsonBody, refused } from '../http.ts';
import type { RouteContext } from '../route-context.ts';
import type { ConnectState, SyncView } from '../views.ts';

/** A computer's side, with the listener that phones reach it by. */
export interface PhonePairing {
  host: SyncHost;
  listen(): Promise<void>;
  listening(): boolean;
}

/** A device has one of the two, or neither. */
export interface SyncRoles {
  sync?: PhonePairing;
  phoneSync?: SyncClient;
}

export const connectBody = z.object({ code: z.string().min(10).max(4000) });

export function syncRoutes({ app, runtime: { family } }: RouteContext, { sync, phoneSync }: SyncRoles): void {
  const connecting: ConnectState = { phase: 'idle', received: 0, error: null };
  const note = (change: Partial<ConnectState>) => Object.assign(connecting, change);

  function status(): SyncView {
    if (phoneSync) return { role: 'phone', ...phoneSync.status(), connecting };
    if (!sync) return { role: null };
    return {
      role: 'computer',
      name: sync.host.name,
      listening: sync.listening(),
      phones: sync.host.phones(),
    };
  }

  function asComputer(): PhonePairing {
    if (!sync) throw new HttpError("This device doesn't pair with phones.", 409);
    return sync;
  }

  function asPhone(): SyncClient {
    if (!phoneSync) throw new HttpError("This device doesn't connect to a computer.", 409);
    return phoneSync;
  }

  app.get('/api/sync', (c) => c.json(status()));

  app.post('/api/sync/pairing', async (c) => {
    const computer = asComputer();
    family.refuseForbidden('communicate', 'that phone would get all your chats.');
    await computer.listen().catch((error) => {
      throw new HttpError(`This computer can't listen for phones: ${errorMessage(error)}`, 409);
    });
    const pairing = computer.host.startPairing();
    if (pairing.addresses.length === 0)
      throw new HttpError("This computer isn't on a network. Connect it to your Wi-Fi first.", 409);
    return c.json(pairing);
  });

  app.delete('/api/sync/phones/:id', (c) => {
    asComputer().host.remove(c.req.param('id'));
    return c.json(status());
  });

  app.post('/api/sync/connect', async (c) => {
    const phone = asPhone();
    const { code } = await readJsonBody(c, connectBody);
    family.refuseForbidden('communicate', 'that computer would get all that you tell your vorls.');
    // Only now, with no wait before the phase is set: a double tap sends two requests.
    if (connecting.phase === 'connecting') throw new HttpError('Already connecting.', 409);
    note({ phase: 'connecting', received: 0, error: null });
    phone
      .pair(code, (received) => note({ received }))
      .then(
        () => note({ phase: 'done' }),
        (error) => note({ phase: 'failed', error: errorMessage(error) }),
      );
    return c.json(status(), 202);
  });

  app.post('/api/sync/now', async (c) => {
    try {
      return c.json({ ...(await asPhone().syncNow()), ...status() });
    } catch (error) {
      if (!(error instanceof SyncProblem)) throw error;
      return refused(c, { error: error.message, kind: error.kind }, 409);
    }
  });

  app.delete('/api/sync', (c) => {
    asPhone().unpair();
    note({ phase: 'idle', received: 0, error: null });
    return c.json(status());
  });
}
