/*
 * Keeps plugins, inventory records and the sync switch in variables that the service's answers and
 * the device's inventory share, so what one side changes the other can list. Service calls and
 * most device requests pass through `ask`, which logs them and lets `guard` delay or refuse them
 * before anything is read or changed. `env` is what settings code gets, while `takeCalls` and
 * `pluginNames` show a test what came of it.
 */
import type { Machine } from '@qd/contracts/machine.ts';
import type { InventoryRecord, Plugin, PluginKind } from '@qd/contracts/plugin.ts';
import type { DeviceInventory, InventoryItem } from '#app/settings-bridge/index.ts';
import type { SettingsEnv } from '#app/settingsEnv.ts';

type Body = Record<string, unknown>;

export interface FakeLibraryOptions {
  plugins?: Plugin[];
  machines?: Machine[];
  /** What the workspace knows of this computer. */
  records?: InventoryRecord[];
  /** What a scan of this computer finds. */
  found?: InventoryItem[];
  syncOn?: boolean;
  secretNames?: string[];
  /** Ends when this computer knows which machine it is. */
  recognition?: Promise<void>;
  /** Holds a request of the service or the computer back, or refuses it by throwing. */
  guard?: (operation: string, body: Body) => void | Promise<void>;
}

export const hereMachine: Machine = {
  ...{ machine_id: 'm1', device_id: 'd1', kind: 'desktop', name: 'Laptop', status: 'online' },
};

export const foundItem = (
  name: string,
  kind: PluginKind = 'skill',
  fields: Partial<InventoryItem> = {},
): InventoryItem => ({
  ...{ family: 'claude_code', scope: 'user', kind, name },
  ...{ hasHooks: false, hasPlaintextSecret: false, reported: false, ...fields },
});

/**
 * Turns what a scan found into the record a workspace keeps, with the two flags renamed to snake
 * case. Fields of `item` are merged into the inner item, the others into the record itself.
 * `foundItem('lint')` gets the id `item lint`.
 */
export const recordOf = (
  { family, scope, kind, name, hasHooks, hasPlaintextSecret }: InventoryItem,
  { item, ...fields }: Partial<Omit<InventoryRecord, 'item'>> & { item?: object } = {},
): InventoryRecord => ({
  item_id: `item ${name}`,
  item: {
    ...{ family, scope, kind, name },
    ...{ has_hooks: hasHooks, has_plaintext_secret: hasPlaintextSecret, ...item },
  },
  enabled: true,
  ...fields,
});

/** A workspace's library, and this computer beside it. Both change as the real ones do. */
export function fakeLibrary(options: FakeLibraryOptions = {}) {
  let { plugins = [], records = [], syncOn = true } = options;
  const { machines = [hereMachine], found = [], secretNames = [], guard } = options;
  const calls: Body[] = [];

  const without = (id: unknown) => plugins.filter(({ plugin_id }) => plugin_id !== id);
  const answers: Record<string, (body: Body) => unknown> = {
    'plugin.ListPlugins': () => ({ items: plugins }),
    'plugin.SavePlugin': (body) => {
      // A plugin of the same kind and name is saved over and keeps its id. Otherwise the name
      // gives the id, as in `new lint` for `lint`.
      const { plugin_id = `new ${String(body.name)}` } =
        plugins.find(({ kind, name }) => kind === body.kind && name === body.name) ?? {};
      // `body` comes last, so its own `plugin_id` or `enabled` wins. Nothing of the former plugin
      // is merged in: fields that `body` lacks are gone.
      const saved = { plugin_id, enabled: true, ...body } as Plugin;
      plugins = [...without(saved.plugin_id), saved];
      return saved;
    },
    'plugin.SetPluginEnabled': ({ plugin_id, enabled }) => ({
      ...plugins.find((plugin) => plugin.plugin_id === plugin_id),
      enabled,
    }),
    'plugin.DeletePlugin': ({ plugin_id }) => {
      plugins = without(plugin_id);
    },
    'plugin.ListInventory': ({ machine_id }) => ({
      items: machine_id === 'm1' && syncOn ? records : [],
      machines: [{ machine_id, sync_enabled: machine_id !== 'm1' || syncOn }],
    }),
    'machine.ListMachines': () => ({ machines }),
    'secrets.ListSecrets': () => ({ secrets: secretNames.map((name) => ({ name })) }),
  };
  async function ask(operation: string, body: Body = {}): Promise<void> {
    // Logged before anything is awaited, so a request that `guard` refuses or still holds back is
    // among the calls too.
    calls.push({ operation, ...body });
    await Promise.resolve();
    // Callers change their state only after this, so a guard that throws leaves everything as it
    // was.
    await guard?.(operation, body);
  }

  const deviceInventory: DeviceInventory = {
    async thisDeviceId() {
      await options.recognition;
      return 'd1';
    },
    async setSync(enabled) {
      await ask('setSync', { enabled });
      syncOn = enabled;
    },
    async scan() {
      await ask('scan');
      return found;
    },
    async syncSelected(items) {
      await ask('syncSelected', { names: items.map(({ name }) => name) });
      records = [...records, ...items.map((item) => recordOf(item))];
      return { skipped: 0 };
    },
    async promote(itemId, promotion = {}) {
      await ask('promote', { itemId, ...promotion });
      // The id must be that of a known record, or this throws.
      const { item } = records.find(({ item_id }) => item_id === itemId)!;
      // Drops all from the first `@` on, so `fmt@market` becomes the plugin `fmt`.
      const name = item.name.replace(/@.*/, '');
      // The name alone decides here, whatever the kind, whereas saving compares both.
      if (plugins.some((plugin) => plugin.name === name)) {
        throw new Error('CONFLICT: 已存在 [reason=plugin_exists]');
      }
      const plugin: Plugin = {
        ...{ plugin_id: `from ${itemId}`, kind: item.kind, name, version: item.version },
        ...{ enabled: true, source: 'promoted', promoted_from: { machine_id: 'm1' } },
      };
      // New arrays, here and below, leave lists that were answered earlier as they were.
      plugins = [...plugins, plugin];
      records = records.map((record) =>
        record.item_id === itemId ? { ...record, promoted_plugin_id: plugin.plugin_id } : record,
      );
      return { plugin };
    },
    async setItemEnabled(itemId, enabled) {
      await ask('setItemEnabled', { itemId, enabled });
      return null;
    },
  };

  const env = {
    async call(operation: string, body: Body = {}) {
      await ask(operation, body);
      // An operation without an answer is logged all the same and gives undefined.
      return answers[operation]?.(body);
    },
    me: { user: { user_id: 'u1' }, workspace: { workspace_id: 'w1', name: 'Tea' } },
    // Goes straight into the log, in order with the requests, but past `guard`.
    navigate: (target: object) => calls.push({ operation: 'navigate', ...target }),
    deviceInventory,
  } as unknown as SettingsEnv;
  return {
    env,
    /** What was asked since the last time. */
    takeCalls: () => calls.splice(0),
    pluginNames: () => plugins.map(({ name }) => name),
  };
}
