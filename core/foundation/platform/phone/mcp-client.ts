/*
 * Rejects every attempt to open an MCP client, with a message chosen by its `type`.
 */
import type * as computer from '../computer/mcp-client.ts';

export const openMcpClient: typeof computer.openMcpClient = async ({ type }) => {
  throw new Error(
    type === 'stdio'
      ? "Streams between programs aren't available on the phone."
      : "Apps aren't available on the phone.",
  );
};
