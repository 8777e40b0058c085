// Whether a brain's call makes sense.

import { LEFT_OUT } from '../foundation/text/left-out-codes.ts';
import { SAVED_SECRET } from '../foundation/text/sensitive-data.ts';
import type { ModelToolCall } from '../foundation/vocabulary/records.ts';
import type { CallContext } from './context.ts';
import { ToolRegistry } from './registry.ts';
import type { Tool, ToolDescription, ToolTurn } from './tool.ts';

/** Its input is checked, with defaults filled in. */
export interface CheckedCall {
  call: ModelToolCall;
  tool: Tool;
  description: ToolDescription;
}

export type Change = Pick<CheckedCall, 'tool' | 'description'>;

/** How the answers to calls begin that no tool could have run. */
export const MADE_NO_SENSE = /^(?:Unknown tool|The tool arguments were not valid|Invalid input for)\b/;

/** What stands in a text for what a brain doesn't get to read. Written back, it would take its place. */
export const holdsBlank = (text: string): boolean =>
  [SAVED_SECRET, LEFT_OUT].some((blank) => text.includes(blank));
const HOLDS_BLANK =
  "Not done: what stands in square brackets there is something that you can't read, and it would be gone. Add what is new without writing that text again, or tell them that only they can change it.";

/** The call as it can be judged, or why it can't. */
export async function checkCall(
  context: CallContext,
  { vorl, task, ownerMessage, session, mode }: ToolTurn,
  call: ModelToolCall,
): Promise<CheckedCall | string> {
  const tool = await context.registry.lookup(vorl.id, call.name, session);
  const offered = tool?.sessions.includes(session) && !(tool.activeOnly && mode === 'background');
  if (!tool || !offered) return `Unknown tool "${call.name}".`;
  if (call.parseError !== undefined) {
    return 'The tool arguments were not valid JSON. Re-issue the call with valid JSON.';
  }
  const checked = ToolRegistry.validate(tool, call.input);
  if (!checked.ok) return checked.error;

  const turn = { services: context.services, vorl, task, ownerMessage };
  const input = tool.inFull?.(checked.value, turn) ?? checked.value;
  const description = await ToolRegistry.describe(tool, input, turn);
  const isLost = description.effect !== 'read' && !description.putsBack;
  if (isLost && holdsBlank(JSON.stringify(input))) return HOLDS_BLANK;
  return description.problem ?? { call: { ...call, input }, tool, description };
}
