/*
 * Draws the same two drawer views several times over, each copy held in one state by the API call
 * it is given. STATES pairs a view with a call that answers, answers with nothing, never settles
 * or rejects, and the component wraps each pair in a FilesProvider with that call. The answers
 * come from FILES, FOLDERS and SOURCE, looked up by operation name. All copies share one services
 * object, one router and one CONTEXT, which can be declared below the component because it is
 * first read at render.
 */
import type { SessionDiffFile } from '@qd/contracts/diff.ts';
import type { ProjectFileEntry } from '@qd/contracts/projectFiles.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import type { DrawerTabProps } from '@qd/core/registry/entries.ts';
import { createRegistries } from '@qd/core/registry/index.ts';
import { createStores } from '@qd/core/stores/index.ts';
import { useState, type ComponentType, type ReactNode } from 'react';
import { MemoryRouter } from 'react-router';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { definePlatform } from '#app/platform/definePlatform.ts';
import { createHighlighter } from '#kit/highlight/createHighlighter.ts';
import { ChangesView } from '#panel/changes/ChangesView.tsx';
import { FilesProvider } from '#panel/changes/index.ts';
import { FilesTabView } from '#panel/files/FilesTabView.tsx';
import {
  SessionDrawerContextProvider,
  type SessionDrawerContext,
} from '#panel/session-drawer/index.ts';

/**
 * The first character of each line is its diff mark, so these lines must stay flush left:
 * indenting them with the code would turn marks into text.
 */
const PATCH = `@@ -12,4 +12,6 @@ export async function reserve(order: Order)
   for (const line of order.lines) {
-    await stock.take(line.tea, line.grams);
+    for (const tea of teasOf(line)) {
+      grams.set(tea.id, (grams.get(tea.id) ?? 0) + tea.grams);
+    }
   }
`;
const FILES: SessionDiffFile[] = [
  { path: 'CHANGELOG.md', status: 'modified', patch: '@@ -0,0 +1 @@\n+茶样套装\n' },
  { path: 'src/orders/reserve.ts', status: 'modified', patch: PATCH },
  { path: 'src/orders/sets.ts', status: 'added', patch: '@@ -0,0 +1 @@\n+export {};\n' },
  { path: 'src/print/menu.png', status: 'added', patch: '' },
  { path: 'src/print/price-list.ts', status: 'deleted', patch: '@@ -1 +0,0 @@\n-export {};\n' },
];
/**
 * Without a slash lastIndexOf gives -1, so the slice starts at 0 and keeps the whole path; for
 * 'src/orders/reserve.ts' it gives 10, and the name is 'reserve.ts'.
 */
const entry = (path: string, type: ProjectFileEntry['type'] = 'file') => {
  return { path, name: path.slice(path.lastIndexOf('/') + 1), type };
};
/**
 * Keyed by folder path, with '' for the root. 'src/print' has no key, so opening it lists nothing.
 */
const FOLDERS: Record<string, ProjectFileEntry[]> = {
  '': [entry('public', 'dir'), entry('src', 'dir'), entry('CHANGELOG.md')],
  src: [entry('src/orders', 'dir'), entry('src/print', 'dir')],
  'src/orders': [entry('src/orders/reserve.ts'), entry('src/orders/sets.ts')],
};
/**
 * Keep this plain ASCII: btoa throws on characters above U+00FF, and the length counts as a size
 * in bytes only while each character is one byte.
 */
const SOURCE = 'export async function reserve(order: Order) {\n  return { ok: true };\n}\n';

const answers: Record<string, (request: { path?: string }) => object> = {
  'project.SessionDiff': () => ({ files: FILES }),
  'project.ListFiles': ({ path = '' }) => ({ entries: FOLDERS[path] ?? [] }),
  'project.ReadFile': () => ({ content_base64: btoa(SOURCE), size: SOURCE.length }),
};

type Call = AppServices['api']['call'];
/**
 * An operation without an entry resolves to an empty object instead of failing.
 */
const answer = (async (operation: string, request: object) =>
  answers[operation]?.(request) ?? {}) as Call;
const answerNothing = (async () => ({})) as Call;
/**
 * The promise never settles, which keeps the view waiting for good.
 */
const wait = (() => new Promise(() => {})) as Call;
/**
 * Being async, it rejects its promise and does not throw at the caller.
 */
const fail = (async () => {
  const details = { reason: 'machine_offline' };
  throw new ApiError('ENV_NOT_READY', 'Offline', 409, { details } as never);
}) as Call;

const STATES: [ComponentType<DrawerTabProps>, Call][] = [
  [ChangesView, answer],
  [ChangesView, answerNothing],
  [ChangesView, wait],
  [ChangesView, fail],
  [FilesTabView, answer],
  [FilesTabView, fail],
];

/** What a session changed and its project's files, as the drawer beside a chat shows them. */
export default function Changes() {
  // The initializer runs once per mount, so stores and registries survive rerenders.
  const [app] = useState(
    () =>
      ({
        platform: definePlatform(),
        stores: createStores(),
        registries: createRegistries<ReactNode>(),
        highlighter: createHighlighter(),
      }) as Partial<AppServices>,
  );
  return (
    <AppServicesProvider value={app as AppServices}>
      <MemoryRouter>
        {STATES.map(([View, call], index) => (
          <FilesProvider key={index} call={call}>
            <SessionDrawerContextProvider value={CONTEXT}>
              <div style={{ display: 'flex', width: 640, height: 420 }}>
                <View sessionId="s1" tabId="t1" params={{}} active />
              </div>
            </SessionDrawerContextProvider>
          </FilesProvider>
        ))}
      </MemoryRouter>
    </AppServicesProvider>
  );
}

/**
 * The focused path has to be one listed in FILES to point at a real entry.
 */
const CONTEXT: SessionDrawerContext = {
  sessionId: 's1',
  sess: {
    ...{ session_id: 's1', project_id: 'p1', state: 'idle', revision: 1, last_seq: 0 },
    ...{ git_branch: 'tolvenar/tasting-sets', git_ahead: 2 },
    pull_request: { number: 218, url: 'https://github.com/' },
  },
  projectName: 'tea-shop',
  refreshKey: 0,
  focusFile: { path: 'src/orders/reserve.ts', n: 1 },
  agents: { face: () => ({}), render: () => null, items: () => [] },
  serverOpen: { takeover: false, n: 0 },
  ask: { why: '' },
  hide() {},
  showChanges() {},
  onClosePreview() {},
};
