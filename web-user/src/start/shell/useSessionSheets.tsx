import type { Session } from '@qd/contracts/session.ts';
import { useMemo, useState, type ReactNode } from 'react';
import { useLocation } from 'react-router';
import type {
  RenameOptions,
  SessionMenuRequest,
  SessionMoveRequest,
  ShellValue,
} from '#app/shell/index.ts';
import { SessionMovePicker } from '#sidebar/search/index.ts';
import { RenameDialog, SessionMenu } from '#sidebar/session-menu/index.ts';

export interface SessionSheets extends Pick<
  ShellValue,
  'openSessionMenu' | 'renameSession' | 'moveSession'
> {
  /** Belongs beside the frame, which changes with the window's width. */
  element: ReactNode;
}

/** The menu of a chat, the dialog for its name and the choice of its project, which any page can open. */
export function useSessionSheets(openNewProject: ShellValue['openNewProject']): SessionSheets {
  const { pathname } = useLocation();
  const [menu, setMenu] = useState<(SessionMenuRequest & { path: string }) | null>(null);
  const [renaming, setRenaming] = useState<(RenameOptions & { session: Session }) | null>(null);
  const [moving, setMoving] = useState<SessionMoveRequest | null>(null);

  const actions = useMemo(
    () => ({
      openSessionMenu: (request: SessionMenuRequest) =>
        setMenu((open) =>
          open?.anchor === request.anchor && open.path === pathname
            ? null
            : { ...request, path: pathname },
        ),
      renameSession: (session: Session, options?: RenameOptions) =>
        setRenaming({ session, ...options }),
      moveSession: setMoving,
    }),
    [pathname],
  );
  return {
    ...actions,
    element: (
      <>
        {menu?.path === pathname && <SessionMenu {...menu} onClose={() => setMenu(null)} />}
        {renaming && <RenameDialog {...renaming} onClose={() => setRenaming(null)} />}
        {moving && (
          <SessionMovePicker
            {...moving}
            onClose={() => setMoving(null)}
            onNewProject={() => openNewProject('cloud')}
          />
        )}
      </>
    ),
  };
}
