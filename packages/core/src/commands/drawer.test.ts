/*
 * Runs the drawer commands on a real bus, registry and store, and reads the outcome from the
 * store's state. Each test starts with new ones, because a bus refuses a second handler for the
 * same command. The later tests cover the registration itself and `canonicalJson`, on which the
 * comparison of tab parameters rests.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { PlatformCaps } from '../platform/platform.ts';
import { createRegistries } from '../registry/index.ts';
import { createDrawerStore, selectDrawer } from '../stores/drawer.ts';
import { canonicalJson, DrawerTabUnavailableError, registerDrawerCommands } from './drawer.ts';
import { createCommandBus } from './index.ts';
import type { DrawerOpenPayload } from './topics.ts';

const caps = { isClient: false } as PlatformCaps;
let bus = createCommandBus();
let drawer = createDrawerStore();

beforeEach(() => {
  bus = createCommandBus();
  drawer = createDrawerStore();
  const registries = createRegistries();
  const face = { label: '', icon: '', view: () => null };
  for (const type of ['subagent', 'preview', 'plan']) {
    registries.drawerTabs.register({ ...face, id: type, type, multiple: true });
  }
  // Without `multiple` the type itself is the id, so a session has one such tab at most.
  registries.drawerTabs.register({ ...face, id: 'changes', type: 'changes' });
  registries.drawerTabs.register({
    ...face,
    id: 'computer',
    type: 'computer',
    // False under the `caps` above, so this tab is registered but not offered.
    when: ({ isClient }) => isClient,
  });
  registerDrawerCommands({ bus, registries, stores: { drawer }, caps: () => caps });
});

const open = (payload: DrawerOpenPayload) =>
  bus.call('drawer.open', { sessionId: 's1', ...payload });
const tabs = () => selectDrawer('s1')(drawer.getState()).tabs;

describe('drawer.open', () => {
  it.each<[DrawerOpenPayload, string]>([
    [{ type: 'changes', path: 'a.ts' }, 'changes'],
    [{ type: 'subagent', toolCallId: 't1' }, 'subagent:t1'],
    [{ type: 'preview', url: 'http://localhost:3000' }, 'preview:http://localhost:3000'],
    [{ type: 'preview', url: 'http://localhost:3000', tabId: 'p1' }, 'preview:p1'],
    [{ type: 'plan', planId: 'p1' }, 'plan:p1'],
  ])('%j opens the tab %s', async (payload, id) => {
    await open(payload);
    // The stored parameters leave out the type, and also the `sessionId` that `open` adds.
    const { type, ...params } = payload;
    expect(tabs()).toEqual([{ id, type, params, openSeq: 1 }]);
  });

  it('changes nothing when asked twice, and only what differs otherwise', async () => {
    await open({ type: 'changes', path: 'a.ts', line: 1 });
    const listener = vi.fn();
    drawer.subscribe(listener);
    // Another key order and an undefined member still count as the same request, so the held
    // parameters are passed on and the store notifies nobody.
    await open({ type: 'changes', line: 1, path: 'a.ts', range: undefined });
    expect(listener).not.toHaveBeenCalled();

    await open({ type: 'changes', path: 'b.ts' });
    expect(tabs()).toMatchObject([{ id: 'changes', params: { path: 'b.ts' }, openSeq: 1 }]);

    // Asking for the same tab again must still open a drawer that was closed in between.
    drawer.setOpen('s1', false);
    await open({ type: 'changes', path: 'b.ts' });
    expect(selectDrawer('s1')(drawer.getState())).toMatchObject({ open: true, tabs: tabs() });
  });

  it('keeps eight tabs and drops the one opened earliest, but never the active one', async () => {
    for (let n = 1; n <= 8; n += 1) await open({ type: 'subagent', toolCallId: `${n}` });
    // With tab 1 active, tab 2 is the earliest that may go. Tab 9 takes its place in the row,
    // which gives 1, 9, 3 and so on up to 8.
    drawer.setActiveTab('s1', 'subagent:1');
    await open({ type: 'subagent', toolCallId: '9' });
    const ids = tabs().map(({ id }) => id.slice('subagent:'.length));
    expect(ids.join('')).toBe('19345678');
  });

  it('refuses a tab that is not offered here or has no identity', async () => {
    await expect(open({ type: 'computer' })).rejects.toThrow(DrawerTabUnavailableError);
    // A name that plain objects inherit must not be found as a type either.
    await expect(open({ type: 'constructor' })).rejects.toThrow(DrawerTabUnavailableError);
    await expect(open({ type: 'subagent' })).rejects.toThrow('drawer.open subagent 缺少标识');
    expect(tabs()).toEqual([]);
  });
});

it('closes the drawer of no session when none is named', async () => {
  // A command without a session means the drawer under the empty key, so the one of `s1` has to
  // stay open.
  drawer.setOpen('', true);
  drawer.setOpen('s1', true);
  await bus.call('drawer.close', {});
  expect(drawer.getState().bySession).toMatchObject({ '': { open: false }, s1: { open: true } });
});

it('takes no command at all when one of them has a handler', () => {
  const other = createCommandBus();
  // `drawer.open` is registered first and `drawer.close` then fails on this handler, so the first
  // one has to be taken back.
  other.handle('drawer.close', () => {});
  const options = {
    bus: other,
    registries: createRegistries(),
    stores: { drawer },
    caps: () => caps,
  };
  expect(() => registerDrawerCommands(options)).toThrow('已有处理方');
  expect(other.has('drawer.open')).toBe(false);
});

it('writes equal values as the same JSON', () => {
  // Keys are compared by character code, which puts `B` before `a`. Undefined members vanish, null
  // stays, and arrays keep their order.
  expect(canonicalJson({ b: 1, a: [1, { d: undefined, c: 'x' }], B: null })).toBe(
    '{"B":null,"a":[1,{"c":"x"}],"b":1}',
  );
});
