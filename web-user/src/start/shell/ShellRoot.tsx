import type { ReactNode } from 'react';
import type { Feature } from '#app/feature.ts';
import { legacySeenMarks, SidebarSyncProvider } from '#app/session-lists/index.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { FeatureShellProviders } from '../features/nesting.tsx';
import { AppShell } from './AppShell.tsx';

export interface ShellRootProps {
  features?: readonly Feature[];
  children: ReactNode;
}

/** The shell, inside what the features keep for all of it. */
export function ShellRoot({ features, children }: ShellRootProps) {
  const { workspace_id } = useWorkspace().workspace;
  return (
    <FeatureShellProviders features={features}>
      <SidebarSyncProvider workspaceId={workspace_id} legacySeen={legacySeenMarks}>
        <AppShell features={features}>{children}</AppShell>
      </SidebarSyncProvider>
    </FeatureShellProviders>
  );
}
