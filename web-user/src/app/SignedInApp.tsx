import { MarkdownCacheProvider } from '../markdown-document/MarkdownCacheProvider.tsx';
import { NoticeProvider } from '../notices/index.ts';
import { ProvisionSheetHost } from '../provision/index.ts';
import { ShellRoot } from '../shell/view/ShellRoot.tsx';
import { AppWorkspaceProvider } from '../workspace/index.ts';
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
    </AppWorkspaceProvider>
  );
}
