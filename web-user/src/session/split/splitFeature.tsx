/*
 * Wraps the inner shell in the split provider and hands it the user, the sessions, the projects
 * and the title function, taken from the shell's facts and from hooks. The shortcuts sit inside
 * the provider, ahead of the shell's own children.
 */
import { useChatTitle } from '#app/session-lists/index.ts';
import { useShellActions } from '#app/shell/index.ts';
import type { Feature, ShellFacts } from '#app/feature.ts';
import type { ReactNode } from 'react';
import { SplitProvider } from './SplitProvider.tsx';
import { SplitShortcuts } from './SplitShortcuts.tsx';

/** Shows several chats side by side. */
export const splitFeature: Feature = { name: 'split', ShellInner: SplitShellInner };

/**
 * One shared array, so that the prop keeps its identity across renders while the projects have no
 * data.
 */
const NO_PROJECTS: readonly never[] = [];

function SplitShellInner({ shell, children }: { shell: ShellFacts; children: ReactNode }) {
  const { projects } = useShellActions();
  return (
    <SplitProvider
      // Another user has a layout of their own.
      key={shell.userId}
      ref={shell.splitRef}
      userId={shell.userId}
      sessions={shell.sessions}
      projects={projects.data ?? NO_PROJECTS}
      titleOf={useChatTitle()}
    >
      <SplitShortcuts />
      {children}
    </SplitProvider>
  );
}
