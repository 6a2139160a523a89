import { useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { createSessionActions, UndoBar } from '#app/session-actions/index.ts';
import { useSidebarSync } from '#app/session-lists/index.ts';
import { SidebarBody, type SidebarBodyProps } from '#sidebar/list/index.ts';
import { RowSessionMenu } from '#sidebar/session-menu/index.ts';

export interface ShellSidebarProps extends Pick<SidebarBodyProps, 'hasPage'> {
  isInView: boolean;
}

/** Every chat, and what can be done with it. */
export function ShellSidebar({ hasPage, isInView }: ShellSidebarProps) {
  const { api, stores } = useAppServices();
  const sync = useSidebarSync();
  const { pin } = useMemo(() => createSessionActions({ api, stores, sync }), [api, stores, sync]);
  return (
    <>
      <SidebarBody hasPage={hasPage} onPin={pin} rowMenu={drawRowMenu} />
      {isInView && <UndoBar />}
    </>
  );
}

const drawRowMenu: SidebarBodyProps['rowMenu'] = (request) => (
  <RowSessionMenu key={request.id} {...request} />
);
