/*
 * Shows the import of local sessions in five stages, each with its own app and its own way of
 * answering a scan: sample sessions, no answer yet, a failure, an empty list and five thousand
 * sessions. A stage puts its port into a fake platform, while calls to the service are looked up
 * in a table of fixed answers. The first stage also lists projects found on other computers. Scan,
 * upload and commit thus run through the real components without a server.
 */
import type { LocalImportPort, LocalSession } from '@qd/core/platform/localImport.ts';
import { useState, type ReactNode } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { createAppServices } from '#app/createAppServices.ts';
import type { Services } from '#app/services/services.ts';
import { ProjectDiscoverySection } from '#computer/project-discovery/index.ts';
import { ImportSessionsPane } from '#computer/session-import/ImportSessionsPane.tsx';
import { registerLocalImport } from '#computer/session-import/registerLocalImport.tsx';
import { LocalSessionsSection } from '#computer/session-import/local/LocalSessionsSection.tsx';
import { useToast } from '#kit/ui/index.ts';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { fakeRealtime } from '#testing/fakeRealtime.ts';
import { SidebarStage } from '#testing/SidebarStage.tsx';

/** Sessions of this computer on their way into the service, and projects on other ones. */
export default function Imports() {
  // The second stage's promise never settles, which holds the section in its scanning state. The
  // third rejects straight away.
  return (
    <div style={{ display: 'grid', gap: 'var(--sp-48)', width: 'var(--w-prose)' }}>
      <Stage port={{ ...staging, scan: async () => ({ ...limits, sessions: sample }) }}>
        <ImportSessionsPane />
        <LocalSessionsSection />
        <ProjectDiscoverySection pollMs={500} />
      </Stage>
      <Stage port={{ scan: () => new Promise(() => {}) }}>
        <LocalSessionsSection />
      </Stage>
      <Stage port={{ scan: () => Promise.reject(new Error('The local helper isn’t ready')) }}>
        <LocalSessionsSection />
      </Stage>
      <Stage port={{ scan: async () => ({ ...limits, sessions: [] }) }}>
        <LocalSessionsSection />
      </Stage>
      <Stage port={{ ...staging, scan: async () => ({ ...limits, sessions: thousands() }) }}>
        <LocalSessionsSection />
      </Stage>
    </div>
  );
}

function Stage({ port, children }: { port: LocalImportPort; children: ReactNode }) {
  // The port is a new object on each render, but only the first one is used. Rebuilding the app
  // would start the scan again and lose the progress.
  const [app] = useState(() => createApp(port));
  return (
    <SidebarStage app={app} toast={useToast()}>
      <div>{children}</div>
    </SidebarStage>
  );
}

const HOUR_MS = 3_600_000;
/**
 * The size limit is 50 MiB, or 52,428,800 bytes. `limits` is spread into the scan results next to
 * `sessions`.
 */
const limits = { maxBytes: 50 * 1024 * 1024, internalCount: 73 };

/** The length of the title tells how long ago it was. */
function session(cwd: string, title: string, fields: Partial<LocalSession> = {}): LocalSession {
  // Twelve characters mean now, and each further one is an hour: "Print labels" has 12 and is
  // current, "Try the new parser" has 18 and is six hours old. A title shorter than 12 would lie
  // in the future. The id joins folder and title, so the pair has to be unique. `fields` comes
  // last and can override any of this.
  return {
    ...{ id: `${cwd}/${title}`, originalSessionId: title, title, cwd, source: 'claude_code' },
    ...{ projectDir: cwd.replaceAll('/', '-'), messageCount: 12, byteSize: 80_000 },
    ...{ tooLarge: false, modifiedAt: Date.now() - (title.length - 12) * HOUR_MS },
    ...fields,
  };
}

/**
 * Two folders end in `api`, so the last part of a path isn't enough to tell them apart. One title
 * consists of command tags, and one session is marked as too large.
 */
const sample: LocalSession[] = [
  session('/home/lin/tea-shop', 'Print labels'),
  session('/home/lin/tea-shop', 'Round prices after conversion'),
  session('/home/lin/tea-shop', 'Why does the basket forget its items?', { source: 'codex' }),
  session(
    '/home/lin/tea-shop',
    '<command-name>/review</command-name><command-args>7</command-args>',
  ),
  session('/home/lin/tea-shop', 'Rename every photo by its tea', {
    source: 'codex',
    tooLarge: true,
  }),
  session('/home/lin/stock/api', 'Count deliveries by week', { source: 'codex' }),
  session('/home/lin/tea/api', 'Move the stock list to a database'),
  session('/tmp/try', 'Try the new parser'),
  session('/home/lin/harness/chats/ses_1a', 'Ran in the app'),
];

/**
 * The remainder spreads the sessions over 60 folders, with 83 or 84 in each. Their titles have 16
 * to 19 characters, so they are four to seven hours old.
 */
function thousands(): LocalSession[] {
  return Array.from({ length: 5000 }, (_, index) =>
    session(`/home/lin/project-${index % 60}`, `Session number ${index}`),
  );
}

const pause = (ms: number) =>
  new Promise((resolve) => {
    setTimeout(resolve, ms);
  });

/**
 * The token is the session's id, which contains its title. That is how `upload` can tell sessions
 * apart later.
 */
const staging: Omit<LocalImportPort, 'scan'> = {
  prepare: async (id) => ({
    ...{ token: id, byteSize: 1, sha256: '', originalSessionId: id, redactHits: 0 },
    format: 'claude_jsonl',
  }),
  async upload(token) {
    await pause(1200);
    // "Round prices after conversion" gets status 0, the others 200. Both count as ok and keep the
    // token as the import id.
    return token.includes('Round')
      ? { ok: true, status: 0, importId: token }
      : { ok: true, status: 200, importId: token };
  },
  discard: async () => {},
};

const projects = [
  { name: 'tea-shop', path: '/home/lin/tea-shop', harnesses: ['claude_code', 'codex'] },
  { name: 'stock-api', path: '/home/lin/stock/api', imported_project_id: 'p1' },
  { name: 'label-printer', path: '/home/lin/label-printer', harnesses: ['codex'] },
];
const machine = { kind: 'desktop', status: 'online', capabilities: ['project_scan'] };
/**
 * Answers by operation name. The project scan is pending when requested and completed at the first
 * poll, so the list fills after a single round.
 */
const answers: Record<string, object> = {
  'session.ListImportOrigins': { remaining_today: 97, daily_limit: 100 },
  'session.CommitSessionImport': { status: 'succeeded', session_id: 's1' },
  'workspace.Get': { workspace_id: 'w1' },
  'machine.ListMachines': {
    machines: [
      { ...machine, machine_id: 'm1', name: 'Lin’s laptop' },
      { ...machine, machine_id: 'm2', name: 'Studio' },
    ],
  },
  'machine.RequestProjectScan': { scan_id: 'c1', status: 'pending' },
  'machine.GetProjectScan': { scan_id: 'c1', status: 'completed', projects },
};

/**
 * One realtime connection is shared by the apps of the five stages.
 */
const realtime = fakeRealtime();

function createApp(localImport: LocalImportPort): AppServices {
  const platform = fakePlatform({ localImport });
  platform.caps = { ...platform.caps, isClient: true, canRunLocal: true };
  // Cloning gives each caller its own copy, so a change to one answer can't leak into another
  // stage. An operation without an entry gets an empty object, not an error.
  const call = async (operation: string) => structuredClone(answers[operation] ?? {});
  const services = { call, socket: () => realtime } as unknown as Services;
  const app = createAppServices(services, platform);
  // Registration writes into the registries of this app, so it has to follow createAppServices.
  registerLocalImport(app.registries);
  return app;
}
