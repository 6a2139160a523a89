import { expect, it, vi } from 'vitest';
import { createDeviceInventoryBridge, type DeviceInventory } from './deviceInventory.ts';

function createInventory(answer: unknown) {
  const request = vi.fn(async (_method: string, _params?: unknown) => answer);
  return { inventory: createDeviceInventoryBridge({ request }, async () => 'd1'), request };
}

const ITEM = { family: 'codex', kind: 'skill', scope: 'user', name: 'tea' } as const;
const KNOWN = { ...ITEM, hasHooks: false, hasPlaintextSecret: false, reported: false };

it('reads what a scan has found, and leaves out what it can’t tell', async () => {
  const { inventory } = createInventory({
    items: [
      { ...ITEM, description: '', has_hooks: 'yes', reported: true },
      { ...ITEM, kind: 'toString' },
      { ...ITEM, scope: undefined },
      [ITEM],
      null,
      { ...ITEM, kind: 'mcp', description: 'Tea', has_hooks: true, has_plaintext_secret: true },
    ],
  });
  expect(await inventory.scan()).toEqual([
    { ...KNOWN, reported: true },
    { ...KNOWN, kind: 'mcp', description: 'Tea', hasHooks: true, hasPlaintextSecret: true },
  ]);
});

const plugin = { plugin_id: 'p1' };
const answer = { item_id: 'i1', item: ITEM, enabled: true, skipped: [1, 2], plugin };
const cases: [string, (inventory: DeviceInventory) => Promise<unknown>, unknown, unknown][] = [
  ['sync', (port) => port.setSync(true), { enabled: true }, undefined],
  ['report', (port) => port.syncSelected([KNOWN]), { add: [ITEM] }, { skipped: 2 }],
  [
    'share',
    (port) => port.promote('i1', { acknowledgeHooks: false, secretBindings: {} }),
    { item_id: 'i1', acknowledge_hooks: false },
    { plugin },
  ],
  [
    'share with a secret',
    (port) => port.promote('i1', { secretBindings: { TOKEN: 'TEA' } }),
    { item_id: 'i1', secret_bindings: { TOKEN: 'TEA' } },
    { plugin },
  ],
  ['switch', (port) => port.setItemEnabled('i1', true), { item_id: 'i1', enabled: true }, answer],
];

it.each(cases)('asks the program to %s', async (_name, act, params, result) => {
  const { inventory, request } = createInventory(answer);
  expect(await act(inventory)).toEqual(result);
  expect(request.mock.calls[0]?.[1]).toEqual(params);
});

it('makes the best of an answer that it doesn’t understand, and passes a refusal on', async () => {
  const { inventory, request } = createInventory([]);
  expect([
    await inventory.scan(),
    await inventory.syncSelected([]),
    await inventory.promote('i1'),
    await inventory.setItemEnabled('i1', true),
  ]).toEqual([[], { skipped: 0 }, {}, null]);

  const refusal = new Error('CANCELLED: no');
  request.mockRejectedValue(refusal);
  await expect(inventory.promote('i1')).rejects.toBe(refusal);
});
