import type { Project } from '@qd/contracts/project.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import type { Scheduler } from '@qd/core/runtime.ts';
import { createAskAgain } from '../../services/askAgain.ts';
import { reuseRecords } from '../../shell/reuseRecords.ts';
import type { SidebarData } from './sidebarState.ts';

export interface ProjectListOptions {
  call: ApiClient['call'];
  workspaceId: string;
  data: SidebarData;
  scheduler: Pick<Scheduler, 'setTimeout' | 'clearTimeout'>;
}

/** The workspace's projects, with what the user does to them here shown at once. */
export function createProjectList({ call, workspaceId, data, scheduler }: ProjectListOptions) {
  const again = createAskAgain(scheduler, () => void reload());
  const removed = new Set<string>();
  /** Pins that the service hasn't answered yet. */
  const pins = new Map<string, { on: boolean }>();
  /** Raised by every load and every change here. */
  let version = 0;
  /** Lists that were asked for before it are out of date. */
  let newest = 0;
  /** Projects that chats named and the list lacked. One that stays missing is asked for once. */
  let missed = new Set<string>();

  function show(projects: readonly Project[]): void {
    const shown = projects
      .filter(({ project_id }) => !removed.has(project_id))
      .map((project) => withPin(project, pins.get(project.project_id)?.on));
    data.setState((state) => ({
      projects: reuseRecords(state.projects, shown, ({ project_id }) => project_id),
    }));
  }

  /** Asks the service. What came of it is taken in by the returned function, unless it's too old. */
  async function read(): Promise<() => void> {
    version += 1;
    const asked = version;
    try {
      const { projects = [] } = await call('project.ListProjects', { workspace_id: workspaceId });
      again.done();
      return () => {
        if (asked < newest) return;
        newest = asked;
        show(projects);
        data.setState({ hasProjects: true, projectsError: undefined });
      };
    } catch (error) {
      again.failed(error);
      return () => {
        if (asked >= newest) data.setState({ projectsError: error });
      };
    }
  }

  async function reload(): Promise<void> {
    const take = await read();
    take();
  }

  function outdateLoads(): void {
    version += 1;
    newest = version;
  }

  function setPinned(projectId: string, pinned: boolean): void {
    outdateLoads();
    show(
      data
        .getState()
        .projects.map((project) =>
          project.project_id === projectId ? withPin(project, pinned) : project,
        ),
    );
  }

  return {
    read,
    /** Loads them alone. Never rejects. */
    reload,
    /** Nobody needs them any more. */
    stop: again.done,

    /** Call it for the chats outside any project: those of one made elsewhere would stay there. */
    findFor(chats: readonly Session[]): void {
      const listed = new Set(data.getState().projects.map(({ project_id }) => project_id));
      const unlisted = chats
        .map(({ project_id = '' }) => project_id)
        .filter((id) => id && !listed.has(id) && !missed.has(id) && !removed.has(id));
      if (unlisted.length === 0) return;
      for (const id of unlisted) missed.add(id);
      void reload();
    },
    /** All that is missing is asked for once more. */
    forgetMissed: () => void (missed = new Set()),

    /** For good: a project that was deleted here must not come back with an older list. */
    remove(projectId: string): void {
      outdateLoads();
      removed.add(projectId);
      show(data.getState().projects);
    },

    async pin(projectId: string, on: boolean): Promise<void> {
      const { projects } = data.getState();
      const before = projects.find(({ project_id }) => project_id === projectId)?.pinned ?? false;
      const pin = { on };
      pins.set(projectId, pin);
      setPinned(projectId, on);

      /** A later pin of the same project has taken over. */
      function settle(pinned: boolean): void {
        if (pins.get(projectId) !== pin) return;
        pins.delete(projectId);
        setPinned(projectId, pinned);
      }
      try {
        const answer = await call(on ? 'project.Pin' : 'project.Unpin', {
          project_id: projectId,
        });
        settle(answer.pinned ?? on);
      } catch (error) {
        settle(before);
        throw error;
      }
    },
  };
}

export type ProjectList = ReturnType<typeof createProjectList>;

function withPin(project: Project, pinned = project.pinned): Project {
  return (project.pinned ?? false) === (pinned ?? false) ? project : { ...project, pinned };
}
