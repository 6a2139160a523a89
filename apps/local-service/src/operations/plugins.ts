import { randomUUID } from 'node:crypto';
import type {
  InventoryRecord,
  ListInventoryResponse,
  ListPluginsResponse,
  McpServerSpec,
  Plugin,
} from '@qd/contracts/plugin.ts';
import {
  owns,
  ServiceError,
  type CallContext,
  type OperationHandlers,
  type Owner,
  type Params,
} from '../operation.ts';
import { invalid, readFlag, readText, requireText } from '../params.ts';
import { defineTable } from '../state.ts';
import { machineOf, ownMachines, shownMachine } from './machines.ts';
import { ownWorkspace } from './workspace.ts';

interface KeptPlugin extends Plugin {
  workspace_id: string;
}

export const plugins = defineTable<KeptPlugin>('plugins');

/** What a machine has reported of its extensions. */
export interface Inventory {
  sync_enabled: boolean;
  items: InventoryRecord[];
}

/** By machine. */
export const inventories = defineTable<Inventory>('inventories');

const PLAIN_VALUE = {
  zh: '环境变量和请求头的值必须引用变量，例如 ${NAME}',
  en: 'Values of environment variables and headers must refer to a variable, as in ${NAME}.',
};

/** The library of extensions that a workspace's agents can load. */
export const pluginHandlers: OperationHandlers = {
  'plugin.ListPlugins': (_params, context): ListPluginsResponse => ({
    items: pluginsOf(context).map(shownPlugin),
  }),

  /** Only servers are made here; plugins and skills come from machines. */
  'plugin.SavePlugin'(params, context): Plugin {
    if (requireText(params, 'kind') !== 'mcp') throw invalid('kind');
    const name = requireText(params, 'name');
    const mcp = readServer(params);
    const known = pluginsOf(context).find(
      (plugin) => plugin.kind === 'mcp' && plugin.name === name,
    );
    return keep(context, {
      ...(known ?? { plugin_id: `pl_${randomUUID()}`, kind: 'mcp', name }),
      enabled: readFlag(params, 'enabled') ?? known?.enabled ?? true,
      mcp,
      workspace_id: ownWorkspace({}, context).workspace_id,
    });
  },

  'plugin.SetPluginEnabled'(params, context): Plugin {
    const enabled = readFlag(params, 'enabled') ?? false;
    return keep(context, { ...pluginOf(params, context), enabled });
  },

  'plugin.DeletePlugin'(params, context): void {
    const { plugin_id, builtin } = pluginOf(params, context);
    if (builtin) throw new ServiceError('FORBIDDEN');
    plugins(context.state).delete(plugin_id);
  },

  'plugin.ListInventory'(params, context): ListInventoryResponse {
    const all = ownMachines(context, readText(params, 'workspace_id')).flatMap(({ machine_id }) => {
      const inventory = inventories(context.state).get(machine_id);
      return inventory ? [{ machine_id, ...inventory }] : [];
    });
    const wanted = readText(params, 'machine_id');
    const shared = new Set(pluginsOf(context).map(({ plugin_id }) => plugin_id));
    return {
      items: all
        .filter(({ machine_id }) => machine_id === (wanted ?? machine_id))
        .flatMap(({ items, sync_enabled }) => (sync_enabled ? items : []))
        // Nothing stays shared when its copy in the library is gone.
        .map(({ promoted_plugin_id: id, ...record }) =>
          id !== undefined && shared.has(id) ? { ...record, promoted_plugin_id: id } : record,
        ),
      machines: all.map(({ machine_id, sync_enabled }) => ({ machine_id, sync_enabled })),
    };
  },

  /** A computer's own program decides whether it reports. */
  'machine.SetInventorySync'(params, context) {
    const machine = machineOf(params, context);
    if (machine.kind !== 'cloud_vm') throw new ServiceError('FORBIDDEN');
    const { items = [] } = inventories(context.state).get(machine.machine_id) ?? {};
    const sync_enabled = readFlag(params, 'enabled') ?? false;
    inventories(context.state).set(machine.machine_id, { sync_enabled, items });
    return shownMachine(machine);
  },
};

function pluginsOf(owner: Owner): KeptPlugin[] {
  return [...plugins(owner.state).values()].filter(({ workspace_id }) => owns(owner, workspace_id));
}

function pluginOf(params: Params, owner: Owner): KeptPlugin {
  const id = requireText(params, 'plugin_id');
  const plugin = pluginsOf(owner).find(({ plugin_id }) => plugin_id === id);
  if (!plugin) throw new ServiceError('NOT_FOUND');
  return plugin;
}

function keep({ state }: CallContext, plugin: KeptPlugin): Plugin {
  plugins(state).set(plugin.plugin_id, plugin);
  return shownPlugin(plugin);
}

function shownPlugin({ workspace_id: _workspace, ...plugin }: KeptPlugin): Plugin {
  return plugin;
}

function readServer(params: Params): McpServerSpec {
  const spec = (params.mcp ?? {}) as Params;
  if (spec.transport === 'http') {
    const headers = readReferences(spec, 'headers');
    return { transport: 'http', url: requireText(spec, 'url'), ...(headers && { headers }) };
  }
  if (spec.transport !== 'stdio') throw invalid('mcp');
  const { args } = spec;
  const env = readReferences(spec, 'env');
  if (args !== undefined && !isListOfTexts(args)) throw invalid('args');
  return {
    transport: 'stdio',
    command: requireText(spec, 'command'),
    ...(args && { args }),
    ...(env && { env }),
  };
}

/** The whole workspace reads these values, so none may be a secret itself. */
function readReferences(spec: Params, field: string): Record<string, string> | undefined {
  const values = spec[field];
  if (values === undefined) return undefined;
  if (typeof values !== 'object' || values === null) throw invalid(field);
  const isReference = (value: unknown) =>
    typeof value === 'string' && /\$\{[A-Za-z_]\w*\}/.test(value);
  if (!Object.values(values).every(isReference)) {
    const details = { field, reason: 'plaintext_secret' };
    throw new ServiceError('INVALID_ARGUMENT', PLAIN_VALUE, details);
  }
  return values as Record<string, string>;
}

function isListOfTexts(value: unknown): value is string[] {
  return Array.isArray(value) && value.every((item) => typeof item === 'string');
}
