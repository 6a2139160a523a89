/*
 * Shows the library pane over a fake library seeded with installed plugins, two computers and the
 * items found on one of them. The pane gets nothing but the settings environment, so its data and
 * actions pass through the fake.
 */
import { useState } from 'react';
import { SettingsEnvProvider } from '#app/settingsEnv.ts';
import { LibraryPane } from '#settings/library/index.ts';
import { fakeLibrary, foundItem, hereMachine, recordOf } from '#testing/fakeLibrary.ts';

const guides = foundItem('brewing-guides');
const notes = foundItem('release-notes@lakeside', 'plugin', { hasHooks: true });
const feed = foundItem('price-feed', 'mcp', { hasPlaintextSecret: true });
const local = foundItem('notes', 'mcp');

/** The library beside a computer whose items can be shared, as in the desktop app. */
export default function Library() {
  // Built once per mount, so changes made in the pane survive a render. The record of `guides` is
  // tied to plugin `p2`, and both are at 1.0.0. `feed` and the photos have no record.
  const [{ env }] = useState(() =>
    fakeLibrary({
      plugins: [
        { plugin_id: 'p1', kind: 'plugin', name: 'release-notes', version: '2.1.0', enabled: true },
        { plugin_id: 'p2', kind: 'skill', name: 'brewing-guides', version: '1.0.0', enabled: true },
      ],
      machines: [hereMachine, { ...hereMachine, machine_id: 'm2', device_id: 'd2', name: 'Mini' }],
      records: [
        recordOf(guides, { promoted_plugin_id: 'p2', item: { version: '1.0.0' } }),
        recordOf(notes, { item: { version: '2.2.0' } }),
        recordOf(local, { item: { mcp_summary: { transport: 'stdio', command: '/bin/notes' } } }),
      ],
      found: [guides, notes, feed, local, foundItem('product-photos')],
      secretNames: ['PRICE_KEY'],
      // Only sharing the photos fails; other operations pass, because the guard returns without
      // throwing.
      guard(operation, { itemId }) {
        if (operation === 'promote' && itemId === 'item product-photos') {
          throw new Error('CANCELLED: 已取消');
        }
      },
    }),
  );
  return (
    <SettingsEnvProvider value={env}>
      <LibraryPane />
    </SettingsEnvProvider>
  );
}
