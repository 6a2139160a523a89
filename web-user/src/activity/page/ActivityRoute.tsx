import type { User } from '@qd/contracts/workspace.ts';
import { useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useSessionTitle } from '#app/sessions/index.ts';
import { PageHeader, useShellActions, useShellSessions } from '#app/shell/index.ts';
import { useWorkspace } from '#app/workspace/index.ts';
import { ActivityPage } from './ActivityPage.tsx';

export function ActivityRoute() {
  const { call } = useAppServices().api;
  const { projects } = useShellActions();
  const lists = useShellSessions();
  const sessions = useMemo(() => Object.values(lists).flat(), [lists]);
  return (
    <ActivityPage
      call={call}
      Head={PageHeader}
      projects={projects.data}
      sessions={sessions}
      userName={nameOf(useWorkspace().user)}
      titleOf={useSessionTitle()}
    />
  );
}

function nameOf({ display_name, user_id }: User): string {
  return display_name?.trim() || user_id.replace(/^u_/, '');
}
