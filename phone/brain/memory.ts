import { consoleLogger as log } from '../../core/foundation/logger.ts';
import { errorMessage } from '../../core/foundation/text/text.ts';
import { withTimeLimit } from '../../core/foundation/time-limits.ts';
import type { PhoneBridge } from '../bridge/bridge.ts';
import type { BrainFit } from './catalogue.ts';
import {
  availableEstimate,
  contextFor,
  findPhoneModel,
  fitContext,
  memoryGBFromBytes,
  PHONE_MODELS,
  startingBrain,
} from './catalogue.ts';
import type { BrainJournal } from './journal.ts';

/** How much memory this phone has for a brain. */
export interface PhoneMemory {
  memoryGB: number;
  /** The phone said so; otherwise it is assumed. */
  isReported: boolean;
  starting: BrainFit;
  fitOf(model: string): BrainFit;
  describe(): string;
}

/** Ask it once, before a brain is loaded: that would take of what is free. */
export async function measureMemory(
  bridge: PhoneBridge,
  assumedGB: number,
  journal: BrainJournal,
): Promise<PhoneMemory> {
  const report = await memoryReport(bridge);
  const memoryGB = report ? memoryGBFromBytes(report.deviceTotalBytes) : assumedGB;
  const available = report?.processFreeBytes || availableEstimate(bridge.platform(), memoryGB);
  const { skip, contexts } = journal.limits;

  function fitOf(model: string): BrainFit {
    const entry = findPhoneModel(model);
    return entry
      ? fitContext(entry, available, contexts[model])
      : { model, contextLength: contextFor(assumedGB), fits: true };
  }

  const describe = () =>
    [
      report
        ? `phone: ${memoryGB} GB, the app may use about ${(available / 1e9).toFixed(1)} GB before it's closed`
        : `phone: memory not reported (assumed ${memoryGB} GB)`,
      ...PHONE_MODELS.map(({ model }) => fitOf(model)).map(
        ({ model, contextLength, fits }) =>
          `${model}: chat memory ${contextLength} tokens${fits ? '' : ' (does not fit)'}`,
      ),
    ].join('\n');

  const starting = startingBrain(memoryGB, available, skip, contexts);
  return { memoryGB, isReported: report !== null, starting, fitOf, describe };
}

async function memoryReport(bridge: PhoneBridge) {
  if (bridge.platform() !== 'ios') return null;
  try {
    const asked = bridge.modelRuntime().memoryStatus();
    const report = await withTimeLimit(asked, 3000, 'asking the phone how much memory it has');
    return report.deviceTotalBytes > 0 ? report : null;
  } catch (error) {
    log.warn("couldn't ask the phone how much memory it has", { error: errorMessage(error) });
    return null;
  }
}
