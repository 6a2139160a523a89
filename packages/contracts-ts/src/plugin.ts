import type { HarnessId } from './common.ts';

export type PluginKind = 'plugin' | 'skill' | 'mcp';

/** An extension of agents in a workspace's library: a plugin, a skill or an MCP server. */
export interface Plugin {
  plugin_id: string;
  kind: PluginKind;
  name: string;
  version?: string;
  /** Cloud tasks load it. */
  enabled: boolean;
  /** `promoted` when it was shared from a machine. */
  source?: 'promoted' | (string & {});
  promoted_from?: { machine_id: string };
  /** It can run commands before or after tool calls. */
  has_hooks?: boolean;
  builtin?: boolean;
  /** Of MCP servers alone. */
  mcp?: McpServerSpec;
  /** The agents that it is made for; any when absent. */
  compat?: { harness: HarnessId | (string & {}) }[];
}

/** How an MCP server is reached. Values of `env` and `headers` refer to variables, as `${NAME}`. */
export type McpServerSpec =
  | { transport: 'stdio'; command: string; args?: string[]; env?: Record<string, string> }
  | { transport: 'http'; url: string; headers?: Record<string, string> };

export interface ListPluginsResponse {
  items?: Plugin[];
}

/** Under an existing name, it changes that server. */
export interface SavePluginRequest {
  kind: PluginKind;
  name: string;
  mcp?: McpServerSpec;
  enabled?: boolean;
}

/** An extension that is installed on a machine, as the machine has reported it. */
export interface InventoryRecord {
  item_id: string;
  item: InventoryRecordItem;
  /** The switch on that machine. */
  enabled: boolean;
  /** The plugin of the library that was made from it. */
  promoted_plugin_id?: string;
}

export interface InventoryRecordItem {
  /** The tool that it is installed for. */
  family: string;
  kind: PluginKind;
  scope: string;
  name: string;
  version?: string;
  description?: string;
  has_hooks?: boolean;
  /** It holds a credential as plain text. */
  has_plaintext_secret?: boolean;
  mcp_summary?: { transport: 'stdio' | 'http' | (string & {}); command?: string; url?: string };
}

export interface ListInventoryResponse {
  items?: InventoryRecord[];
  machines?: { machine_id: string; sync_enabled: boolean }[];
}
