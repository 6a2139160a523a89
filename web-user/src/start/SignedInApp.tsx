import { MarkdownCacheProvider } from '#panel/document/MarkdownCacheProvider.tsx';
import { NoticeProvider } from '#app/notices/index.ts';
import { PlanSheetHost } from '#account/plus/PlanSheetHost.tsx';
import { ProvisionSheetHost } from '#server/provision/index.ts';
import { ShellRoot } from './shell/ShellRoot.tsx';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { siteAddress, TOPUP_HREF } from '#app/pageLinks.ts';
import { AppWorkspaceProvider, useWorkspace } from '#app/workspace/index.ts';
import { SignedInRoutes } from './SignedInRoutes.tsx';
import { useLocalData } from './useLocalData.ts';

/** The pages of a signed-in user in their workspace, with all that stands around them. */
export function SignedInApp() {
  // It is read along with the workspace.
  const isDataHere = useLocalData();
  return (
    <AppWorkspaceProvider>
      {isDataHere && (
        <>
          <ShellRoot>
            <MarkdownCacheProvider>
              <PageNotices />
            </MarkdownCacheProvider>
          </ShellRoot>
          <ProvisionSheetHost />
          <PlanSheetHost />
        </>
      )}
    </AppWorkspaceProvider>
  );
}

/** The pages, whose failures lead to what helps. */
function PageNotices() {
  const { platform } = useAppServices();
  const { plan } = useWorkspace();
  const waysOn = {
    login: () => platform.auth.signIn(),
    topup: () => platform.openExternal(siteAddress(TOPUP_HREF, platform.appInfo())),
    upgrade: () => plan.open(),
  };
  return (
    <NoticeProvider act={(action) => waysOn[action]()}>
      <SignedInRoutes />
    </NoticeProvider>
  );
}
