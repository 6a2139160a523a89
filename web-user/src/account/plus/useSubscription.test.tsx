import type { SubscriptionDetail } from '@qd/contracts/billing.ts';
import { act, renderHook } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, it } from 'vitest';
import type { Services } from '#app/services/services.ts';
import { ServicesProvider } from '#app/services/ServicesProvider.tsx';
import { WorkspaceContext, type WorkspaceState } from '#app/workspace/workspaceContext.ts';
import { useSubscription } from './useSubscription.ts';

it('knows of a plan that was bought while the page was open', async () => {
  let detail: SubscriptionDetail = { plus: { state: 'none' } };
  const services = { call: async () => detail } as unknown as Services;
  const wrapper = ({ children }: { children: ReactNode }) => {
    const plan = { summary: detail.plus };
    const workspace = { plan, workspace: { workspace_id: 'w1' } } as unknown as WorkspaceState;
    return (
      <ServicesProvider services={services}>
        <WorkspaceContext value={workspace}>{children}</WorkspaceContext>
      </ServicesProvider>
    );
  };
  const { result, rerender } = renderHook(() => useSubscription().data, { wrapper });
  await act(async () => {});
  expect(result.current).toBe(detail);

  detail = { plus: { state: 'active' }, subscription: { status: 'active' } };
  await act(async () => rerender());
  expect(result.current).toBe(detail);
});
