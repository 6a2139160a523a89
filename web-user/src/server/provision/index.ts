// The way of a workspace's cloud server to running.

export { ProvisionDoneToast } from './ProvisionDoneToast.tsx';
export { ProvisionSheetHost } from './ProvisionSheet.tsx';
export { provisionState } from './provisionState.ts';
