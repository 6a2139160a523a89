import type { DrawerTabProps } from '@qd/core/registry/entries.ts';
import { useSessionDrawerContext } from '#panel/session-drawer/index.ts';
import { ComputerTab } from './ComputerTab.tsx';

/** The cloud server in the drawer of a chat. Asked to take over, it begins anew. */
export function ComputerTabView({ sessionId, params, active }: DrawerTabProps) {
  const { computerOpen } = useSessionDrawerContext(sessionId) ?? {};
  return (
    <ComputerTab
      key={computerOpen?.n}
      sessionId={sessionId}
      takeover={computerOpen?.takeover === true || params.takeover === true}
      active={active}
    />
  );
}
