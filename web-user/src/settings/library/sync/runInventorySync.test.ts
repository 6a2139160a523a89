/*
 * Checks which found items count as shared or can be taken, and then what a whole run makes of
 * them when requests are refused. The first tests call the pure functions on candidates directly.
 * The later ones go through `share`, which runs `runInventorySync` against a fake library and
 * boils the outcome down to names and reasons. Refusals are given by request, so a case can let
 * one step fail and leave the others alone.
 */
import type { Plugin } from '@qd/contracts/plugin.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import { beforeEach, expect, it } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { fakeLibrary, foundItem, recordOf } from '#testing/fakeLibrary.ts';
import { runInventorySync } from './runInventorySync.ts';
import { buildSyncCandidates, candidatesToSync } from './syncCandidates.ts';

// The expected reasons below are English sentences.
beforeEach(() => void initI18n({ initial: 'en' }));

/**
 * By default it has the name of the item `tea` and no version, so it stands in that item's way.
 */
const plugin = (fields: Partial<Plugin>): Plugin => ({
  ...{ plugin_id: 'p1', kind: 'plugin', name: 'tea', enabled: true, ...fields },
});
const tea = foundItem('tea@market', 'plugin');

// Versions decide when both sides have one: 1.2 against 1.2 is shared, 1.2 against 1.1 is a
// conflict. When the device's is missing, only the id of the promoted plugin can prove that they
// are the same.
it.each([
  { why: 'the same version, from any device', device: '1.2', cloud: '1.2', shared: true },
  { why: 'another version', device: '1.2', cloud: '1.1', shared: false },
  { why: 'a version unknown, and the item its source', promoted: 'p1', cloud: '1.1', shared: true },
  { why: 'a version unknown, and the name alone', cloud: '1.1', shared: false },
])('tells what the library has already: $why', ({ device, cloud, promoted, shared }) => {
  // The version goes into the record, because `buildSyncCandidates` reads it there and not from
  // the scan.
  const record = recordOf(tea, { promoted_plugin_id: promoted, item: { version: device } });
  const [candidate] = buildSyncCandidates([tea], [record], [plugin({ version: cloud })]);
  const conflict = shared ? undefined : { pluginId: 'p1', version: cloud };
  expect(candidate).toMatchObject({ name: 'tea', alreadyShared: shared, conflict });
});

it('takes only what the user may and wants to share', () => {
  const feed = foundItem('feed', 'mcp', { hasPlaintextSecret: true });
  const local = foundItem('local', 'mcp');
  // An address on the loopback counts as local, so this item stays out even though its key is
  // selected.
  const record = recordOf(local, {
    item: { mcp_summary: { transport: 'http', url: 'http://[::1]' } },
  });
  const candidates = buildSyncCandidates([tea, feed, local], [record], [plugin({})]);
  const selected = new Set(candidates.map(({ key }) => key));
  // A set keeps the order of insertion, so these are the keys of `tea` and `feed`. The defaults
  // only satisfy the type checker.
  const [teaKey = '', feedKey = ''] = selected;
  const wanted = (replacing: string[], secrets: [string, string][]) =>
    candidatesToSync(candidates, {
      ...{ selected, replacing: new Set(replacing), secretNames: new Map(secrets) },
    }).map(({ name }) => name);
  expect(wanted([], [])).toEqual([]);
  expect(wanted([teaKey], [[feedKey, 'KEY']])).toEqual(['tea', 'feed']);
});

/** Shares items while one request or another is refused, and tells what each came to. */
async function share(refusals: Record<string, Error>, { replace = false } = {}) {
  const tries = new Map<string, number>();
  const cups = foundItem('cups');
  // Only `tea` is known to the workspace. `cups` has no record, so each run has to report it
  // first.
  const records = [recordOf(tea)];
  const library = fakeLibrary({
    plugins: [plugin({})],
    records,
    guard(operation, { itemId = '' }) {
      const request = `${operation} ${String(itemId)}`.trim();
      const n = (tries.get(request) ?? 0) + 1;
      tries.set(request, n);
      // A key without a number refuses every try of a request; one with a number refuses that try
      // alone. So 'promote item tea@market 2' lets the first try through to the library and stops
      // the one after the deletion.
      const refusal = refusals[request] ?? refusals[`${request} ${n}`];
      if (refusal) throw refusal;
    },
  });
  const { call, deviceInventory } = library.env;
  const candidates = buildSyncCandidates([tea, cups], records, [plugin({})]);
  const run = await runInventorySync(
    {
      ...deviceInventory!,
      deletePlugin: (plugin_id) => call('plugin.DeletePlugin', { plugin_id }),
      async listRecords() {
        const { items = [] } = await call('plugin.ListInventory', {
          workspace_id: 'w1',
          machine_id: 'm1',
        });
        return items;
      },
    },
    candidates,
    {
      acknowledgeHooks: false,
      replace: new Map(replace ? [[candidates[0]!.key, 'p1']] : []),
      secretNames: new Map([[candidates[1]!.key, 'KEY']]),
    },
  );
  return {
    complete: run.complete.map(({ name }) => name),
    reasons: run.failed.map(({ name, reason }) => `${name}: ${reason}`),
  };
}
const declined = new Error('CANCELLED: 已取消');
const cloudHasIt = 'tea: Cloud already has an item with this name. Not uploaded.';

it('reports new items first, and replaces nothing that the user keeps', async () => {
  expect(await share({})).toEqual({ complete: ['cups'], reasons: [cloudHasIt] });
  expect(await share({}, { replace: true })).toEqual({ complete: ['tea', 'cups'], reasons: [] });
  // Reporting comes before any item is shared, so its refusal rejects the run with the very same
  // error.
  await expect(share({ syncSelected: declined })).rejects.toBe(declined);
});

// In the first case the deletion answers NOT_FOUND while the fake library still holds the plugin.
// The run goes on, and the second try meets a plugin of that name again.
it.each<{ why: string; refusals: Record<string, Error>; reason: RegExp }>([
  {
    why: 'the plugin in the way was gone, and another has come',
    refusals: { 'plugin.DeletePlugin': new ApiError('NOT_FOUND', 'Gone', 404) },
    reason: /removed. Retry to upload again.\)$/,
  },
  {
    why: 'the plugin in the way stays',
    refusals: { 'plugin.DeletePlugin': new ApiError('FORBIDDEN', 'Not yours', 403) },
    reason: /^tea: Couldn’t remove the cloud version: Not yours$/,
  },
  {
    why: 'the second try is declined',
    refusals: { 'promote item tea@market 2': declined },
    reason: /^tea: Cancelled in the confirmation\. Not uploaded\. \(The cloud version was removed/,
  },
  {
    why: 'the device keeps its credential',
    refusals: { 'promote item cups': new Error('INVALID: 明文 [reason=plaintext_secret]') },
    reason: /^cups: .* Change it to \$\{KEY\} on this device/,
  },
])('tells of one item alone when $why', async ({ refusals, reason }) => {
  const { complete, reasons } = await share(refusals, { replace: true });
  expect(reasons).toEqual([expect.stringMatching(reason)]);
  // One of the two items fails and the other is still shared. Where `tea` fails, this proves that
  // the loop goes on to `cups`.
  expect(complete).toHaveLength(1);
});
