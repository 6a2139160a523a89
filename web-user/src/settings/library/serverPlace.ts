import type { McpServerSpec } from '@qd/contracts/plugin.ts';
import { markUnseen } from '#kit/text/unseen.ts';

/** Where a server stands, or the line that starts it, for the user to read. */
export function serverPlace(mcp: McpServerSpec): string {
  return markUnseen(
    mcp.transport === 'http'
      ? mcp.url
      : [mcp.command, ...(mcp.args ?? [])].filter(Boolean).join(' '),
  );
}
