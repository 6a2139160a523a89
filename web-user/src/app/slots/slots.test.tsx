import { createRegistries } from '@qd/core/registry/index.ts';
import type { PlatformCaps } from '@qd/core/platform/platform.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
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
        <SlotHost name="session.runLocation" props={{ session: fakeSession({ title: 'Tea' }) }} />
      </AppServicesProvider>
    </PlatformProvider>,
  );
  type Place = 'session.runLocation' | 'session.titleSync';
  const put = (id: string, slot: Place, when?: (caps: PlatformCaps) => boolean) =>
    registries.slots.register({
      id,
      slot,
      when,
      render: ({ session }) => `${id} ${session.title};`,
    });

  let remove = () => {};
  act(() => void (remove = put('chip', 'session.runLocation')));
  act(() => void put('elsewhere', 'session.titleSync'));
  act(() => void put('sync', 'session.runLocation', ({ canSync }) => canSync));
  expect(container.textContent).toBe('chip Tea;');

  act(() => {
    platform.caps = { ...platform.caps, canSync: true };
    for (const listener of changed) listener(platform.caps);
  });
  expect(container.textContent).toBe('chip Tea;sync Tea;');
  act(remove);
  expect(container.textContent).toBe('sync Tea;');
});
