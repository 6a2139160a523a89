import { MarkdownCacheProvider } from '#panel/document/MarkdownCacheProvider.tsx';
import { NoticeProvider } from '#app/notices/index.ts';
import { PlanSheetHost } from '#account/plus/PlanSheetHost.tsx';
import { ProvisionSheetHost } from '#server/provision/index.ts';
import { ShellRoot } from './shell/ShellRoot.tsx';
import { AppWorkspaceProvider } from '#app/workspace/index.ts';
import { SignedInRoutes } from './SignedInRoutes.tsx';

/** The pages of a signed-in user in their workspace, with all that stands around them. */
export function SignedInApp() {
  return (
    <AppWorkspaceProvider>
      <ShellRoot>
        <MarkdownCacheProvider>
          <NoticeProvider>
            <SignedInRoutes />
          </NoticeProvider>
        </MarkdownCacheProvider>
      </ShellRoot>
      <ProvisionSheetHost />
      <PlanSheetHost />
    </AppWorkspaceProvider>
  );
}
