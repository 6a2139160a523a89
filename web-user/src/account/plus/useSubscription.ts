import type { SubscriptionDetail } from '@qd/contracts/billing.ts';
import { useServices } from '#app/services/ServicesProvider.tsx';
import { useAsyncData, type AsyncData } from '#app/useAsyncData.ts';
import { useWorkspace } from '#app/workspace/index.ts';

/**
 * What the current workspace pays for. It is read as soon as somebody needs it, and again when the
 * plan changes: it may be bought in another window while the page stays open.
 */
export function useSubscription(isNeeded = true): AsyncData<SubscriptionDetail | undefined> {
  const { call } = useServices();
  const { workspace, plan } = useWorkspace();
  const { workspace_id: workspaceId } = workspace;
  return useAsyncData(
    async () => {
      if (!isNeeded) return undefined;
      return call('billing.GetSubscription', { workspace_id: workspaceId });
    },
    [call, workspaceId, isNeeded],
    [plan.summary?.state],
  );
}
