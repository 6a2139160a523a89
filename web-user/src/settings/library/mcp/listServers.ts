import type { Plugin } from '@qd/contracts/plugin.ts';
import type { Services } from '#app/services/services.ts';

/** The MCP servers of the library by now. Saving under the name of one replaces it. */
export async function listServers(call: Services['call']): Promise<Plugin[]> {
  const { items = [] } = await call('plugin.ListPlugins', {});
  return items.filter(({ kind }) => kind === 'mcp');
}
