/*
 * Lets the owner see and choose the model that runs on the device, and settles whether it gets
 * short instructions. `setupState` joins the manager's status, the download and the computer's
 * details into one view, which each route returns. Looking at the processor also sets short mode,
 * so building that view has an effect on later replies. A hook on `runtime.brainWait` uses the
 * same helpers to tell whether the model may answer. Without a setup, or with another server in
 * place, the view says only that nothing is managed.
 */
import { z } from 'zod';
import { type ComputerInfo, computerInfo } from '../../core/models/local/computer-info.ts';
import {
  fitsMemory,
  MODEL_CHOICES,
  type ModelChoice,
  type ProcessorShare,
  recommendModel,
  versionAtLeast,
} from '../../core/models/local/local-models.ts';
import { hasModel, type OllamaManager, type OllamaStatus } from '../../core/models/local/ollama.ts';
import type { SetupView } from '../brain-views.ts';
import { HttpError, readJsonBody } from '../http.ts';
import type { RouteContext } from '../route-context.ts';

/** The brain on this device: Ollama's on a computer; a phone answers the same questions about its own. */
export interface ModelSetup {
  /**
   * Names just the parts used here, so a stand-alone device can supply its own small version.
   * `pull` returns at once and reports the end through `onDone`.
   */
  ollama: Pick<OllamaManager, 'status' | 'processor' | 'progress' | 'cancel'> & {
    pull(model: string, onDone: (model: string) => void): void;
  };
  current(): string;
  use(model: string): void;
  /**
   * These three are optional; when absent, the computer's own list, details and recommendation are
   * used.
   */
  choices?: ModelChoice[];
  device?: () => ComputerInfo;
  recommend?: (computer: ComputerInfo, processor: ProcessorShare | null) => ModelChoice;
  /** Its brains always get the short instructions. */
  alwaysShort?: boolean;
}

const NOT_MANAGED = "This server's model isn't managed from the app.";
const NO_MODEL_NAME = "That isn't a model name.";
/**
 * Takes 1 to 80 letters, digits or `_ . : / -`, so `name:tag` passes and a name with a space
 * doesn't.
 */
export const modelBody = z.object({
  model: z.string(NO_MODEL_NAME).regex(/^[\w.:/-]{1,80}$/, NO_MODEL_NAME),
});

export function localBrainRoutes({ app, runtime }: RouteContext, setup?: ModelSetup): void {
  if (setup?.alwaysShort) runtime.shortMode.set(true);
  if (setup)
    runtime.brainWait.askWhether(async () => {
      const status = await setup.ollama.status();
      // Awaited before the answer is given, so short mode is settled by the time the brain is said
      // to be able to answer.
      if (isReady(status, setup.current())) await findProcessor(setup);
      return mayAnswer(status, setup.current());
    });
  const { choices = MODEL_CHOICES, device = computerInfo, recommend = recommendModel } = setup ?? {};
  /** A brain tells where it works only while it is loaded. */
  let lastProcessor: ProcessorShare | null = null;

  // Gives null while no processor is reported, and then leaves `lastProcessor` and short mode as
  // they were. Otherwise it updates both.
  async function lookAtProcessor({ ollama, current, alwaysShort = false }: ModelSetup) {
    const processor = await ollama.processor(current());
    if (!processor) return null;
    lastProcessor = processor;
    runtime.shortMode.set(alwaysShort || isSlow(processor));
    return processor;
  }

  /** On a processor the long instructions take a minute to read: the first message shouldn't have to wait for that. */
  async function findProcessor(setup: ModelSetup): Promise<void> {
    // Three reasons to skip the warm-up: the processor has just been seen, it was seen earlier, or
    // short mode is already on.
    if ((await lookAtProcessor(setup)) || lastProcessor || runtime.shortMode.short) return;
    const { local } = runtime.context.router;
    // A tiny request gets the model loaded, since the processor can't be seen before that. The
    // second look then sets short mode. `warm` is optional, and without it that look may still
    // find nothing.
    await local.warm?.({ system: '', tools: [], transcript: [{ role: 'user', text: 'Hi' }] });
    await lookAtProcessor(setup);
  }

  async function setupState(): Promise<SetupView> {
    if (!setup) return { managed: false };
    // Read before the status: a download that ends in between would be done, and its brain still missing.
    const [model, download] = [setup.current(), setup.ollama.progress()];
    const status = await setup.ollama.status();
    const { running, version, installed, instead } = status;
    if (instead === 'another server') return { managed: false };
    // What is true now, so null when nothing runs. The recommendation uses `lastProcessor`
    // instead, so it doesn't change just because the model was unloaded.
    const processor = running ? await lookAtProcessor(setup) : null;
    const computer = device();
    // The current model may not be among the choices, so it is added; the set keeps it from being
    // listed twice.
    const known = new Set([...choices.map((choice) => choice.model), model]);
    return {
      managed: true,
      ollama: { running, version },
      model,
      ready: isReady(status, model),
      installed: [...known].filter((name) => hasModel(installed, name)),
      computer,
      recommended: recommend(computer, lastProcessor).model,
      choices: choices.map((choice) => ({
        ...choice,
        fits: fitsMemory(choice, computer),
        needsNewerOllama: needsNewerThan(version, choice),
      })),
      download,
      processor,
      shortMode: runtime.shortMode.short,
      speed: runtime.replySpeeds.list(),
    };
  }

  app.get('/api/setup', async (c) => c.json(await setupState()));

  app.post('/api/setup/model', async (c) => {
    if (!setup) throw new HttpError(NOT_MANAGED, 409);
    const { model } = await readJsonBody(c, modelBody);
    const { running, version, installed, instead } = await setup.ollama.status();
    if (instead === 'another server') throw new HttpError(NOT_MANAGED, 409);
    if (!running) throw new HttpError("Ollama isn't running. Open the Ollama app first.", 409);
    const choice = choices.find((each) => each.model === model);
    // Only listed choices have a known version need. Any other valid name goes straight on to
    // being used or downloaded.
    if (choice && needsNewerThan(version, choice)) {
      // Shortens the version for reading: `1.2.0` is shown as `1.2`, while `1.2.3` stays whole.
      const needed = choice.needsOllama?.replace(/\.0$/, '');
      throw new HttpError(
        `${choice.label} needs a newer Ollama (${needed} or later). Update Ollama from ollama.com, then try again.`,
        409,
      );
    }
    // A model that is already here is switched to at once. Otherwise the download starts, the
    // current model stays in use until it is done, and the answer below goes out meanwhile.
    if (hasModel(installed, model)) setup.use(model);
    else setup.ollama.pull(model, () => setup.use(model));
    return c.json(await setupState());
  });

  app.delete('/api/setup/download', async (c) => {
    // Without a setup there is nothing to cancel, and the answer is the plain unmanaged view.
    setup?.ollama.cancel();
    return c.json(await setupState());
  });
}

/**
 * Stricter than `mayAnswer`: the server must be running now and the model downloaded.
 */
const isReady = ({ running, installed }: OllamaStatus, model: string) =>
  running && hasModel(installed, model);

/** Only who certainly can't answer is waited for: the app isn't open, or the brain not downloaded. */
const mayAnswer = ({ instead, installed }: OllamaStatus, model: string) =>
  instead ? instead !== 'nobody' : hasModel(installed, model);

/**
 * A mixed share of 0.49 on the graphics processor counts as slow, 0.5 doesn't. Slow means short
 * instructions.
 */
const isSlow = ({ where, gpuShare }: ProcessorShare) =>
  where === 'cpu' || (where === 'mixed' && gpuShare < 0.5);

/**
 * A choice that names no version is never held back.
 */
const needsNewerThan = (version: string | null, { needsOllama }: ModelChoice) =>
  needsOllama !== undefined && !versionAtLeast(version, needsOllama);
