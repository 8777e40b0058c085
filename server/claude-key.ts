// The Claude key that boosts projects: the installation's, or one that the owner saved.

import type { ClaudeKeySetting } from '../api/routes/cloud-and-voice.ts';
import { RuntimeError } from '../core/foundation/errors.ts';
import { within } from '../core/foundation/time-limits.ts';
import { CHECK_TIMEOUT_MS, CLAUDE_UNREACHABLE } from '../core/models/cloud/cloud-service.ts';
import { keyErrorText } from '../core/models/cloud/cloud-trouble.ts';
import type { VorlRuntime } from '../core/runtime/runtime.ts';
import type { ServerConfig } from '../core/runtime/start-up/config.ts';
import { claudeProvider } from '../core/runtime/start-up/providers.ts';

/**
 * Holds the sealed key, not its plain text.
 */
const KEY = 'settings.claudeKey';

/** Puts a saved key back in use. Nothing where Claude is the brain already. */
export async function restoreClaudeKey(
  { model, boost }: ServerConfig,
  { store, vault, router, log }: Pick<VorlRuntime, 'store' | 'vault' | 'router' | 'log'>,
): Promise<ClaudeKeySetting | undefined> {
  if (model.provider === 'anthropic') return undefined;
  // A key from the configuration wins: the saved one isn't even opened then.
  if (!boost.apiKey && store.getKv(KEY)) {
    const saved = vault.openSetting(KEY);
    if (saved) router.setBoost(await claudeProvider(boost.model, saved));
    else log.warn("Couldn't open the saved Claude key, so boost is off.");
  }

  return {
    // Without a key from the configuration, the router decides: `saved` while it has a boost,
    // otherwise its empty value.
    source: () => (boost.apiKey ? 'environment' : router.boost && 'saved'),
    async save(key) {
      // The new key is tried before anything is stored. If the check fails or takes too long, the
      // error leaves the former key and boost as they were.
      const claude = await claudeProvider(boost.model, key);
      const { ok, detail } = await within(CHECK_TIMEOUT_MS, claude.health(), CLAUDE_UNREACHABLE);
      if (!ok) throw new RuntimeError(keyErrorText('Claude', detail));
      store.setKv(KEY, vault.sealText(key));
      router.setBoost(claude);
    },
    remove() {
      // Both steps are needed: without the first the key would come back at the next start,
      // without the second boost would go on until then.
      store.deleteKv(KEY);
      router.setBoost(null);
    },
  };
}
