// What the owner approved is what runs: a print of the call's description shows whether anything changed since.

import { sha256Hex } from '../foundation/crypto.ts';
import { ROW_KEYS } from '../foundation/storage/row-keys.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import type { CallContext } from './context.ts';
import { ToolRegistry } from './registry.ts';
import type { DescribeContext, Tool, ToolDescription } from './tool.ts';

/** Told to a project whose yes didn't hold. */
export const CHANGED =
  "That isn't what they were asked about any more (something it names has changed since the card), so nothing was " +
  "done. Look again at what's there and ask them again if it's still what you want.";

type Prints = Pick<CallContext, 'store'>;

const keyOf = (approvalId: string) => ROW_KEYS.approvalPrint + approvalId;

/** Prints of all that must stay as it is, and in a second line of that of which half may go. */
export function approvalPrint(description: ToolDescription): string {
  const { summary, details, preview, pin, beside = [], pageSays = [] } = description;
  const call = JSON.stringify([summary, details, preview ?? null, pin ?? null]);
  const fixed = [call, ...pageSays.map(withoutClocks)];
  return [fixed, beside.map(withoutClocks)]
    .map((texts) => texts.map(sha256Hex).join(' '))
    .join('\n')
    .trim();
}

/** "Yours for 09:32", "noch 9 Min. 32 Sek.", "2 minutes ago", but neither "500 SEK" nor "500 sek", nor a table at "20:00" */
export const withoutClocks = (line: string): string =>
  line.replace(
    /(?<![\d.,])\d\d?(?:(?!:(?:00|15|30|45)(?![:\d]))(?::\d\d)+| ?(?:m|s|[Mm]in\p{Ll}*|[Ss]e[cg]\p{Ll}*|[Ss]ek(?:\.|\p{Ll}+))(?!\p{L}))/gu,
    '',
  );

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

/** Whether all that the card told still holds. Away from the button, a page may say more by now: an advert, or a greeting. */
export async function approvalStillMatches(
  { services }: Pick<CallContext, 'services'>,
  print: string,
  tool: Tool,
  input: JsonObject,
  { vorl, task }: Omit<DescribeContext, 'services'>,
): Promise<boolean> {
  const now = await ToolRegistry.describe(tool, input, { services, vorl, task });
  const holds = new Set(approvalPrint(now).split(/\s/));
  const [fixed = [], beside = []] = print.split('\n').map((line) => line.match(/\S+/g) ?? []);
  const gone = beside.filter((part) => !holds.has(part));
  return !now.problem && fixed.every((part) => holds.has(part)) && gone.length <= beside.length / 2;
}
