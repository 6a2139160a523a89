import { UndoBar } from '#app/session-actions/index.ts';
import { SidebarBody, type SidebarBodyProps } from '#sidebar/list/index.ts';
import { RowSessionMenu } from '#sidebar/session-menu/index.ts';

export interface ShellSidebarProps extends Pick<SidebarBodyProps, 'hasPage' | 'search'> {
  isInView: boolean;
}

/** Every chat, and what can be done with it. */
export function ShellSidebar({ isInView, ...props }: ShellSidebarProps) {
  return (
    <>
      <SidebarBody {...props} rowMenu={drawRowMenu} />
      {isInView && <UndoBar />}
    </>
  );
}

const drawRowMenu: SidebarBodyProps['rowMenu'] = (request) => (
  <RowSessionMenu key={request.id} {...request} />
);
