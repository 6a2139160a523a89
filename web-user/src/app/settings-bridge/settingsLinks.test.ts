import { expect, it } from 'vitest';
import { hasSettingsPane, isKnownSettingsPane, settingsUrl } from './settingsLinks.ts';

it.each([
  [{ paneId: 'usage' }, '/settings/usage'],
  [{ paneId: 'notifications' }, '/settings/general?anchor=notify'],
  [{ paneId: 'github', anchor: 'a b&c' }, '/settings/connectors?anchor=a%20b%26c'],
  [{ paneId: 'a/b?', anchor: '' }, '/settings/a%2Fb%3F'],
  [{ paneId: 'constructor' }, '/settings/constructor'],
])('leads for %o to %s', (target, url) => {
  expect(settingsUrl(target)).toBe(url);
});

it('tells other names for panes from the panes that are there', () => {
  const panes = [{ id: 'general' }];
  const known = (id: string) => [isKnownSettingsPane(panes, id), hasSettingsPane(panes, id)];
  expect(['general', 'notifications', 'github', 'toString'].map(known)).toEqual([
    [true, true],
    [true, true],
    [true, false],
    [false, false],
  ]);
});
