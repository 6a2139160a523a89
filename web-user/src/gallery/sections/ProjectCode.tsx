/*
 * Shows the cards for commits and files in five states, side by side with a heading for each.
 * Every state gets its own AppServices, whose only working part is api.call, and the cards load
 * through it as they would from the server. The state fixes the answers: usual data, empty lists,
 * a request that never ends or a network error. MemoryRouter gives links a router without touching
 * the page's address.
 */
import type { ListCommitsResponse } from '@qd/contracts/commit.ts';
import type { ListFilesResponse, ProjectFileContent } from '@qd/contracts/projectFiles.ts';
import { NetworkError } from '@qd/core/api/errors.ts';
import type { TextPair } from '@qd/core/text.ts';
import { MemoryRouter } from 'react-router';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { useT } from '#kit/text/useT.ts';
import { CommitsCard, FilesCard } from '#projects/code/index.ts';

/**
 * The keys define State, the samples and their order. A key added here gets the usual answers
 * until sampleApp treats it differently.
 */
const texts = {
  usual: { zh: '在云端', en: 'In the cloud' },
  local: { zh: '只在电脑上', en: 'On a computer only' },
  empty: { zh: '空项目', en: 'An empty project' },
  loading: { zh: '正在加载', en: 'Loading' },
  failed: { zh: '加载失败', en: 'Failed' },
} satisfies Record<string, TextPair>;

type State = keyof typeof texts;

/**
 * Counted back from the moment the module loads, so 200 becomes three hours and twenty minutes
 * ago.
 */
const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString();

/**
 * The entries differ in what they lack: the third has no agent, and the last has an empty one and
 * no author. Its 90_000 minutes are 62.5 days.
 */
const COMMITS: ListCommitsResponse['commits'] = [
  {
    ...{ sha: '8f2c1ab4', title: 'Load product photos when they scroll into view' },
    ...{ author_name: 'Lin Wang', agent: { harness: 'claude_code' }, authored_at: minutesAgo(18) },
  },
  {
    ...{ sha: '4e90d37c', title: '购物车保留三十天' },
    ...{ author_name: '林望', agent: { harness: 'codex' }, authored_at: minutesAgo(200) },
  },
  { sha: 'b17f6c02', title: 'Fix tab order', author_name: 'mei', authored_at: minutesAgo(500) },
  { sha: '03da5e2f', title: 'First version', agent: {}, authored_at: minutesAgo(90_000) },
];

const FILES: ListFilesResponse = {
  entries: [
    { path: 'public', name: 'public', type: 'dir' },
    { path: 'package.json', name: 'package.json', type: 'file' },
    { path: 'README.md', name: 'README.md', type: 'file' },
  ],
  truncated: true,
};

/**
 * btoa throws on characters beyond Latin-1, so this text can't hold Chinese without being encoded
 * first.
 */
const README: ProjectFileContent = { content_base64: btoa('# tea-shop\n\nRun `npm start`.') };

/**
 * The failing and loading states are checked before the operation, so they hold for each call.
 * Whatever isn't about files is answered with commits.
 */
function sampleApp(state: State): AppServices {
  async function call(operation: string, { path }: { path?: string }) {
    if (state === 'failed') throw new NetworkError();
    // Never settles, which keeps the cards loading.
    if (state === 'loading') return new Promise(() => {});
    if (operation === 'project.ReadFile') return README;
    if (operation === 'project.ListFiles') return state === 'empty' ? { entries: [] } : FILES;
    // With a path only the last commit is returned, as slice(-1); without one slice(0) returns all
    // four.
    return { commits: state === 'empty' ? [] : COMMITS.slice(path ? -1 : 0) };
  }
  return { api: { call } } as unknown as AppServices;
}

const STATES = Object.keys(texts) as State[];
/**
 * Built once at module level, so a render doesn't hand the cards a new app.
 */
const SAMPLES = STATES.map((state) => ({ state, app: sampleApp(state) }));

/** The latest commits of a project and its files. */
export default function ProjectCode() {
  // The local sample receives the same answers as the usual one and differs only in the localOnly
  // prop.
  const t = useT();
  return (
    <MemoryRouter>
      {SAMPLES.map(({ state, app }) => (
        <div key={state} className="gal-group" style={{ width: 640 }}>
          <h2>{t(texts[state])}</h2>
          <AppServicesProvider value={app}>
            <CommitsCard projectId="p1" localOnly={state === 'local'} branch="main" />
            <FilesCard projectId="p1" localOnly={state === 'local'} />
          </AppServicesProvider>
        </div>
      ))}
    </MemoryRouter>
  );
}
