/*
 * Keeps each workspace's library of plugins, skills and MCP servers, and what each machine has
 * reported of its own extensions. Servers enter the library through `plugin.SavePlugin`, reported
 * items through `shareItem`, which also writes the new plugin's id into the machine's record. That
 * link survives later reports in `keepInventory` and is shown only while the plugin is still in
 * the library. Lookups go through `pluginsOf`, which narrows the table to what the caller owns,
 * and plugins leave through `shownPlugin`, which takes off the internal fields.
 */
import { randomUUID } from 'node:crypto';
import type {
  KeptInventory,
  MachineError,
  MachineInventory,
  SharedItem,
  SharedPlugin,
} from '@qd/contracts/machineSocket.ts';
import type {
  InventoryRecord,
  ListInventoryResponse,
  ListPluginsResponse,
  McpServerSpec,
  Plugin,
} from '@qd/contracts/plugin.ts';
import type { Uploads } from '../http/uploads.ts';
import {
  owns,
  ServiceError,
  type CallContext,
  type OperationHandlers,
  type Owner,
  type Params,
} from '../operation.ts';
import { invalid, readFlag, readText, requireText } from '../params.ts';
import { workspaceOf } from '../people.ts';
import { defineTable, type ServiceState } from '../state.ts';
import { machineOf, ownMachines, shownMachine } from './machines.ts';
import { secretsIn } from './secrets.ts';
import { ownWorkspace } from './workspace.ts';

interface KeptPlugin extends Plugin {
  workspace_id: string;
  /** The upload that holds the files of a skill or plugin. */
  files_id?: string;
}

export const plugins = defineTable<KeptPlugin>('plugins');

/** What a machine has reported of its extensions. */
export interface Inventory {
  /**
   * While this is false, `plugin.ListInventory` hides the items, though they may still be kept
   * here.
   */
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
export const pluginHandlers = (uploads: Uploads) =>
  ({
    'plugin.ListPlugins': (_params, context): ListPluginsResponse => ({
      items: pluginsOf(context).map(shownPlugin),
    }),

    /** Only servers are made here; plugins and skills come from machines. */
    'plugin.SavePlugin'(params, context): Plugin {
      if (requireText(params, 'kind') !== 'mcp') throw invalid('kind');
      const name = requireText(params, 'name');
      const mcp = readServer(params);
      // Name and kind together identify a server, so saving under a known name changes that entry,
      // while a skill of the same name is left alone.
      const known = pluginsOf(context).find(
        (plugin) => plugin.kind === 'mcp' && plugin.name === name,
      );
      // The known entry is spread first, so its id and other fields stay. `mcp` is replaced as a
      // whole: headers left out of the call are gone. The switch is taken from the call, else from
      // the known entry, else it is on.
      return keep(context, {
        ...(known ?? { plugin_id: `pl_${randomUUID()}`, kind: 'mcp', name }),
        enabled: readFlag(params, 'enabled') ?? known?.enabled ?? true,
        mcp,
        workspace_id: ownWorkspace({}, context).workspace_id,
      });
    },

    'plugin.SetPluginEnabled'(params, context): Plugin {
      // A call without the flag switches the plugin off.
      const enabled = readFlag(params, 'enabled') ?? false;
      return keep(context, { ...pluginOf(params, context), enabled });
    },

    async 'plugin.DeletePlugin'(params, context): Promise<void> {
      const { plugin_id, builtin, files_id } = pluginOf(params, context);
      if (builtin) throw new ServiceError('FORBIDDEN');
      // The entry goes before its files, so the library never lists a plugin whose upload is
      // already removed, even if the removal fails.
      plugins(context.state).delete(plugin_id);
      if (files_id !== undefined) await uploads.remove(files_id);
    },

    'plugin.ListInventory'(params, context): ListInventoryResponse {
      const all = ownMachines(context, readText(params, 'workspace_id')).flatMap(
        ({ machine_id }) => {
          // A machine without an inventory is missing from both `items` and `machines`, unlike one
          // that is switched off, which still appears in `machines`.
          const inventory = inventories(context.state).get(machine_id);
          return inventory ? [{ machine_id, ...inventory }] : [];
        },
      );
      const wanted = readText(params, 'machine_id');
      // Built from everything the caller owns, not just the workspace asked for.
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
      // The items are carried over, so switching off only hides them and switching on again shows
      // them without a new report.
      const { items = [] } = inventories(context.state).get(machine.machine_id) ?? {};
      const sync_enabled = readFlag(params, 'enabled') ?? false;
      inventories(context.state).set(machine.machine_id, { sync_enabled, items });
      return shownMachine(machine);
    },
  }) satisfies OperationHandlers;

/** Replaces what a machine has reported before. What was shared from it stays known as such. */
export function keepInventory(
  state: ServiceState,
  machineId: string,
  { sync_enabled, items }: MachineInventory,
): KeptInventory {
  const before = inventories(state).get(machineId)?.items ?? [];
  const records = items.map((record): InventoryRecord => {
    // Links are matched by `item_id` against the previous report only. If `a` was shared as `pl_1`
    // and the machine now reports `a` and `b`, `a` keeps `pl_1` and `b` has none. An item missing
    // from one report has lost its link when it comes back.
    const id = before.find(({ item_id }) => item_id === record.item_id)?.promoted_plugin_id;
    return { ...record, ...(id !== undefined && { promoted_plugin_id: id }) };
  });
  inventories(state).set(machineId, { sync_enabled, items: records });
  return { items: records };
}

export interface ShareOptions {
  owner: Owner;
  uploads: Pick<Uploads, 'keep'>;
  machineId: string;
}

/** Makes an item that a machine has reported part of its user's library. */
export async function shareItem(
  { item_id, mcp, files, secrets: names = [] }: SharedItem,
  { owner, uploads, machineId }: ShareOptions,
): Promise<SharedPlugin | { error: MachineError }> {
  const { state, user } = owner;
  const { workspace_id = '' } = workspaceOf(state, user) ?? {};
  const inventory = inventories(state).get(machineId);
  const item = inventory?.items.find((record) => record.item_id === item_id)?.item;
  // An MCP item must come with `mcp`, and any other kind must come without it. For a skill without
  // `mcp` both sides are true and the item passes; for an MCP item without it they differ and it
  // is refused.
  if (!inventory || !item || (mcp === undefined) !== (item.kind !== 'mcp')) {
    return refusal('not_found', 'The machine has not reported this item');
  }
  const { kind, version, has_hooks, family } = item;
  // A plugin's name ends with where it comes from, as in "review@market".
  const name = kind === 'plugin' ? item.name.replace(/(?<=.)@[^@]*$/s, '') : item.name;
  // The shortened name is compared, so a plugin `review@market` clashes with a plugin `review`,
  // but not with a skill of that name. Only the part from the last `@` is cut, and a name that
  // merely starts with `@` stays whole. Unlike a save, sharing never replaces an entry.
  if (pluginsOf(owner).some((plugin) => plugin.kind === kind && plugin.name === name)) {
    return refusal('plugin_exists', 'The library has an item of this name');
  }
  const known = new Set(
    secretsIn({ scope: 'workspace', scope_id: workspace_id }, owner).map(nameOf),
  );
  // An item that names no secrets passes, since `names` is then empty.
  if (!names.every((secret) => known.has(secret))) {
    return refusal('secret_not_found', 'The workspace has no secret of this name');
  }
  let server: McpServerSpec | undefined;
  try {
    // `readServer` expects the parameters of a call, hence the wrapping object. It throws where
    // this function answers with a refusal, so its errors are translated here; anything other than
    // a `ServiceError` goes on to the caller.
    server = mcp && readServer({ mcp });
  } catch (error) {
    if (error instanceof ServiceError) return refusal('plaintext_secret', error.message);
    throw error;
  }

  const archive = files === undefined ? undefined : Buffer.from(files, 'base64');
  // The upload is awaited while the entry is being built. If it fails, the function throws before
  // either table is touched.
  const plugin: KeptPlugin = {
    plugin_id: `pl_${randomUUID()}`,
    kind,
    name,
    enabled: true,
    workspace_id,
    source: 'promoted',
    promoted_from: { machine_id: machineId },
    has_hooks,
    ...(version !== undefined && { version }),
    ...(server && { mcp: server }),
    ...(kind === 'plugin' && { compat: [{ harness: family }] }),
    ...(archive && {
      files_id: await uploads.keep({ name: `${name}.zip`, content_type: ZIP }, archive),
    }),
  };
  plugins(state).set(plugin.plugin_id, plugin);
  const items = inventory.items.map((record) =>
    record.item_id === item_id ? { ...record, promoted_plugin_id: plugin.plugin_id } : record,
  );
  // Recording the link is what makes `plugin.ListInventory` show the item as shared.
  inventories(state).set(machineId, { ...inventory, items });
  return { plugin: shownPlugin(plugin) };
}

const ZIP = 'application/zip';

function refusal(code: string, message: string): { error: MachineError } {
  return { error: { code, message } };
}

const nameOf = ({ name }: { name: string }): string => name;

function pluginsOf(owner: Owner): KeptPlugin[] {
  // Reads the whole table and keeps what `owns` allows, across all workspaces of the caller.
  return [...plugins(owner.state).values()].filter(({ workspace_id }) => owns(owner, workspace_id));
}

function pluginOf(params: Params, owner: Owner): KeptPlugin {
  const id = requireText(params, 'plugin_id');
  // Searching only the caller's own plugins makes a foreign id fail with NOT_FOUND, just like an
  // unknown one.
  const plugin = pluginsOf(owner).find(({ plugin_id }) => plugin_id === id);
  if (!plugin) throw new ServiceError('NOT_FOUND');
  return plugin;
}

/**
 * Stores under `plugin_id`, so an entry with a known id is replaced entirely; callers have to
 * spread the old one themselves to keep its fields.
 */
function keep({ state }: CallContext, plugin: KeptPlugin): Plugin {
  plugins(state).set(plugin.plugin_id, plugin);
  return shownPlugin(plugin);
}

/**
 * Drops the workspace and the id of the upload, which are not part of the `Plugin` that clients
 * see.
 */
function shownPlugin({
  workspace_id: _workspace,
  files_id: _files,
  ...plugin
}: KeptPlugin): Plugin {
  return plugin;
}

/**
 * Builds a new object from the fields it knows, so anything else a caller puts into `mcp` is not
 * stored. A missing `mcp` becomes an empty object, has no transport and is refused as invalid.
 */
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
  // The reference may sit inside longer text: `Bearer ${TEA_TOKEN}` passes and `Bearer abc`
  // doesn't. A name can't start with a digit, so `${1X}` is no reference.
  const isReference = (value: unknown) =>
    typeof value === 'string' && /\$\{[A-Za-z_]\w*\}/.test(value);
  if (!Object.values(values).every(isReference)) {
    // `reason` lets a client tell this refusal from other invalid arguments, and `field` says
    // whether headers or environment variables were at fault.
    const details = { field, reason: 'plaintext_secret' };
    throw new ServiceError('INVALID_ARGUMENT', PLAIN_VALUE, details);
  }
  return values as Record<string, string>;
}

function isListOfTexts(value: unknown): value is string[] {
  return Array.isArray(value) && value.every((item) => typeof item === 'string');
}
