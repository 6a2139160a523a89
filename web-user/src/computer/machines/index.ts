// The user's machines: which there are, what they may do, and which projects they hold.

export { canExecOnDevice, harnessExecText, localOnlyHarnessText } from './execTexts.ts';
export { listMachinesCached } from './machineLists.ts';
export { canExecute, isCloudVm, isRevokedMachine, machineOfDevice } from './machineRules.ts';
export { groupMachineRecords } from './pane/machineFacts.ts';
export { machineDisplayName, placeTexts } from './placeTexts.ts';
export { useLocalRunReady } from './useHarnessDetect.ts';
export {
  useDeviceRemoved,
  useMachinePolicies,
  useOfflineDeviceIds,
  useProjectReplicas,
  useWorkspaceMachines,
} from './useMachines.ts';
