/*
 * Asks the service for the desktop status of the current workspace, and asks again every 15
 * seconds while enabled. Without the flag the loader yields undefined and makes no call, and the
 * same flag governs the interval.
 */
import type { DesktopStatus } from '@qd/contracts/desktop.ts';
import { useServices } from '#app/services/ServicesProvider.tsx';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { useInterval } from '#kit/ui/index.ts';

const POLL_MS = 15_000;

/** What goes on at the desktop, as last heard. */
export function useDesktopStatusPoll(enabled: boolean): DesktopStatus | undefined {
  const { call } = useServices();
  const { workspace_id } = useWorkspace().workspace;
  const { data, reload } = useAsyncData(async () => {
    return enabled ? call('preview.GetDesktopStatus', { workspace_id }) : undefined;
  }, [call, workspace_id, enabled]);
  useInterval(reload, POLL_MS, enabled);
  return data;
}
