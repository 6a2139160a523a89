import type { Services } from '#app/services/services.ts';

/** What the MCP servers of the library are called now. Saving under such a name replaces one. */
export async function listServerNames(call: Services['call']): Promise<string[]> {
  const { items = [] } = await call('plugin.ListPlugins', {});
  return items.filter(({ kind }) => kind === 'mcp').map(({ name }) => name);
}
