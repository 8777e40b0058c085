import type { ServerSpec } from '../../vocabulary/records.ts';
import type { McpClient, McpListeners } from './mcp/session.ts';

export type { McpClient, McpTool } from './mcp/session.ts';

/** Connects to an MCP server. When that fails or `signal` aborts it, nothing is left running. */
export async function openMcpClient(
  spec: ServerSpec,
  signal: AbortSignal,
  listeners: McpListeners,
): Promise<McpClient> {
  // The library takes half a second to load.
  const { connect } = await import('./mcp/session.ts');
  return connect(spec, signal, listeners);
}
