/*
 * Shows the project list in five states and, on demand, the dialog that asks before a deletion.
 * The lists get their state as props from LISTS. The dialog loads its own: a button names an entry
 * of CHECKS, Stage passes that function to a fake service, and the dialog's request for unpushed
 * changes ends there. Both use the same Stage, which also supplies the sidebar with a store of
 * sessions.
 */
import type { Project, UnpushedChanges } from '@qd/contracts/project.ts';
import type { Session } from '@qd/contracts/session.ts';
import { ApiError, NetworkError } from '@qd/core/api/errors.ts';
import { createStore } from '@qd/core/stores/store.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useState, type ReactNode } from 'react';
import { createAppServices } from '#app/createAppServices.ts';
import type { Services } from '#app/services/services.ts';
import { useT } from '#kit/text/useT.ts';
import { Button } from '#kit/ui/index.ts';
import { DeleteProjectDialog } from '#projects/delete/index.ts';
import { ProjectsListView } from '#projects/list/ProjectsListView.tsx';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { fakeRealtime } from '#testing/fakeRealtime.ts';
import { SidebarStage } from '#testing/SidebarStage.tsx';

/**
 * Serves both LISTS and CHECKS, whose keys are looked up here. A name added to either needs a
 * text, and the two can't share a name with different meanings.
 */
const texts = {
  usual: { zh: '常见情况', en: 'As usual' },
  empty: { zh: '还没有项目', en: 'None yet' },
  loading: { zh: '正在加载', en: 'Loading' },
  failed: { zh: '加载失败', en: 'Failed' },
  stale: { zh: '再次加载失败', en: 'Failed later' },
  pushed: { zh: '删除：都已推送', en: 'Delete: all is pushed' },
  unpushed: { zh: '删除：有未推送的改动', en: 'Delete: work would be lost' },
  unknown: { zh: '删除：无法检查', en: 'Delete: nobody can tell' },
} satisfies Record<string, TextPair>;

const hoursAgo = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString();

/**
 * One project has two repositories, one failed after an upload, and the last has neither sources
 * nor a date, to show what a row does without them.
 */
const PROJECTS: Project[] = [
  {
    ...{ project_id: 'shop', name: 'tea-shop', created_at: hoursAgo(900) },
    sources: [
      { kind: 'github', repo_full_name: 'leaf-kettle/tea-shop' },
      { kind: 'github', repo_full_name: 'leaf-kettle/labels' },
    ],
  },
  {
    ...{ project_id: 'print', name: '菜单打印', state: 'failed', created_at: hoursAgo(50) },
    sources: [{ kind: 'upload', path: 'menu-print' }],
  },
  { project_id: 'idea', name: 'Idea' },
];
/**
 * Keyed by project_id, so only tea-shop has sessions. The hours run from 1 to 190, from an hour to
 * almost eight days ago, and also make the ids, such as s28.
 */
const CHATS = {
  shop: [1, 5, 28, 30, 100, 190].map(
    (hours) => ({ session_id: `s${hours}`, state: 'idle', updated_at: hoursAgo(hours) }) as Session,
  ),
};

/**
 * Undefined means not loaded yet, while an empty array is a loaded list with nothing in it. An
 * error may come with either: 'failed' has no projects to show, 'stale' still has one from before.
 */
const LISTS = {
  usual: { projects: PROJECTS },
  empty: { projects: [] },
  loading: { projects: undefined },
  failed: { projects: undefined, error: new NetworkError() },
  stale: { projects: PROJECTS.slice(0, 1), error: new NetworkError() },
};

/**
 * Holds both sorts of work that a deletion would lose: two changed files and one commit.
 */
const UNPUSHED: UnpushedChanges = {
  has_changes: true,
  repos: [
    {
      repo_dir: '.',
      uncommitted: ['src/basket.ts', 'README.md'].map((path) => ({ path, status: 'M' })),
      unpushed_commits: [{ sha: '8f2c1ab4d0', subject: 'Show shipping costs first' }],
    },
  ],
};
/**
 * These are functions so that each answer is made when asked for. A rejected promise created here
 * directly would be reported as unhandled when the module loads.
 */
const CHECKS = {
  pushed: async () => ({ has_changes: false, repos: [] }),
  unpushed: async () => UNPUSHED,
  // Rejects with a conflict, as a service does that can't look into the project now.
  unknown: () => Promise.reject(new ApiError('ENV_NOT_READY', '', 409)),
};
type Check = keyof typeof CHECKS;

const nothing = () => undefined;
const noHead = () => null;

/** The list of projects, and the question before one is deleted. */
export default function Projects() {
  const t = useT();
  // Undefined while no dialog is open.
  const [asked, setAsked] = useState<Check>();
  // The undefined error stands before the spread, so a list with an error of its own overrides it.
  // Closing and deleting both just clear asked, which unmounts the dialog and its stage.
  return (
    <>
      {Object.entries(LISTS).map(([name, list]) => (
        <div key={name} className="gal-group">
          <h2>{t(texts[name as keyof typeof LISTS])}</h2>
          <Stage>
            <ProjectsListView
              error={undefined}
              {...list}
              Head={noHead}
              sessions={CHATS}
              onRetry={nothing}
              onNewProject={nothing}
              menuFor={noHead}
            />
          </Stage>
        </div>
      ))}
      <div className="gal-line">
        {(Object.keys(CHECKS) as Check[]).map((name) => (
          <Button key={name} onClick={() => setAsked(name)}>
            {t(texts[name])}
          </Button>
        ))}
      </div>
      {asked && (
        <Stage check={CHECKS[asked]}>
          <DeleteProjectDialog
            projectId="shop"
            name="tea-shop"
            onClose={() => setAsked(undefined)}
            onDeleted={async () => setAsked(undefined)}
          />
        </Stage>
      )}
    </>
  );
}

/**
 * One realtime fake for all stages, since none of them depends on its events being separate.
 */
const realtime = fakeRealtime();

interface StageProps {
  /** How the service answers the question for unpushed work. */
  check?: () => Promise<UnpushedChanges>;
  children: ReactNode;
}

/**
 * The app and the store are created in state initializers, so they last as long as the stage and a
 * render of the parent doesn't reset what its children have loaded.
 */
function Stage({ check, children }: StageProps) {
  const [app] = useState(() => {
    // Only the question about unpushed changes goes to check. It resolves to undefined on a stage
    // without one, and other operations get an empty object.
    const call = async (operation: string) =>
      operation === 'project.GetUnpushedChanges' ? check?.() : {};
    const services = { call, socket: () => realtime } as unknown as Services;
    return createAppServices(services, fakePlatform());
  });
  // The store gets the same CHATS that the lists receive as props, so the sidebar and the list
  // agree.
  const [sessions] = useState(() => createStore({ lists: CHATS, isLoaded: true }));
  return (
    <SidebarStage app={app} shell={{ sessions }}>
      {children}
    </SidebarStage>
  );
}
