// What the owner approved is what runs: a print of the call's description shows whether anything changed since.

import { sha256Hex } from '../foundation/crypto.ts';
import { ROW_KEYS } from '../foundation/storage/row-keys.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import type { CallContext } from './context.ts';
import { ToolRegistry } from './registry.ts';
import type { DescribeContext, Tool, ToolDescription } from './tool.ts';

type Prints = Pick<CallContext, 'store'>;

const keyOf = (approvalId: string) => ROW_KEYS.approvalPrint + approvalId;

export function approvalPrint({ summary, details, preview, pin }: ToolDescription): string {
  return sha256Hex(JSON.stringify([summary, details, preview ?? null, pin ?? null]));
}

export function keepApprovalPrint({ store }: Prints, approvalId: string, description: ToolDescription): void {
  store.setKv(keyOf(approvalId), approvalPrint(description));
}

/** Gives the print once: reading it removes it. */
export function takeApprovalPrint(context: Prints, approvalId: string): string | null {
  const print = context.store.getKv(keyOf(approvalId));
  if (print !== null) clearApprovalPrint(context, approvalId);
  return print;
}

export function clearApprovalPrint({ store }: Prints, approvalId: string): void {
  store.deleteKv(keyOf(approvalId));
}

export async function approvalStillMatches(
  { services }: Pick<CallContext, 'services'>,
  print: string,
  tool: Tool,
  input: JsonObject,
  { vorl, task }: Omit<DescribeContext, 'services'>,
): Promise<boolean> {
  const now = await ToolRegistry.describe(tool, input, { services, vorl, task });
  return !now.problem && approvalPrint(now) === print;
}
