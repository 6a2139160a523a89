// The way of a workspace's cloud server to running.

export { ProvisionDoneToast } from './ProvisionDoneToast.tsx';
export { ProvisionSheetHost } from './ProvisionSheet.tsx';
export { provisionState, type ProvisionState, type ProvisionStep } from './provisionState.ts';
