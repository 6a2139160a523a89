import type { Session } from '@qd/contracts/session.ts';

/**
 * Where a session's development server runs, as seen from this computer.
 *
 *   cloud       on the user's cloud server: reached through the service
 *   here        on this computer: reached directly
 *   device      on another computer of the user
 *   local-run   on a computer that isn't known to be this one
 *   server      on a server that the user registered
 *   standalone  the chat has no project, and so no server
 */
export type PreviewRunSite = 'cloud' | 'here' | 'device' | 'local-run' | 'server' | 'standalone';

export function previewRunSite(session: Session, thisDeviceId: string | null): PreviewRunSite {
  if (session.standalone) return 'standalone';

  const isThisDevice = (id?: string) => thisDeviceId !== null && id === thisDeviceId;
  const { exec_device_id: execDeviceId, control_device_id: controlDeviceId } = session;
  const hasOwnExecution = runsCommandsElsewhere(session);
  if (hasOwnExecution && execDeviceId) return isThisDevice(execDeviceId) ? 'here' : 'device';
  if (session.control_side === 'local') return isThisDevice(controlDeviceId) ? 'here' : 'local-run';
  return hasOwnExecution ? 'server' : 'cloud';
}

/** Sites whose local addresses only a browser on the right computer can open. */
export function isLocalRunSite(site: PreviewRunSite): boolean {
  return site === 'device' || site === 'local-run' || site === 'standalone';
}

/** On another machine than the agent itself. */
function runsCommandsElsewhere({
  exec_machine_id: execMachineId,
  runner_machine_id: runnerMachineId,
  tool_exec_site: toolExecSite,
}: Session): boolean {
  return execMachineId && runnerMachineId
    ? execMachineId !== runnerMachineId
    : toolExecSite === 'local_device';
}
