import type { BrowserPool } from '../../web/browser/browser-pool.ts';
import type { PageOptions } from './page/whatsapp-page.ts';
import { NO_BROWSER, WhatsAppError, type WhatsAppHost } from './whatsapp-types.ts';

export const WHATSAPP_TAB = 'whatsapp';

export interface TabHostOptions extends PageOptions {
  idleCloseMs?: number;
}

/** WhatsApp Web in a tab of each vorl's own browser, which closes when it has been idle for a while. */
export function poolHost(
  pool: Pick<BrowserPool, 'available' | 'withPage' | 'closeTab'> | null,
  { idleCloseMs = 180_000, ...options }: TabHostOptions,
): WhatsAppHost {
  /** The latest use of each open tab. */
  const uses = new Map<string, { idle?: ReturnType<typeof setTimeout> }>();

  async function close(vorlId: string): Promise<void> {
    clearTimeout(uses.get(vorlId)?.idle);
    uses.delete(vorlId);
    await pool?.closeTab(vorlId, WHATSAPP_TAB);
  }

  return {
    available: pool?.available === true,
    close,
    async use(vorlId, job) {
      if (!pool?.available) throw new WhatsAppError('unavailable', NO_BROWSER);
      clearTimeout(uses.get(vorlId)?.idle);
      const use: { idle?: ReturnType<typeof setTimeout> } = {};
      uses.set(vorlId, use);
      try {
        return await pool.withPage(vorlId, WHATSAPP_TAB, async (page) => {
          const { WhatsAppWeb } = await import('./page/whatsapp-web.ts');
          // Closed while the browser was still starting: whoever asked has gone.
          if (uses.get(vorlId) !== use) throw new Error('The tab was closed.');
          return job(new WhatsAppWeb(page, options));
        });
      } finally {
        if (uses.get(vorlId) === use) use.idle = setTimeout(() => close(vorlId), idleCloseMs);
      }
    },
  };
}
