// Whether agents may administer the user's cloud server, and what that risks.

export { markVmAdminConfirmed, vmAdminConfirmed, vmAdminEnabled } from './vmAdmin.ts';
export { VmAdminAccessSetting } from './VmAdminAccessSetting.tsx';
export { VM_ADMIN_START_TEXT, VmAdminRiskDialog, VmAdminRisks } from './VmAdminRiskDialog.tsx';
