import type { McpServerSpec } from '@qd/contracts/plugin.ts';

/** Where a server stands, or the line that starts it. */
export function serverPlace(mcp: McpServerSpec): string {
  return mcp.transport === 'http'
    ? mcp.url
    : [mcp.command, ...(mcp.args ?? [])].filter(Boolean).join(' ');
}
