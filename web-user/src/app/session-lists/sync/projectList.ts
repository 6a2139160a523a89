import type { Project } from '@qd/contracts/project.ts';
import type { ApiClient } from '@qd/core/api/client.ts';
import { reuseRecords } from '../../shell/reuseRecords.ts';
import type { SidebarData } from './sidebarState.ts';

export interface ProjectListOptions {
  call: ApiClient['call'];
  workspaceId: string;
  data: SidebarData;
}

/** The workspace's projects, with what the user does to them here shown at once. */
export function createProjectList({ call, workspaceId, data }: ProjectListOptions) {
  const removed = new Set<string>();
  /** Pins that the service hasn't answered yet. */
  const pins = new Map<string, { on: boolean }>();
  /** Raised by every load and every change here. */
  let version = 0;
  /** Lists that were asked for before it are out of date. */
  let newest = 0;

  function show(projects: readonly Project[]): void {
    const shown = projects
      .filter(({ project_id }) => !removed.has(project_id))
      .map((project) => withPin(project, pins.get(project.project_id)?.on));
    data.setState((state) => ({
      projects: reuseRecords(state.projects, shown, ({ project_id }) => project_id),
    }));
  }

  /** Asks the service. What it answers is taken in by the returned function, unless it's too old. */
  async function load(): Promise<() => void> {
    version += 1;
    const asked = version;
    try {
      const { projects = [] } = await call('project.ListProjects', {
        workspace_id: workspaceId,
      });
      return () => {
        if (asked < newest) return;
        newest = asked;
        show(projects);
        data.setState({ hasProjects: true, projectsError: undefined });
      };
    } catch (error) {
      // A newer list may have come meanwhile.
      if (asked >= newest) data.setState({ projectsError: error });
      throw error;
    }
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
    load,

    /** Loads them alone. Never rejects. */
    async reload(): Promise<void> {
      const take = await load().catch(() => undefined);
      take?.();
    },

    /** For good: a project that was deleted here must not come back with an older list. */
    remove(projectId: string): void {
      outdateLoads();
      removed.add(projectId);
      show(data.getState().projects);
    },

    isRemoved: (projectId: string) => removed.has(projectId),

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
