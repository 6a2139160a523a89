import type { Machine } from '@qd/contracts/machine.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { uiErrorText } from '#app/services/errorText.ts';
import { useToast } from '#kit/ui/index.ts';
import { machineSettingsOpener } from '../machines/machineSettingsOpener.ts';

/** The ways from a choice of places to what machines did and may do, as far as they are there. */
export function useMachineLinks({
  device,
  workspaceId,
  sessionId,
}: {
  device: Machine | undefined;
  workspaceId: string | undefined;
  sessionId?: string;
}): { onLog?: () => void; onManage?: () => void } {
  const app = useAppServices();
  const { bus } = app;
  const toast = useToast();
  const machineId = device?.machine_id;

  function openLog(): void {
    if (!machineId) return;
    bus
      .call('localrun.openExecLog', { machineId, workspaceId, sessionId })
      .catch((error: unknown) => toast(uiErrorText(error), { error: true }));
  }

  return {
    onLog: machineId && bus.has('localrun.openExecLog') ? openLog : undefined,
    onManage: machineSettingsOpener(app, machineId),
  };
}
