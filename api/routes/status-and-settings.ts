/*
 * Reports how the server is doing and which tools it has, and reads and changes settings of the
 * budget, web search and talk between vorls. The status is put together from the runtime on each
 * request, with the health of the models asked for on the spot. Each change is checked, applied to
 * the runtime and then answered by reading the setting back, so the caller sees what is in force.
 */
import { z } from 'zod';
import { DAY_MS } from '../../core/foundation/clock.ts';
import { within } from '../../core/foundation/time-limits.ts';
import { CLAUDE_UNREACHABLE } from '../../core/models/cloud/cloud-service.ts';
import type { CloudSetup } from '../../core/models/cloud/cloud-setup.ts';
import { SAVED_BUDGET } from '../../core/models/router.ts';
import type { ToolView, VorlsSettingsView, WebSettingsView } from '../brain-views.ts';
import { readJsonBody } from '../http.ts';
import type { RouteContext } from '../route-context.ts';
import { type ClaudeKeySetting, cloudView } from './cloud-and-voice.ts';

const USAGE_SPAN_MS = 30 * DAY_MS;

export interface StatusOptions {
  cloud?: CloudSetup;
  claude?: ClaudeKeySetting;
}

export function statusRoutes({ app, runtime }: RouteContext, { cloud, claude }: StatusOptions): void {
  const { router, store, registry } = runtime;

  app.get('/api/status', async (c) => {
    const { brain, boost } = router;
    // Both checks run side by side, so the slower one decides how long the answer takes. The boost
    // model's check is held to five seconds with CLAUDE_UNREACHABLE to fall back on; the brain's
    // has no limit here. Without a boost model there is no check for it.
    const [local, boostHealth] = await Promise.all([
      brain.health(),
      boost && within(5_000, boost.health(), CLAUDE_UNREACHABLE),
    ]);
    // Without a key setting, a boost model by itself counts as coming from the environment. A key
    // can be added when there is a setting and its source isn't the environment.
    const source = claude ? claude.source() : boost && 'environment';
    return c.json({
      model: {
        provider: brain.id,
        model: brain.model,
        boostModel: boost?.model ?? null,
        local,
        boost: boostHealth,
      },
      claude: { source, canAdd: claude !== undefined && source !== 'environment' },
      cloud: cloudView(runtime, cloud),
      budget: router.budget(),
      usage: store.usageSummary(new Date(Date.now() - USAGE_SPAN_MS).toISOString()),
      browser: { available: runtime.browser !== null },
      web: webSettings(runtime),
    });
  });

  // An effect that is a function can't go into JSON, so such a tool is listed as 'dynamic'.
  app.get('/api/tools', (c) =>
    c.json(
      registry.all().map(
        ({ name, app, effect, description }): ToolView => ({
          name,
          app,
          effect: typeof effect === 'function' ? 'dynamic' : effect,
          description,
        }),
      ),
    ),
  );
}

/**
 * Zero is a valid budget.
 */
export const budgetBody = z.object({ monthlyBudgetUsd: z.number().min(0).max(100_000) });
export const webBody = z.object({ search: z.boolean() });
export const vorlsBody = z.object({ talk: z.boolean() });

export function settingsRoutes({ app, runtime }: RouteContext): void {
  const { router, store } = runtime;

  app.patch('/api/settings/budget', async (c) => {
    const { monthlyBudgetUsd } = await readJsonBody(c, budgetBody);
    // Both steps are needed: the first stores the number as text, the second changes the router
    // that is running, from which the answer is read.
    store.setKv(SAVED_BUDGET, String(monthlyBudgetUsd));
    router.setMonthlyBudget(monthlyBudgetUsd);
    return c.json(router.budget());
  });

  app.get('/api/settings/web', (c) => c.json(webSettings(runtime)));
  app.patch('/api/settings/web', async (c) => {
    runtime.web.enableSearch((await readJsonBody(c, webBody)).search);
    return c.json(webSettings(runtime));
  });

  app.get('/api/settings/vorls', (c) => c.json(vorlsSettings(runtime)));
  app.patch('/api/settings/vorls', async (c) => {
    runtime.owners.setVorlsTalk((await readJsonBody(c, vorlsBody)).talk);
    return c.json(vorlsSettings(runtime));
  });
}

function webSettings(runtime: RouteContext['runtime']): WebSettingsView {
  return { search: runtime.web.searchEnabled(), engines: runtime.web.searchEngines };
}

/**
 * The first owner's preference counts, and talk is on unless relays is exactly false, so a missing
 * owner or preference means on. The others leave one vorl out: three vorls give 2, and none gives
 * 0 instead of -1.
 */
function vorlsSettings({ store }: RouteContext['runtime']): VorlsSettingsView {
  const [owner] = store.listOwners();
  return { talk: owner?.prefs.relays !== false, others: Math.max(0, store.listVorls().length - 1) };
}
