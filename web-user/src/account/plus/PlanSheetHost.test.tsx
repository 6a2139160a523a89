import type { SubscriptionDetail } from '@qd/contracts/billing.ts';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { createAppServices } from '#app/createAppServices.ts';
import type { Services } from '#app/services/services.ts';
import { WorkspaceContext, type WorkspaceState } from '#app/workspace/workspaceContext.ts';
import { setLanguage } from '#kit/text/language.ts';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { fakeRealtime } from '#testing/fakeRealtime.ts';
import { PlanSheetHost } from './PlanSheetHost.tsx';

beforeEach(() => setLanguage('en'));
afterEach(() => setLanguage('zh'));

const realtime = fakeRealtime();

/** The sheet, opened for want of a plan. `getPlan` brings one meanwhile. */
async function openSheet() {
  const detail: SubscriptionDetail = { plus: { state: 'none' } };
  const answers: Record<string, unknown> = {
    'billing.GetSubscription': detail,
    'billing.ListOrders': {},
    'billing.ListPlans': { plans: [{ plan_id: 'plus', status: 'on_sale', region: 'eu' }] },
    'billing.CreateOrder': { order: { order_no: 'T1' }, pay_url: 'https://pay.example/' },
  };
  const call = async (operation: string) => answers[operation] ?? {};
  const services = { call, socket: () => realtime } as unknown as Services;
  const app = createAppServices(services, fakePlatform({}));
  const close = vi.fn<() => void>();
  const shown = (gated: boolean) => {
    const summary = { state: gated ? 'none' : 'active' };
    const plan = { sheet: true, info: null, summary, gated, close, reload: async () => undefined };
    const workspace = { plan, user: {}, workspace: {} } as unknown as WorkspaceState;
    return (
      <MemoryRouter>
        <AppServicesProvider value={app}>
          <WorkspaceContext value={workspace}>
            <PlanSheetHost />
          </WorkspaceContext>
        </AppServicesProvider>
      </MemoryRouter>
    );
  };
  const { rerender } = render(shown(true));
  await screen.findByRole('button', { name: 'Subscribe' });
  await act(async () => undefined);
  return { close, getPlan: () => act(async () => rerender(shown(false))) };
}

it('closes once the plan has come some other way', async () => {
  const { close, getPlan } = await openSheet();
  await getPlan();
  expect(close).toHaveBeenCalledTimes(1);
});

it('stays to say what became of the payment that it waits for', async () => {
  const { close, getPlan } = await openSheet();
  fireEvent.click(await screen.findByRole('button', { name: 'Subscribe' }));
  await screen.findByRole('heading', { name: 'Confirming payment' });
  await getPlan();
  expect(close).not.toHaveBeenCalled();
});
