import { UndoBar } from '#app/session-actions/index.ts';
import { SidebarBody, type SidebarBodyProps } from '#sidebar/list/index.ts';
import { RowSessionMenu } from '#sidebar/session-menu/index.ts';

export interface ShellSidebarProps extends Pick<SidebarBodyProps, 'hasPage'> {
  isInView: boolean;
}

/** Every chat, and what can be done with it. */
export function ShellSidebar({ hasPage, isInView }: ShellSidebarProps) {
  return (
    <>
      <SidebarBody hasPage={hasPage} rowMenu={drawRowMenu} />
      {isInView && <UndoBar />}
    </>
  );
}

const drawRowMenu: SidebarBodyProps['rowMenu'] = (request) => (
  <RowSessionMenu key={request.id} {...request} />
);
