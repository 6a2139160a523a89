/*
 * Connects the files panel to the drawer: the session, its project and the file to focus come from
 * the drawer's context and go down as props, and hiding or showing changes goes back through that
 * context.
 */
import type { DrawerTabProps } from '@qd/core/registry/entries.ts';
import { useNavigate } from 'react-router';
import { projectTreePath } from '#app/pageLinks.ts';
import { useCaps } from '#app/platformHooks.ts';
import { useSeenKey, useSessionDrawerContext } from '../session-drawer/index.ts';
import { FilesPanel } from './FilesPanel.tsx';

/** The files of a session's project, in the drawer beside the chat. */
export function FilesTabView({ sessionId, active }: DrawerTabProps) {
  const context = useSessionDrawerContext(sessionId);
  // Until there is a context the key counts as 0.
  const refreshKey = useSeenKey(context?.refreshKey ?? 0, active);
  const navigate = useNavigate();
  const { isClient } = useCaps();
  const { standalone, project_id: projectId } = context?.sess ?? {};
  // Has to stay below the hooks, which must run in the same order on every render.
  if (!context || standalone || !projectId) return null;

  return (
    <FilesPanel
      sessionId={sessionId}
      projectId={projectId}
      projectName={context.projectName}
      refreshKey={refreshKey}
      focus={context.focusFile}
      onClose={context.hide}
      onShowChanges={context.showChanges}
      onOpenInProject={
        isClient ? (path) => void navigate(projectTreePath(projectId, path)) : undefined
      }
    />
  );
}
