import { useCallback } from 'react';
import { UndoBar } from '#app/session-actions/index.ts';
import type { ShellValue } from '#app/shell/index.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { SidebarBody, type SidebarBodyProps } from '#sidebar/list/index.ts';
import { RowSessionMenu } from '#sidebar/session-menu/index.ts';

export interface ShellSidebarProps
  extends Pick<SidebarBodyProps, 'hasPage' | 'search'>, Pick<ShellValue, 'openNewProject'> {
  isInView: boolean;
}

/** Every chat, and what can be done with it. */
export function ShellSidebar({ isInView, openNewProject, ...props }: ShellSidebarProps) {
  const { gated } = useWorkspace().plan;
  const openNew = useCallback(() => openNewProject('new'), [openNewProject]);
  return (
    <>
      <SidebarBody
        {...props}
        rowMenu={drawRowMenu}
        onAddProject={openNewProject}
        onNewProject={openNew}
        isCloudLocked={gated}
      />
      {isInView && <UndoBar />}
    </>
  );
}

const drawRowMenu: SidebarBodyProps['rowMenu'] = (request) => (
  <RowSessionMenu key={request.id} {...request} />
);
