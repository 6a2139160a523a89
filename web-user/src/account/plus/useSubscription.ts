import type { SubscriptionDetail } from '@qd/contracts/billing.ts';
import { useServices } from '#app/services/ServicesProvider.tsx';
import { useAsyncData, type AsyncData } from '#app/useAsyncData.ts';
import { useWorkspace } from '#app/workspace/index.ts';

/** What the current workspace pays for. */
export function useSubscription(): AsyncData<SubscriptionDetail> {
  const { call } = useServices();
  const { workspace_id: workspaceId } = useWorkspace().workspace;
  return useAsyncData(
    () => call<SubscriptionDetail>('billing.GetSubscription', { workspace_id: workspaceId }),
    [call, workspaceId],
  );
}
