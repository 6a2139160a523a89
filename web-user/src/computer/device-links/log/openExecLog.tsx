/*
 * Opens the log of one machine and chooses its source: live from this computer's program, or from
 * the service's records. The machine, its policy and the device's identity are all settled before
 * the dialog appears, so the choice doesn't change while it is open.
 */
import { ZhEnError } from '@qd/core/api/errors.ts';
import type { CommandPayloads } from '@qd/core/commands/topics.ts';
import type { TextPair } from '@qd/core/text.ts';
import type { AppServices } from '#app/appServices.ts';
import { askInDialog } from '#app/askInDialog.tsx';
import { getMachinePolicyCached, listMachinesCached } from '../../machines/machineLists.ts';
import { isCloudVm } from '../../machines/machineRules.ts';
import type { ExecLogFacts } from './ExecLogView.tsx';
import { LiveExecLog } from './LiveExecLog.tsx';
import { StoredExecLog } from './StoredExecLog.tsx';

const REMOVED: TextPair = {
  zh: '设备已移除，无法读取记录',
  en: 'Device removed. Logs are unavailable',
};

/** Shows what a machine did for cloud agents. Settles when the user has closed it. */
export async function openExecLog(
  app: AppServices,
  { machineId, workspaceId, sessionId }: CommandPayloads['localrun.openExecLog'],
): Promise<void> {
  const { api, platform } = app;
  const machines = await listMachinesCached(api, workspaceId);
  const machine = machines.find(({ machine_id }) => machine_id === machineId);
  // Thrown before any dialog opens, so the caller has to show this failure.
  if (!machine) throw new ZhEnError(REMOVED);

  // The two lookups don't depend on each other and run side by side. The policy is skipped for
  // cloud machines and without a workspace; if its lookup fails, the log doesn't open.
  const [thisDeviceId, policy] = await Promise.all([
    // The service’s copy of the log will do when nobody knows whether it is this computer’s.
    platform.localRun?.thisDeviceId?.().catch(() => null),
    workspaceId && !isCloudVm(machine)
      ? getMachinePolicyCached(api, workspaceId, machineId)
      : undefined,
  ]);
  // The first check matters: without it, an unknown device id could equal a machine's missing one
  // and pass for this computer.
  const isHere = Boolean(thisDeviceId) && machine.device_id === thisDeviceId;
  // Even on this computer the stored log is used when the platform offers no helper.
  const helper = isHere ? platform.helper : undefined;
  await askInDialog<void>(app, (close) => {
    const facts: ExecLogFacts = { machine, policy, sessionId, onClose: () => close() };
    return helper ? (
      <LiveExecLog {...facts} helper={helper} />
    ) : (
      <StoredExecLog {...facts} workspaceId={workspaceId} />
    );
  });
}
