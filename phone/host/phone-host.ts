/*
 * Takes each ask of the engine to what can answer it: the brain, its files, the copies of the
 * database, or the bridge to the phone. Asks come in through `handle`, while `brain` and `copies`
 * can also be used directly. The brain reaches the files and the memory through callbacks, so it
 * works with the same ones as the status: a load that fails is noted in the files, and the next
 * status is made from them.
 */
import { toBase64 } from '../../core/foundation/crypto.ts';
import { withTimeLimit } from '../../core/foundation/time-limits.ts';
import { BrainFiles } from '../brain/brain-files.ts';
import { SMALLEST_BRAIN } from '../brain/catalogue.ts';
import type { BrainJournal } from '../brain/journal.ts';
import { measureMemory, type PhoneMemory } from '../brain/memory.ts';
import { OnDeviceBrain } from '../brain/on-device-brain.ts';
import type { PhoneBridge } from '../bridge/bridge.ts';
import type { BrainDelta, PhoneAsk, PhoneAsks, PhoneBrainStatus } from '../messages.ts';
import type { Marks } from './marks.ts';
import { SnapshotCopies } from './snapshot-copies.ts';

export interface PhoneHostOptions {
  bridge: PhoneBridge;
  /** As far as the web view knows. */
  memoryGB: number;
  journal: BrainJournal;
  marks: Marks;
}

const VAULT_KEY = 'kelvo.vaultKey';
const PAGE_LIMITS = { connectTimeout: 15_000, readTimeout: 30_000 };

/** Does for the engine what only the app can do: think, download, reach the network, and keep the key and the copies. */
export class PhoneHost {
  readonly brain: OnDeviceBrain;
  readonly copies: SnapshotCopies;
  readonly #needs: PhoneHostOptions;
  readonly #files: BrainFiles;
  #measured: Promise<PhoneMemory> | undefined;

  constructor(options: PhoneHostOptions) {
    const { bridge, journal, marks } = options;
    this.#needs = options;
    this.#files = new BrainFiles(bridge);
    this.copies = new SnapshotCopies(bridge.files, marks);
    this.brain = new OnDeviceBrain({
      runtime: () => bridge.modelRuntime(),
      installed: () => this.#files.installed(),
      noteLoad: (model, isSound) => this.#files.noteLoad(model, isSound),
      memory: () => this.memory(),
      journal,
    });
  }

  async handle({ what, args }: PhoneAsk, onDelta: (delta: BrainDelta) => void): Promise<unknown> {
    switch (what) {
      case 'brain.run':
        return this.brain.run(args, onDelta);
      case 'brain.stop':
        return this.brain.stop(args.run);
      case 'models.status':
        return withTimeLimit(this.#status(), 10_000, 'asking the phone about its brains');
      case 'models.pull':
        return this.#files.pull(args);
      case 'models.cancel':
        return this.#files.cancel();
      case 'models.unload':
        return this.brain.unload();
      case 'net.fetch':
        // The fixed fields come last, so nothing in `args` can replace the method or the limits.
        return this.#needs.bridge.request({ ...args, method: 'GET', ...PAGE_LIMITS });
      case 'net.lan':
        return this.#lan(args);
      case 'keys.vault':
        return this.#vaultKey(args.legacy);
      case 'db.save':
        return this.copies.save(args.bytes, args.memory);
      case 'db.load':
        return this.copies.load();
    }
  }

  memory(): Promise<PhoneMemory> {
    const { bridge, memoryGB, journal } = this.#needs;
    // Keeps the promise rather than its result, so callers that come while the phone is still
    // being measured share that one measurement.
    this.#measured ??= measureMemory(bridge, memoryGB, journal);
    return this.#measured;
  }

  async #status(): Promise<PhoneBrainStatus> {
    // In this order: a download that is done has its brain among the installed.
    const download = await this.#files.download();
    // Not the same list as the brain gets: one whose load failed is missing here, yet it can still
    // be run, and returns once a load succeeds.
    const installed = await this.#files.usable();
    const { starting, fitOf, memoryGB, isReported } = await this.memory();
    // Gives both the chat memory of each brain and the list of those too big. The smallest is left
    // out of that list even if it doesn't fit, so there is one to fall back on.
    const fits = installed.map(({ model }) => fitOf(model));
    return {
      installed,
      download,
      gpu: this.brain.gpu || this.#needs.bridge.platform() === 'ios',
      contextLength: starting.contextLength,
      startingBrain: starting.model,
      ...(isReported && { memoryGB }),
      contextByModel: Object.fromEntries(fits.map(({ model, contextLength }) => [model, contextLength])),
      tooBig: fits.filter((fit) => !fit.fits && fit.model !== SMALLEST_BRAIN.model).map(({ model }) => model),
    };
  }

  #lan({ timeoutMs, ...request }: PhoneAsks['net.lan']['args']) {
    // Connecting gets 8 seconds at most: a `timeoutMs` of 30000 gives 8000 to connect and 30000 to
    // read, while 5000 gives 5000 for both.
    const limits = { connectTimeout: Math.min(timeoutMs, 8000), readTimeout: timeoutMs };
    return this.#needs.bridge.request({ ...request, method: 'POST', ...limits });
  }

  /**
   * A key from the database goes first and replaces a stored one, without reading it. Otherwise
   * the stored key is used, and a new one of 32 random bytes is made only if the storage answers
   * that it has none. An error while reading passes to the caller.
   */
  async #vaultKey(legacy: string | null): Promise<string> {
    const { secret } = this.#needs.bridge;
    const stored = legacy ? null : await secret.get(VAULT_KEY);
    if (stored) return stored;
    const key = legacy ?? toBase64(crypto.getRandomValues(new Uint8Array(32)));
    // Stored before it's returned, so the engine never gets a key that the next start couldn't
    // find.
    await secret.set(VAULT_KEY, key);
    return key;
  }
}
