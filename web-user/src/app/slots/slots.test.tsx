import { createRegistries } from '@qd/core/registry/index.ts';
import type { PlatformCaps } from '@qd/core/platform/platform.ts';
import { act, render } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, it } from 'vitest';
import { fakePlatform } from '#testing/fakePlatform.ts';
import type { AppServices } from '../appServices.ts';
import { AppServicesProvider } from '../AppServicesProvider.tsx';
import { PlatformProvider } from '../platform/PlatformProvider.tsx';
import { SlotHost } from './SlotHost.tsx';

it('draws what features have put into the place, and follows them and the platform', () => {
  const registries = createRegistries<ReactNode>();
  const platform = fakePlatform();
  const changed = new Set<(caps: PlatformCaps) => void>();
  platform.onCapabilitiesChanged = (listener) => {
    changed.add(listener);
    return () => changed.delete(listener);
  };
  const { container } = render(
    <PlatformProvider platform={platform}>
      <AppServicesProvider value={{ registries, platform } as AppServices}>
        <SlotHost name="session.runLocation" props={{ side: 'cloud' }} />
      </AppServicesProvider>
    </PlatformProvider>,
  );
  const put = (id: string, slot: string, when?: (caps: PlatformCaps) => boolean) =>
    registries.slots.register({
      id,
      slot,
      when,
      render: (props) => `${id} ${(props as { side: string }).side};`,
    });

  let remove = () => {};
  act(() => void (remove = put('chip', 'session.runLocation')));
  act(() => void put('elsewhere', 'sidebar.projectSync'));
  act(() => void put('sync', 'session.runLocation', ({ canSync }) => canSync));
  expect(container.textContent).toBe('chip cloud;');

  act(() => {
    platform.caps = { ...platform.caps, canSync: true };
    for (const listener of changed) listener(platform.caps);
  });
  expect(container.textContent).toBe('chip cloud;sync cloud;');
  act(remove);
  expect(container.textContent).toBe('sync cloud;');
});
