import type { Session } from '@qd/contracts/session.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { act, renderHook, screen, waitFor } from '@testing-library/react';
import { useState, type ReactNode } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { NoticeProvider, NoticeRegion } from '#app/notices/index.ts';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { ShellContextProvider, type ShellValue } from '#app/shell/index.ts';
import { initI18n } from '#kit/text/language.ts';
import { startFakeSessionApp, type FakeSessionAppOptions } from '#testing/fakeSessionApp.ts';
import { newSessionPrefsStoreOf } from '../../new-task/selection/index.ts';
import { useModelControls } from './useModelControls.ts';

beforeEach(() => initI18n({ initial: 'en' }));

const refuse = (status: number, code: string, details: object) => {
  const body = { code, message: 'refused', details };
  throw new ApiError(code as 'CONFLICT', 'refused', status, body as never);
};

/** The service's record changes with each reload. */
function open(answers: FakeSessionAppOptions['answers'], record: Partial<Session> = {}) {
  const { app, bodiesOf } = startFakeSessionApp({ answers });
  app.stores.account.setAccount({ status: 'signedIn', userId: 'u1' });
  const service = {
    session: fakeSession({
      ...{ session_id: 's1', harness: 'claude_code', model: 'a', reasoning_effort: 'low' },
      ...{ credential_source: 'gateway_issued', ...record },
    }),
  };
  const showToast = vi.fn();
  const wrapper = ({ children }: { children: ReactNode }) => (
    <PlatformProvider platform={app.platform}>
      <AppServicesProvider value={app}>
        <ShellContextProvider value={{ showToast } as unknown as ShellValue}>
          <NoticeProvider>
            {children}
            <NoticeRegion scope="s1" />
          </NoticeProvider>
        </ShellContextProvider>
      </AppServicesProvider>
    </PlatformProvider>
  );
  const { result } = renderHook(
    () => {
      const [session, setSession] = useState(service.session);
      return useModelControls(session, async () => setSession(service.session));
    },
    { wrapper },
  );
  const prefs = () => newSessionPrefsStoreOf(app.platform.storage).read('u1');
  return { service, bodiesOf, controls: () => result.current, prefs, showToast };
}

it('sends a picked effort with the next messages alone, and remembers it for new tasks', async () => {
  const { controls, bodiesOf, prefs } = open({});
  act(() => controls().onEffort('high'));
  expect(controls().messageOptions).toEqual({ reasoning_effort: 'high' });
  expect(bodiesOf('session.SwitchModel')).toEqual([]);
  expect(await prefs()).toEqual({
    model: { harness: 'claude_code', model: 'a' },
    effort: 'high',
    source: { source: 'gateway_issued' },
  });
});

it('keeps the model while the turn runs, and switches when the user chooses again', async () => {
  let isRunning = true;
  const { service, controls, bodiesOf, prefs, showToast } = open({
    'session.SwitchModel'() {
      if (isRunning) refuse(409, 'CONFLICT', { reason: 'turn_in_progress' });
      service.session = { ...service.session, model: 'b' };
      return {};
    },
  });
  const change = { model: 'b', source: 'user_api_key', ref: 'k1', effort: 'high' } as const;
  const choose = () =>
    act(() => controls().onSwitch({ ...change, switchedTo: 'B', compact: false }));
  await choose();
  // Nothing is broken, and a try right now would fail again.
  expect(showToast.mock.lastCall).toEqual([
    'This task is running. Switch models after this turn ends',
  ]);
  expect(screen.queryByRole('button')).toBeNull();
  expect([controls().picked, await prefs()]).toEqual([undefined, {}]);

  isRunning = false;
  await choose();
  await waitFor(async () => expect((await prefs()).model?.model).toBe('b'));
  expect(bodiesOf('session.SwitchModel').at(-1)).toEqual({
    ...{ session_id: 's1', model: 'b', credential_source: 'user_api_key', byok_key_id: 'k1' },
    ...{ reasoning_effort: 'high', confirm_compact: false },
  });
  // What the service doesn’t know yet goes along with the next message.
  await waitFor(() => expect(controls().messageOptions).toEqual({ reasoning_effort: 'high' }));
});

it('runs with the last of quick choices, also when that leads back', async () => {
  const answered = Promise.withResolvers<void>();
  const { service, controls, bodiesOf, showToast } = open({
    async 'session.SwitchModel'({ model }) {
      await answered.promise;
      service.session = { ...service.session, model: String(model) };
      return {};
    },
  });
  const choose = (model: string) =>
    act(async () => void controls().onSwitch({ model, switchedTo: model, compact: false }));
  for (const model of ['b', 'c', 'a']) await choose(model);
  expect(controls().isSwitching).toBe(true);
  await act(async () => answered.resolve());
  await waitFor(() => expect(controls().isSwitching).toBe(false));
  const models = bodiesOf('session.SwitchModel').map(({ model }) => model);
  expect([models, showToast.mock.calls.length]).toEqual([['b', 'a'], 1]);
});

it('tells why a session can’t split its work, without a way to try again', async () => {
  const { controls } = open({
    'session.SetUltracode': () =>
      refuse(400, 'INVALID_ARGUMENT', { reason: 'ultracode_not_available', cause: 'no_xhigh' }),
  });
  await act(() => controls().onUltracode(true));
  expect(screen.getByText(/doesn’t support Extra high effort/)).toBeTruthy();
  expect([controls().ultracode, screen.queryByRole('button', { name: 'Retry' })]).toEqual([
    false,
    null,
  ]);
});
