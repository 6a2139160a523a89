import type { PermissionMode } from '@qd/contracts/config.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { NetworkError } from '@qd/core/api/errors.ts';
import { act, renderHook } from '@testing-library/react';
import type { ReactNode } from 'react';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { readAppearance } from './appearance.ts';
import { readPreferences } from './preferences.ts';
import { PreferencesProvider, usePreferences } from './PreferencesProvider.tsx';

const KEY = 'qd.preferences.u1';

/** The settings at the service, and whether it can be written to. */
function fakeService(permission?: PermissionMode) {
  const service = { permission, isDown: false };
  const call = async (operation: string, params: { default_permission_mode: PermissionMode }) => {
    if (operation === 'config.GetConfig') return { default_permission_mode: service.permission };
    if (service.isDown) throw new NetworkError();
    service.permission = params.default_permission_mode;
    return {};
  };
  return { service, call: call as ApiClient['call'] };
}

async function openPreferences(call?: ApiClient['call']) {
  const wrapper = ({ children }: { children: ReactNode }) => (
    <PreferencesProvider userId="u1" call={call}>
      {children}
    </PreferencesProvider>
  );
  const { result, unmount } = renderHook(usePreferences, { wrapper });
  await act(async () => {});
  return { value: () => result.current, unmount };
}

beforeEach(() => {
  localStorage.clear();
  initI18n({ initial: 'en' });
});

const defaults = { permission: 'full', browser: true, done: true, attention: true, error: true };

it.each([
  { stored: 'no JSON', fields: {} },
  { stored: '{"permission":"always","browser":"no"}', fields: {} },
  { stored: '{"completed":false,"done":true}', fields: { error: false } },
  {
    stored: '{"waiting":false,"permission":"ask"}',
    fields: { attention: false, permission: 'ask' },
  },
])('reads $stored as the defaults with $fields', ({ stored, fields }) => {
  localStorage.setItem(KEY, stored);
  expect(readPreferences('u1')).toEqual({ ...defaults, ...fields });
});

describe('the default permission', () => {
  it('comes from the service, unless the user chooses meanwhile', async () => {
    const { service, call } = fakeService('ask');
    const first = await openPreferences(call);
    expect(first.value().preferences.permission).toBe('ask');
    first.unmount();

    const answer = Promise.withResolvers<unknown>();
    const slow = vi.fn(call as () => Promise<unknown>).mockReturnValueOnce(answer.promise);
    const second = await openPreferences(slow as ApiClient['call']);
    await act(async () => second.value().update({ permission: 'auto' }));
    await act(async () => answer.resolve({ default_permission_mode: 'ask' }));
    expect(second.value().preferences.permission).toBe('auto');
    expect(service.permission).toBe('auto');
  });

  it('stays as chosen when the service can’t be told, and is sent at the next start', async () => {
    const { service, call } = fakeService('full');
    service.isDown = true;
    const first = await openPreferences(call);
    await act(async () => first.value().update({ permission: 'ask' }));
    expect(first.value().syncError).toContain('saved on this computer');
    first.unmount();

    service.isDown = false;
    const second = await openPreferences(call);
    expect(second.value()).toMatchObject({ preferences: { permission: 'ask' }, syncError: null });
    expect(service.permission).toBe('ask');
    second.unmount();

    // From now on the service has the say again.
    service.permission = 'auto';
    expect((await openPreferences(call)).value().preferences.permission).toBe('auto');
  });
});

it('follows the other windows, and takes back nothing that was chosen there', async () => {
  const { value } = await openPreferences();
  const changeInOther = (changes: object) => {
    const newValue = JSON.stringify({ ...defaults, ...changes });
    act(() => void window.dispatchEvent(new StorageEvent('storage', { key: KEY, newValue })));
  };
  changeInOther({ permission: 'ask', permissionUnsynced: true });
  // Written by a window that doesn't know of the choice.
  changeInOther({ permission: 'full', browser: false });
  act(() => value().update({ done: false }));
  const all = { ...defaults, permission: 'ask', browser: false, done: false };
  expect(JSON.parse(localStorage.getItem(KEY)!)).toEqual(all);
});

it('says when a change can’t be kept', async () => {
  const { value } = await openPreferences();
  const setItem = vi.spyOn(Storage.prototype, 'setItem').mockImplementation(() => {
    throw new DOMException('full', 'QuotaExceededError');
  });
  act(() => value().update({ done: false }));
  expect(value()).toMatchObject({ preferences: { done: false }, storageFailed: true });
  setItem.mockRestore();
  act(() => value().update({ done: true }));
  expect(value().storageFailed).toBe(false);
});

it('applies the look at once, keeps it, and follows the other windows', async () => {
  localStorage.setItem('qd.appearance', 'dark');
  const { value } = await openPreferences();
  const { dataset } = document.documentElement;
  expect([value().scheme, dataset.palette, dataset.theme]).toEqual(['dark', 'midnight', 'dark']);
  act(() => value().chooseFamily('sand'));
  act(() => value().chooseTheme('system'));
  expect([dataset.palette, dataset.themePreference]).toEqual(['sand', 'auto']);
  expect(readAppearance()).toEqual({ version: 2, family: 'sand', mode: 'auto' });

  const fromOther = (newValue: string) =>
    act(() => {
      window.dispatchEvent(new StorageEvent('storage', { key: 'qd.appearance.v2', newValue }));
    });
  fromOther('{"version":2,"family":"iris","mode":"light"}');
  fromOther('{"version":3,"family":"midnight","mode":"dark"}');
  expect([value().family, value().scheme, dataset.theme]).toEqual(['iris', 'light', 'light']);
});
