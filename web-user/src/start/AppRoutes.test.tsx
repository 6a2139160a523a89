import type { KelvaneToken } from '@qd/core/platform/auth.ts';
import { act, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { MemoryRouter, useLocation } from 'react-router';
import { beforeEach, expect, it, onTestFinished, vi } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { createHostAuth } from '#app/platform/auth/hostAuth.ts';
import { clearWebAuth, setCookieSession } from '#app/platform/auth/webAuthStore.ts';
import { definePlatform } from '#app/platform/definePlatform.ts';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { createServices } from '#app/services/createServices.ts';
import { ServicesProvider } from '#app/services/ServicesProvider.tsx';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { initI18n } from '#kit/text/language.ts';
import { AppRoutes } from './AppRoutes.tsx';
import { startApp } from './startApp.ts';

const signInAs = (user_id: string) => setCookieSession({ user_id, display_name: user_id });

function Path() {
  const { pathname, search } = useLocation();
  return <p data-testid="path">{pathname + search}</p>;
}
const path = () => screen.getByTestId('path').textContent;

let drawCount = 0;
function Inside() {
  const [ownNumber] = useState(() => (drawCount += 1));
  return <p>Inside {ownNumber}</p>;
}

function open(address: string, { platform = definePlatform(), check = async () => false } = {}) {
  const services = createServices();
  vi.spyOn(services.auth, 'check').mockImplementation(check);
  const { app, stop } = startApp({ services, platform, features: [] });
  onTestFinished(stop);
  render(
    <PlatformProvider platform={platform}>
      <ServicesProvider services={services}>
        <AppServicesProvider value={app}>
          <MemoryRouter initialEntries={[address]}>
            <Path />
            <AppRoutes>
              <Inside />
            </AppRoutes>
          </MemoryRouter>
        </AppServicesProvider>
      </ServicesProvider>
    </PlatformProvider>,
  );
  return app;
}

beforeEach(() => {
  clearWebAuth();
  initI18n({ initial: 'en' });
  drawCount = 0;
});

it('finds the sign-in of an earlier visit', async () => {
  const answer = Promise.withResolvers<boolean>();
  open('/sessions/s1', { check: () => answer.promise });
  screen.getByRole('status', { name: 'Checking sign-in…' });
  await act(async () => {
    signInAs('u1');
    answer.resolve(true);
  });
  screen.getByText('Inside 1');
  expect(path()).toBe('/sessions/s1');
});

it('leads to the sign-in and back to where the user wanted to go', async () => {
  open('/sessions/s1?seq=4');
  await screen.findByRole('heading', { name: 'Sign in to Tolvenar Cloud' });
  expect(path()).toBe('/login');
  act(() => signInAs('u1'));
  screen.getByText('Inside 1');
  expect(path()).toBe('/sessions/s1?seq=4');
});

it('has no sign-in page where the host signs in', () => {
  open('/login', { platform: fakePlatform() });
  expect(path()).toBe('/');
  screen.getByRole('status', { name: 'Signing in…' });
});

it('begins afresh for another user, but not for a renewed sign-in', () => {
  signInAs('u1');
  open('/');
  act(() => signInAs('u1'));
  screen.getByText('Inside 1');
  act(() => signInAs('u2'));
  screen.getByText('Inside 2');
});

it('stays as it is while the host replaces a token that expired in a sleep', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  onTestFinished(() => void vi.useRealTimers());
  const tokenFor = (ms: number) => ({
    ...{ access_token: `${ms}`, user_id: 'u1' },
    expires_at: Date.now() + ms,
  });
  let answer = Promise.withResolvers<KelvaneToken | null>();
  const auth = createHostAuth({ getToken: () => answer.promise });
  const platform = fakePlatform({ auth });
  async function sleepUntilAnswer(token: () => KelvaneToken | null): Promise<void> {
    vi.setSystemTime(Date.now() + 3_600_000);
    // Whatever needs the token notices.
    act(() => void auth.getToken());
    screen.getByText('Inside 1');
    await act(async () => answer.resolve(token()));
    answer = Promise.withResolvers();
  }

  auth.setToken!(tokenFor(60_000));
  const { realtime } = open('/', { platform });
  realtime.open();
  await sleepUntilAnswer(() => tokenFor(90_000));
  screen.getByText('Inside 1');
  expect(realtime.connectionStatus).not.toBe('closed');
  await sleepUntilAnswer(() => null);
  expect(realtime.connectionStatus).toBe('closed');
  screen.getByText('Couldn’t get your sign-in from the app. Sign in again in the app');
});
