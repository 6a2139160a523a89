import type { Machine } from '@qd/contracts/machine.ts';
import type { HelperEvent } from '@qd/core/ipc/records.ts';
import { createListeners } from '@qd/core/listeners.ts';
import type { HelperPort } from '@qd/core/platform/localRun.ts';
import type { Platform } from '@qd/core/platform/platform.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import type { ReactNode } from 'react';
import { createRoot, type Root } from 'react-dom/client';
import type { AppServices } from '@qd/web-user/app/appServices.ts';
import { createAppServices } from '@qd/web-user/app/createAppServices.ts';
import type { Services } from '@qd/web-user/app/services/services.ts';
import { SessionSlot } from '@qd/web-user/app/slots/index.ts';
import { registerAccessRequests } from '@qd/web-user/computer/access-requests/index.ts';
import { LiveExecLog } from '@qd/web-user/computer/device-links/log/LiveExecLog.tsx';
import { conflictDiffPair } from '@qd/web-user/computer/folder-sync/conflicts/lineDiff.ts';
import { RunLocationChip } from '@qd/web-user/computer/run-places/RunLocationChip.tsx';
import { fakeLocalSession } from '@qd/web-user/computer/session-import/local/fakeLocalSession.ts';
import { LocalSessionsSection } from '@qd/web-user/computer/session-import/local/LocalSessionsSection.tsx';
import { readCshareManifest } from '@qd/web-user/computer/session-import/package/readCshareManifest.ts';
import '@qd/web-user/kit/ui/theme/base.css';
import { fakePlatform } from '@qd/web-user/testing/fakePlatform.ts';
import { fakeRealtime } from '@qd/web-user/testing/fakeRealtime.ts';
import { SidebarStage, type SidebarStageProps } from '@qd/web-user/testing/SidebarStage.tsx';
import { nextFrame, nextTask } from '../pageTiming.ts';

const realtime = fakeRealtime();
const machines = Array.from({ length: 20 }, (_, index): Machine => ({
  ...{ machine_id: `m${index}`, device_id: `d${index}`, name: `Computer ${index}` },
  ...{ kind: index === 0 ? 'cloud_vm' : 'desktop', status: 'online', exec_enabled: true },
}));
const call = async (operation: string) =>
  operation === 'machine.ListMachines' ? { machines } : {};
const services = { call, socket: () => realtime } as unknown as Services;
const session = fakeSession({ workspace_id: 'w1', project_id: 'p1' });
const shell = { projects: { data: [] } } as unknown as SidebarStageProps['shell'];

let root: Root | undefined;
async function draw(app: AppServices, view: ReactNode): Promise<void> {
  root?.unmount();
  root = createRoot(document.querySelector('#root')!);
  root.render(
    <SidebarStage app={app} shell={shell}>
      {view}
    </SidebarStage>,
  );
  await nextFrame();
}

/** A computer whose program says only what it is told to. */
function startHelper(request: (method: string) => object = () => ({})) {
  const events = createListeners<HelperEvent>();
  const helper = {
    request: async (method: string) => request(method),
    onEvent: events.add,
    onStatusChanged: () => () => {},
    status: async () => ({ state: 'started' }),
  } as unknown as HelperPort;
  return { helper, emit: events.emit };
}

function createApp(platform: Partial<Platform>): AppServices {
  const fake = fakePlatform(platform);
  return createAppServices(services, { ...fake, caps: { ...fake.caps, canRunLocal: true } });
}

/** From the beginning until something has been painted. */
async function timeUntil(selector: string, begin: () => void): Promise<number> {
  const startedMs = performance.now();
  begin();
  while (!document.querySelector(selector)) await nextTask();
  await nextFrame();
  return performance.now() - startedMs;
}

const press = (selector: string) => document.querySelector<HTMLElement>(selector)!.click();
const workFor = async (act: () => void) => {
  const startedMs = performance.now();
  act();
  // What an event changes is drawn right behind it.
  await Promise.resolve();
  document.body.getBoundingClientRect();
  return performance.now() - startedMs;
};

/** What each round measures, one after the other. */
const BENCH = {
  async places(): Promise<number> {
    await draw(createApp({}), <RunLocationChip session={session} exec harnessEntry={false} />);
    await timeUntil('.run-places', () => press('.run-place'));
    press('.run-place');
    while (document.querySelector('.run-places')) await nextTask();
    return timeUntil('.run-places', () => press('.run-place'));
  },

  async request(): Promise<number> {
    const { helper, emit } = startHelper();
    const app = createApp({ helper });
    const undo = registerAccessRequests(app);
    await draw(app, <SessionSlot name="composer.intervention" session={session} />);
    const data = { id: 'r1', session_id: session.session_id, path: '~/.ssh' };
    const ms = await timeUntil('.ask', () => emit({ type: 'local_exec.confirm', data }));
    undo();
    return ms;
  },

  /** How often the log is drawn for each frame while a hundred requests a second come and go. */
  async log(): Promise<number> {
    const view = { session_id: 's1', state: 'connected', running: 0, requests: [] };
    const { helper, emit } = startHelper(() => ({ sessions: [view] }));
    await draw(
      createApp({ helper }),
      <LiveExecLog machine={machines[1]!} policy={undefined} helper={helper} onClose={() => {}} />,
    );
    let drawn = 0;
    const observer = new MutationObserver(() => (drawn += 1));
    observer.observe(document.body, { childList: true, subtree: true, characterData: true });
    let frames = 0;
    for (const startedMs = performance.now(); performance.now() - startedMs < 2000; frames += 1) {
      for (const part of ['a', 'b', 'c', 'd']) {
        const request_id = `r${frames}${part}`;
        const entry = { request_id, op: 'exec', summary: request_id, status: 'running' };
        emit({ type: 'local_exec.event', data: { session_id: 's1', kind: 'request', entry } });
        await nextTask();
      }
      await nextFrame();
    }
    observer.disconnect();
    return drawn / frames;
  },

  async sessions() {
    const found = Promise.withResolvers<object>();
    const sessions = Array.from({ length: 5000 }, (_, index) =>
      fakeLocalSession({
        ...{ title: `Session ${index}`, cwd: `/u/lin/folder-${index % 60}` },
        modifiedAt: Date.now() - index * 60_000,
      }),
    );
    const localImport = { scan: () => found.promise } as unknown as Platform['localImport'];
    await draw(createApp({ localImport }), <LocalSessionsSection />);
    const list = await timeUntil('.im li', () =>
      found.resolve({ sessions, maxBytes: 50 * 1024 * 1024, internalCount: 0 }),
    );
    await nextFrame();
    const tick = await workFor(() => press('.im li input'));
    await nextFrame();
    const field = document.querySelector<HTMLInputElement>('input[type=search], .qd-q input')!;
    field.focus();
    const letter = await workFor(() => void document.execCommand('insertText', false, '7'));
    return { list, tick, letter };
  },

  /** A package of 50 MiB, whose manifest stands behind everything else. */
  async manifest() {
    const archive = await packageOf(50 * 1024 * 1024);
    let bytes = 0;
    const slice = archive.slice.bind(archive);
    archive.slice = (start = 0, end = archive.size) => {
      bytes += end - start;
      return slice(start, end);
    };
    // The browser has all of a new one only after a while.
    await archive.slice(-1).arrayBuffer();
    bytes = 0;
    const startedMs = performance.now();
    if (!(await readCshareManifest(archive))?.title) throw new Error('There is no manifest.');
    return { preview: performance.now() - startedMs, previewBytes: bytes / 1_000_000 };
  },

  async conflict() {
    // 200 KB on each side, as different as the comparison still goes through line by line.
    const textOf = (side: string) =>
      Array.from({ length: 1400 }, (_, line) =>
        `${line % 3 ? line : side + line} `.padEnd(146, 'tea '),
      ).join('\n');
    const [here, there] = [textOf('here'), textOf('there')];
    let lines = 0;
    const diff = await workFor(() => (lines = conflictDiffPair(here, there).local.length));
    return { diff, diffLines: lines };
  },
};

/** A ZIP archive with one large file and the manifest, both stored as they are. */
async function packageOf(size: number): Promise<Blob> {
  const content = new TextEncoder().encode(JSON.stringify({ title: 'Tea' }));
  const files = [
    { name: 'events.jsonl', body: new Blob([new Uint8Array(size)]) },
    { name: 'manifest.json', body: new Blob([content]) },
  ];
  const parts: BlobPart[] = [];
  const directory: BlobPart[] = [];
  let at = 0;
  for (const { name, body } of files) {
    const local = header(30, 0x04034b50, { 18: body.size, 22: body.size }, { 26: name.length });
    const sizes = { 20: body.size, 24: body.size, 42: at };
    directory.push(header(46, 0x02014b50, sizes, { 28: name.length }), name);
    parts.push(local, name, body);
    at += local.byteLength + name.length + body.size;
  }
  const directorySize = new Blob(directory).size;
  const end = header(22, 0x06054b50, { 12: directorySize, 16: at }, { 8: 2, 10: 2 });
  return new Blob([...parts, ...directory, end]);
}

function header(
  size: number,
  signature: number,
  longs: Record<number, number>,
  shorts: Record<number, number>,
): ArrayBuffer {
  const view = new DataView(new ArrayBuffer(size));
  view.setUint32(0, signature, true);
  for (const [at, value] of Object.entries(longs)) view.setUint32(Number(at), value, true);
  for (const [at, value] of Object.entries(shorts)) view.setUint16(Number(at), value, true);
  return view.buffer;
}

async function measure() {
  return {
    ...{ places: await BENCH.places(), request: await BENCH.request(), log: await BENCH.log() },
    ...(await BENCH.sessions()),
    ...(await BENCH.manifest()),
    ...(await BENCH.conflict()),
  };
}

declare global {
  interface Window {
    computerBench: typeof measure;
  }
}
window.computerBench = measure;
