// Which brain the phone thinks with, and how the owner changes it.

import type { ModelSetup } from '../../api/routes/local-brain.ts';
import { consoleLogger as log } from '../../core/foundation/logger.ts';
import type { Store } from '../../core/foundation/storage/store.ts';
import { errorMessage } from '../../core/foundation/text/text.ts';
import type { ModelProvider } from '../../core/models/model.ts';
import { OpenAICompatibleProvider } from '../../core/models/openai/openai-provider.ts';
import { ScriptedProvider } from '../../core/models/scripted-provider.ts';
import { contextFor, defaultBrainFor, findBrainChoice, PHONE_BRAIN_CHOICES } from '../brain/catalogue.ts';
import type { EngineStart, PhoneBrainStatus } from '../messages.ts';
import type { AskPhone, HostLink } from './asks.ts';
import { createPhoneBrainClient } from './brain-client.ts';
import { PhoneModelManager } from './model-manager.ts';

const MODEL = 'settings.localModel';
const PREVIEW_REPLY = "I'm here! This is a preview without a brain, so I can't really think yet.";

export async function setUpBrain(
  start: EngineStart,
  store: Store,
  { askPhone, notice }: HostLink,
): Promise<{ provider: ModelProvider; modelSetup?: ModelSetup }> {
  if (start.demo) return { provider: previewProvider() };

  const status = await brainStatus(askPhone);
  // Without an answer from the phone, `status` is null and the figures that came with the start
  // take over.
  const memoryGB = status?.memoryGB ?? start.memoryGB;
  const starting = status?.startingBrain ?? defaultBrainFor(memoryGB);
  const { model, why } = chooseBrain(store.getKv(MODEL), starting, status);
  if (why) notice(why);

  // The context length comes from the most exact source there is: the phone's figure for this
  // model, then its general one, then an estimate from memory.
  const provider = new OpenAICompatibleProvider({
    id: 'phone',
    baseURL: 'phone://brain',
    model,
    client: createPhoneBrainClient(askPhone),
    onDevice: true,
    contextLength: status?.contextByModel[model] ?? status?.contextLength ?? contextFor(memoryGB),
  });
  const manager = new PhoneModelManager(askPhone);
  const modelSetup: ModelSetup = {
    ollama: manager,
    choices: PHONE_BRAIN_CHOICES,
    device: () => ({ platform: start.platform, arch: 'arm64', memoryGB, appleSilicon: false }),
    // The phone may name a starting brain that the catalogue doesn't list; the first choice then
    // stands in.
    recommend: () => findBrainChoice(starting) ?? PHONE_BRAIN_CHOICES[0],
    alwaysShort: true,
    current: () => provider.model,
    use(next) {
      store.setKv(MODEL, next);
      // Compared before `setModel`: afterwards the names would be equal, and the old brain would
      // stay loaded.
      if (next !== provider.model) manager.unload();
      provider.setModel(next);
      // Until the phone answers, the new brain runs with the previous context length. The lookup
      // uses `provider.model`, not `next`, so a second switch in the meantime gets its own figure.
      void brainStatus(askPhone).then((now) => {
        const tokens = now?.contextByModel[provider.model];
        if (tokens) provider.setContextLength(tokens);
      });
    },
  };
  return { provider, modelSetup };
}

/** The owner's brain, unless the phone would close the app over it; `why` then says so. */
export function chooseBrain(
  saved: string | null,
  starting: string,
  status: Pick<PhoneBrainStatus, 'installed' | 'tooBig'> | null,
): { model: string; why?: string } {
  // With no status nothing counts as too big, so a saved choice stands.
  const { installed = [], tooBig = [] } = status ?? {};
  if (saved && !tooBig.includes(saved)) return { model: saved };
  // Say "a" is saved and too big. With "a" and "b" installed, "b" is used and the notice says so;
  // with only "a" installed, the starting brain is named as the one to get.
  const usable = installed.find(({ model }) => !tooBig.includes(model))?.model;
  const model = usable ?? starting;
  // With nothing saved, the first brain that is too big counts as the refused one.
  const refused = saved ?? tooBig[0];
  // If the starting brain is itself the refused one, a notice would advise the very brain it warns
  // of.
  if (!refused || refused === model) return { model };

  const advice = usable
    ? `Vorls is using ${labelOf(model)} instead.`
    : `Get ${labelOf(model)} in Settings → Brain: it fits.`;
  return {
    model,
    why: `The ${labelOf(refused)} brain needs more memory than this phone can spare, and the app would close while it thinks. ${advice}`,
  };
}

const labelOf = (model: string) => findBrainChoice(model)?.label ?? model;

const brainStatus = (askPhone: AskPhone) =>
  askPhone('models.status', null, { timeoutMs: 10_000 }).catch((error) => {
    // A failed question becomes null, so that the engine still starts.
    log.warn("couldn't ask the phone about its brain", { error: errorMessage(error) });
    return null;
  });

const previewProvider = () =>
  new ScriptedProvider({
    handler: ({ meta }) => ({ text: meta?.job === 'conversation' ? PREVIEW_REPLY : 'Done.' }),
  });
