import { VmAdminAccessSetting } from '#account/cloud-admin/index.ts';
import { useSettingsHost } from '#app/settings-bridge/index.ts';
import { WorkspaceOverview } from './WorkspaceOverview.tsx';

/** The workspace, and what its agents may do on its cloud server. */
export function WorkspacePane() {
  const { reloadWorkspace } = useSettingsHost();
  return (
    <>
      <WorkspaceOverview />
      <VmAdminAccessSetting onChanged={reloadWorkspace} />
    </>
  );
}
