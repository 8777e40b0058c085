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
  const { pageSays = [], otherPrices = [], beside = [] } = description;
  const fixed = pageSays.filter((line) => !otherPrices.includes(line));
  return [[callOf(description), ...fixed], beside]
    .map((texts) => texts.map(printOf).join(' '))
    .join('\n')
    .trim();
}

const callOf = ({ summary, details, preview, pin }: ToolDescription): string =>
  JSON.stringify([summary, details, preview ?? null, pin ?? null]);

/** "09:32", "9 Min. 32 Sek.", "2 minutes ago", but neither "500 SEK" nor "500 sek" */
const CLOCK =
  /(?<![\d.,:])(?:(\d\d?(?::[0-5]\d)+)|(\d\d?) ?(?:(m|[Mm]in\p{Ll}*)|s|[Ss]e[cg]\p{Ll}*|[Ss]ek(?:\.|\p{Ll}+)))(?![\p{L}\d])/gu;

export const withoutClocks = (line: string): string => line.replace(CLOCK, '');

/** A text without its clocks, and then what each of them shows. */
function printOf(text: string): string {
  const clocks = [...text.matchAll(CLOCK)].map(([, time, number, isMinutes]) => {
    if (time) return `${time.split(':').reduce((all, part) => all * 60 + Number(part), 0)}t`;
    return `${number}${isMinutes ? 'm' : 's'}`;
  });
  return [sha256Hex(withoutClocks(text)), ...clocks].join(':');
}

/** The card tells the time a while after the page did. */
const SLACK_S = 30;

/** Whether a clock shows now what it must, up or down: a train at 9:12 is another one at 23:42. */
function runsOn(before: string, now: string, seconds: number): boolean {
  const [one, other] = [Number.parseInt(before, 10), Number.parseInt(now, 10)];
  const unit = before.slice(-1);
  const isNear = (each: number) => Math.abs(Math.abs(one - other) * each - seconds) <= each + SLACK_S;
  if (before === now) return true;
  // After "32 Sek." comes "59 Sek.", with a minute less before it.
  if (unit === 's')
    return [one - other, other - one].some((by) => isAround((((by - seconds) % 60) + 60) % 60));
  return unit === 'm' ? isNear(60) : isNear(1) || isNear(60);
}
const isAround = (rest: number): boolean => Math.min(rest, 60 - rest) < SLACK_S / 2;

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
  secondsSince = 0,
): Promise<boolean> {
  const now = await ToolRegistry.describe(tool, input, { services, vorl, task });
  return !now.problem && stillHolds(print, now, secondsSince);
}

export function stillHolds(print: string, now: ToolDescription, secondsSince: number): boolean {
  const { pageSays = [], beside: besideNow = [] } = now;
  const told = Map.groupBy(
    [callOf(now), ...pageSays, ...besideNow].map(printOf),
    (part) => part.split(':', 1)[0],
  );
  const isThere = (part: string) => {
    const [text, ...clocks] = part.split(':');
    return told.get(text)?.some((other) =>
      other
        .split(':')
        .slice(1)
        .every((clock, at) => runsOn(clocks[at] ?? '', clock, secondsSince)),
    );
  };
  const [fixed = [], beside = []] = print.split('\n').map((line) => line.match(/\S+/g) ?? []);
  const gone = beside.filter((part) => !isThere(part));
  return fixed.every(isThere) && gone.length <= beside.length / 2;
}
