import type { HostSettingsPane } from '@qd/core/platform/platform.ts';
import { expect, it } from 'vitest';
import { mergeSettingsNav, searchSettingsNav, type SettingsGroup } from './settingsNav.ts';

const pane = (id: string, group: SettingsGroup) => ({ id, group, label: id.toUpperCase() });
const PANES = [
  pane('general', 'personal'),
  pane('shortcuts', 'personal'),
  pane('library', 'integrations'),
  pane('imports', 'integrations'),
  pane('workspace', 'workspace'),
];
const added = (id: string, group: string, after?: string): HostSettingsPane => ({
  ...{ id, group, after, label: `Host ${id}` },
  render: () => undefined,
});

it('puts what the host adds after the named pane, before the imports, or last in its group', () => {
  const items = mergeSettingsNav(
    PANES,
    [
      added('team', 'workspace'),
      added('x', 'integrations'),
      added('y', 'integrations', 'library'),
      added('z', 'integrations', 'y'),
      added('general', 'workspace'),
      added('elsewhere', 'other'),
    ],
    false,
  );
  expect(items.map(({ id, host }) => (host ? `+${id}` : id))).toEqual([
    ...['general', 'shortcuts'],
    ...['library', '+y', '+z', '+x', 'imports'],
    ...['workspace', '+team'],
  ]);
});

it('leaves the keyboard out on a phone, and finds panes by a part of their name', () => {
  const items = mergeSettingsNav(PANES, [], true);
  expect(items.map(({ id }) => id)).not.toContain('shortcuts');
  expect(searchSettingsNav(items, ' Port ').map(({ id }) => id)).toEqual(['imports']);
  expect(searchSettingsNav(items, ' ')).toBe(items);
});
