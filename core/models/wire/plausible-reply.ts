// A model server may answer anything. What can't be counted or stored stops here.

import type { ModelToolCall } from '../../foundation/vocabulary/records.ts';
import type { TurnResult } from '../model.ts';

const MOST_TOKENS = 1_000_000_000;
const DEEPEST_INPUT = 64;

/** A count of tokens as a server reports it; what is no such count is none. */
export function tokenCount(reported: unknown): number {
  const count = typeof reported === 'string' ? Number(reported) : reported;
  return typeof count === 'number' && count > 0 && count <= MOST_TOKENS ? Math.round(count) : 0;
}

/** A call whose input is nested so deeply that walking it could overflow the stack counts as unreadable. */
export function withoutDeepInputs(result: TurnResult): TurnResult {
  const isTooDeep = ({ input }: ModelToolCall) => nestsDeeperThan(DEEPEST_INPUT, input);
  if (!result.toolCalls.some(isTooDeep)) return result;
  const toolCalls = result.toolCalls.map((call) =>
    isTooDeep(call) ? { ...call, input: {}, parseError: 'Nested too deeply.' } : call,
  );
  // The provider's own form of the reply holds the input too.
  const { native, ...message } = result.message;
  return { ...result, toolCalls, message: { ...message, toolCalls } };
}

function nestsDeeperThan(levels: number, value: unknown): boolean {
  if (typeof value !== 'object' || value === null) return false;
  return levels === 0 || Object.values(value).some((inner) => nestsDeeperThan(levels - 1, inner));
}
