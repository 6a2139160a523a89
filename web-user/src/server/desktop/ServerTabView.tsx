import type { DrawerTabProps } from '@qd/core/registry/entries.ts';
import { useSessionDrawerContext } from '#panel/session-drawer/index.ts';
import { ServerTab } from './ServerTab.tsx';

/** The cloud server in the drawer of a chat. Asked to take over, it begins anew. */
export function ServerTabView({ sessionId, params, active }: DrawerTabProps) {
  const { serverOpen } = useSessionDrawerContext(sessionId) ?? {};
  return (
    <ServerTab
      key={serverOpen?.n}
      sessionId={sessionId}
      takeover={serverOpen?.takeover === true || params.takeover === true}
      active={active}
    />
  );
}
