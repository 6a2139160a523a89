/*
 * Loads the secrets of many projects and keeps one list per project id. An effect puts the ids in
 * a queue that a few loops empty together, and each project's reader writes its result into the
 * shared state. `reload` runs the same path for one project.
 */
import type { Project } from '@qd/contracts/project.ts';
import type { SecretMeta } from '@qd/contracts/secret.ts';
import { useCallback, useEffect, useRef, useState } from 'react';
import { listSecrets } from '#app/secrets/index.ts';
import { createReader, type Reader } from '#app/services/reader.ts';
import type { SettingsEnv } from '#app/settingsEnv.ts';

/** The values of one project or workspace, as far as they are known. */
export interface SecretList {
  secrets?: readonly SecretMeta[];
  /** Why they couldn't be loaded the last time. */
  error?: unknown;
}

const CALLS_AT_A_TIME = 6;

/** The values of many projects by project id. Each list shows as soon as it is there. */
export function useProjectSecrets(
  call: SettingsEnv['call'],
  projects: readonly Project[] | undefined,
) {
  const [lists, setLists] = useState<Readonly<Record<string, SecretList>>>({});
  // Kept across renders, so a reload goes through the reader that the project already has.
  const readers = useRef(new Map<string, Reader>());

  const load = useCallback(
    (projectId: string): Promise<void> => {
      // A failure brings no `secrets`, so the known ones stay; a success brings no error, which
      // clears the old one.
      const show = (list: SecretList) =>
        setLists((current) => ({
          ...current,
          [projectId]: { secrets: current[projectId]?.secrets, ...list, error: list.error },
        }));
      const reader =
        readers.current.get(projectId) ??
        createReader({
          read: () => listSecrets(call, { scope: 'project', scope_id: projectId }),
          take: (secrets) => show({ secrets }),
          fail: (error) => show({ error }),
        });
      readers.current.set(projectId, reader);
      return reader.read();
    },
    [call],
  );
  useEffect(() => {
    const all = readers.current;
    return () => {
      for (const { stop } of all.values()) stop();
    };
  }, []);

  useEffect(() => {
    // Shared by the loops: `shift` takes an id out before the wait, so no two loops load the same
    // entry.
    const waiting = (projects ?? []).map(({ project_id }) => project_id);
    const loadWaiting = async (): Promise<void> => {
      for (let id = waiting.shift(); id !== undefined; id = waiting.shift()) await load(id);
    };
    for (let count = 0; count < CALLS_AT_A_TIME; count += 1) void loadWaiting();
    return () => {
      // Emptying the queue ends each loop after its current load.
      waiting.length = 0;
    };
  }, [projects, load]);

  return { lists, reload: load };
}
