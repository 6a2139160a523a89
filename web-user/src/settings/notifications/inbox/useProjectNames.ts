import type { Notification } from '@qd/contracts/notification.ts';
import { useEffect, useRef, useState } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';

/** Names of projects, for notifications that say nothing else. Each workspace is asked once. */
export function useProjectNames(heads: readonly Notification[]): ReadonlyMap<string, string> {
  const { call } = useSettingsEnv();
  const [names, setNames] = useState<ReadonlyMap<string, string>>(new Map());
  const asked = useRef(new Set<string>());

  useEffect(() => {
    for (const { summary, project_id, workspace_id } of heads) {
      if (summary?.trim() || !project_id || !workspace_id) continue;
      if (asked.current.has(workspace_id)) continue;
      asked.current.add(workspace_id);
      call('project.ListProjects', { workspace_id }).then(
        ({ projects = [] }) => {
          const found = projects.map(({ project_id: id, name = '' }) => [id, name] as const);
          setNames((known) => new Map([...known, ...found]));
        },
        () => {
          // The line stays empty.
        },
      );
    }
  }, [call, heads]);

  return names;
}
