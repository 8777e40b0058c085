// The facts about this computer that decide which brains suit it.

import { commandOutputSync } from '#platform/processes';
import { architecture, memoryBytes, operatingSystem } from '#platform/system';

export interface ComputerInfo {
  /** The operating system as the platform names it; "darwin" is macOS. */
  platform: string;
  arch: string;
  memoryGB: number;
  appleSilicon: boolean;
}

let appleSilicon: boolean | undefined;

export function computerInfo(): ComputerInfo {
  appleSilicon ??= isAppleSilicon();
  return {
    platform: operatingSystem,
    arch: architecture,
    memoryGB: Math.round(memoryBytes / 2 ** 30),
    appleSilicon,
  };
}

/** Built for Intel, this program can still be running on Apple silicon, translated; only the system knows. */
function isAppleSilicon(): boolean {
  if (operatingSystem !== 'darwin') return false;
  if (architecture === 'arm64') return true;
  try {
    return commandOutputSync('sysctl', ['-n', 'hw.optional.arm64'], 2000).trim() === '1';
  } catch {
    return false;
  }
}
