/*
 * Keeps the user's choice of items to report and passes it, or a copy of a shared item, to the
 * service. Each change goes through `report`, which finds the chosen items on disk, sends them,
 * waits for the answer and only then stores the choice in the account's file. Sharing goes its own
 * way: `copyOf` builds the content and refuses it if a secret would leave in clear. Both kinds of
 * request wait for frames that the connection's owner hands to `receive`, and `lost` makes the
 * waiting ones fail.
 */
import type {
  KeptInventory,
  MachineFrame,
  MachineServiceFrame,
  SharedItem,
  SharedPlugin,
} from '@qd/contracts/machineSocket.ts';
import type { InventoryRecord, InventoryRecordItem } from '@qd/contracts/plugin.ts';
import { createOrder } from '@qd/core/inOrder.ts';
import { isRecord, recordOf } from '@qd/core/json.ts';
import type { AccountFile } from '../accountFile.ts';
import { HelperFailure, requireText } from '../failure.ts';
import { packFiles } from '../packFiles.ts';
import type { Methods } from '../protocol.ts';
import { createServiceAnswers } from '../serviceAnswers.ts';
import { findInstalledItems, type InstalledItem } from './installedItems.ts';
import { readItemFolder } from './itemFolder.ts';
import { bindSecrets, hasPlainValue, type SecretBindings } from './mcpServer.ts';

/** Tells one item from all others on this computer. */
export type ItemKey = Pick<InventoryRecordItem, 'family' | 'kind' | 'scope' | 'name'>;

/** What the user has chosen to report. */
export interface InventoryChoice {
  sync_enabled: boolean;
  /** By the ids under which the service knows them. */
  items: Readonly<Record<string, ItemKey & { enabled: boolean }>>;
}

export interface InventoryOptions {
  home: string;
  file: AccountFile;
  /** False: there is no connection. */
  send: (frame: MachineFrame) => boolean;
}

export interface Inventory {
  methods: Methods;
  /** Tells the service everything anew: to it, this is another computer now. */
  reportAll: () => Promise<void>;
  /** True for an answer that was meant for it. */
  receive: (frame: MachineServiceFrame) => boolean;
  lost: () => void;
}

/**
 * The skills, plugins and MCP servers of this computer. The workspace learns of those that the user has
 * picked, and gets a copy of what the user shares, never with a secret in clear.
 */
export function createInventory({ home, file, send }: InventoryOptions): Inventory {
  const keeping = createServiceAnswers<KeptInventory>();
  // Whole folders go up.
  const sharing = createServiceAnswers<SharedPlugin>({ timeoutMs: 100_000 });

  const inOrder = createOrder();

  const choice = () => file.record.inventory;

  /** The chosen items that are still installed, with their ids. */
  async function findChosen({ items }: InventoryChoice) {
    const installed = await findInstalledItems(home);
    return Object.entries(items).flatMap(([item_id, { enabled, ...key }]) => {
      // Matched by key, as the choice holds no path. An item that has been uninstalled drops out
      // of the result but keeps its entry and id in the choice.
      const found = installed.find(({ item }) => keyOf(item) === keyOf(key));
      return found ? [{ item_id, enabled, found }] : [];
    });
  }

  /** A new choice counts once the service has it. The next change begins with it. */
  function report(
    change: (choice: InventoryChoice) => InventoryChoice,
  ): Promise<InventoryRecord[]> {
    return inOrder(async () => {
      // Read only when the change has its turn. Read before the wait, two quick changes would
      // start from the same choice and the later one would undo the earlier.
      const next = change(choice());
      const { sync_enabled } = next;
      // With syncing off, an empty list goes out while `next` still holds the picks, so switching
      // it on again brings them back.
      const chosen = sync_enabled ? await findChosen(next) : [];
      // Only `item` goes on; the folder's path and the full server settings stay here.
      const items = chosen.map(({ found: { item }, ...record }) => ({ ...record, item }));
      const answer = await keeping.ask((request_id) =>
        send({ type: 'inventory', data: { request_id, sync_enabled, items } }),
      );
      await file.change(() => ({ inventory: next }));
      return answer.items;
    });
  }

  const methods: Methods = {
    'inventory.status': () => ({
      sync_enabled: choice().sync_enabled,
      count: Object.keys(choice().items).length,
    }),

    async 'inventory.list'() {
      const items = await findChosen(choice());
      return { items: items.map(({ item_id, found }) => ({ item_id, item: found.item })) };
    },

    async 'inventory.scan_results'() {
      const known = new Set(Object.values(choice().items).map(keyOf));
      const installed = await findInstalledItems(home);
      return {
        items: installed.map(({ item }) => ({ ...item, reported: known.has(keyOf(item)) })),
      };
    },

    async 'inventory.sync_set'(params) {
      // Nothing but `true` itself switches it on; a missing value or the text `"true"` switches it
      // off.
      await report((now) => ({ ...now, sync_enabled: params?.enabled === true }));
      return {};
    },

    async 'inventory.sync_selected'(params) {
      const installed = new Set((await findInstalledItems(home)).map(({ item }) => keyOf(item)));
      const add = keysIn(params?.add);
      const removed = new Set(keysIn(params?.remove).map(keyOf));
      await report((now) => {
        // Thrown inside the change, so nothing has been sent or stored yet.
        if (!now.sync_enabled) throw new HelperFailure('CONFLICT', '同步没有打开');
        // Removal comes first: a key in both lists loses its old id and, if installed, gets a new
        // one below.
        const items = Object.entries(now.items).filter(([, key]) => !removed.has(keyOf(key)));
        const known = new Set(items.map(([, key]) => keyOf(key)));
        for (const key of add) {
          // An item that is already chosen keeps its id and its `enabled`. Adding to `known` as
          // the loop goes also stops a key that is listed twice from getting two ids.
          if (!installed.has(keyOf(key)) || known.has(keyOf(key))) continue;
          known.add(keyOf(key));
          items.push([`inv_${crypto.randomUUID()}`, { ...key, enabled: true }]);
        }
        return { ...now, items: Object.fromEntries(items) };
      });
      // These are the ones that aren't installed; an item that was chosen before is not counted as
      // skipped.
      return { skipped: add.filter((key) => !installed.has(keyOf(key))) };
    },

    async 'inventory.item_set_enabled'(params) {
      const itemId = requireText(params, 'item_id');
      const records = await report(({ items, ...now }) => {
        // Looks at own keys only, so an id such as `constructor` finds nothing instead of an
        // inherited member.
        const item = Object.hasOwn(items, itemId) ? items[itemId] : undefined;
        if (!item) throw notFound();
        const changed = { ...item, enabled: params?.enabled === true };
        return { ...now, items: { ...items, [itemId]: changed } };
      });
      const record = records.find(({ item_id }) => item_id === itemId);
      if (!record) throw notFound();
      return record;
    },

    async 'inventory.promote'(params) {
      const item_id = requireText(params, 'item_id');
      const chosen = await findChosen(choice());
      const found = chosen.find((record) => record.item_id === item_id)?.found;
      if (!found) throw notFound();
      // Asked before any content is read or sent, and only `true` counts as consent.
      if (found.item.has_hooks && params?.acknowledge_hooks !== true) {
        throw new HelperFailure('HOOKS_ACK_REQUIRED', '需要先允许它的 hooks 运行');
      }
      const bindings = recordOf(params?.secret_bindings) as SecretBindings;
      const copy = await copyOf(found, bindings);
      // Two variables may stand for one secret: `{ A: 's', B: 's' }` names `s` once.
      const secrets = [...new Set(Object.values(bindings))];
      return sharing.ask((request_id) =>
        send({ type: 'share_item', data: { request_id, item_id, secrets, ...copy } }),
      );
    },
  };

  return {
    methods,
    async reportAll() {
      // The unchanged choice is sent again, with a fresh look at the disk. With syncing off,
      // nothing is sent.
      if (choice().sync_enabled) await report((now) => now);
    },
    receive(frame) {
      // The frame's type decides which set of waiting requests it belongs to; false leaves any
      // other frame to the caller.
      if (frame.type === 'inventory_kept') keeping.settle(frame.data);
      else if (frame.type === 'item_shared') sharing.settle(frame.data);
      else return false;
      return true;
    },
    lost() {
      keeping.fail();
      sharing.fail();
    },
  };
}

/** What leaves this computer when an item is shared. */
async function copyOf(
  { folder, server }: InstalledItem,
  bindings: SecretBindings,
): Promise<Pick<SharedItem, 'mcp' | 'files'>> {
  if (server) {
    const mcp = bindSecrets(server, bindings);
    // Tested after binding, and stricter than for folders: an unbound `LEVEL=info` is refused as
    // well.
    if (hasPlainValue(mcp)) throw plainSecret();
    return { mcp };
  }
  const { files, hasPlainSecret } = await readItemFolder(folder ?? '', bindings);
  if (hasPlainSecret) throw plainSecret();
  return { files: Buffer.from(await packFiles(files)).toString('base64') };
}

function notFound(): HelperFailure {
  return new HelperFailure('NOT_FOUND', '这台电脑上没有找到这一项');
}

function plainSecret(): HelperFailure {
  return new HelperFailure('PLAINTEXT_SECRET', '配置里还有密钥明文', {
    reason: 'plaintext_secret',
  });
}

/**
 * A JSON array keeps the parts apart whatever characters a name holds, where joining them with a
 * separator could make two keys equal. Further fields such as `enabled` don't count.
 */
function keyOf({ family, kind, scope, name }: ItemKey): string {
  return JSON.stringify([family, kind, scope, name]);
}

/** The host has tested their fields. */
function keysIn(value: unknown): ItemKey[] {
  const keys = Array.isArray(value) ? value.filter(isRecord) : [];
  // Copies just these four fields, since the result is spread into the stored choice and would
  // carry any others along.
  return keys.map(({ family, kind, scope, name }) => ({ family, kind, scope, name }) as ItemKey);
}
