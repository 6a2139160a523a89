import { toApiError } from '@qd/core/api/errors.ts';
import type { ImportUploadResult } from '@qd/core/ipc/records.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import { fakeLocalSession } from './fakeLocalSession.ts';
import { importSession, type ImportSessionOptions } from './importSession.ts';
import { lookupImported } from './lookupImported.ts';
import { matchLocalProjects } from './matchLocalProjects.ts';

const session = fakeLocalSession({ id: 'a', originalSessionId: 'o1' });
const sent: ImportUploadResult = { ok: true, status: 200, importId: 'i1' };
const refusal = (reason: string): ImportUploadResult => ({
  ok: false,
  failure: { httpStatus: 409, body: { code: 'CONFLICT', details: { reason } } },
});

beforeEach(() => void initI18n({ initial: 'en' }));

/** A host that answers the uploads in turn, and a service that makes chats of all it gets. */
async function run(
  uploads: readonly ImportUploadResult[],
  {
    answer = { status: 'succeeded', session_id: 's1' },
    ...options
  }: Partial<ImportSessionOptions> & {
    answer?: object;
  } = {},
) {
  const left = [...uploads];
  let clock = 0;
  const io = {
    prepare: vi.fn(async (id: string) => ({ token: `t-${id}`, originalSessionId: 'o1' })),
    upload: vi.fn(async (_token: string, _options?: object) => left.shift()!),
    discard: vi.fn(async () => {}),
  };
  const call = vi.fn(async () => answer);
  const outcome = await importSession(session, {
    io: io as unknown as ImportSessionOptions['io'],
    call: call as unknown as ImportSessionOptions['call'],
    now: () => clock,
    async sleep(ms) {
      clock += ms;
    },
    ...options,
  });
  return { outcome, io, call };
}

it('leaves out a project that the service can’t fill, and makes the chat all the same', async () => {
  const { outcome, io } = await run([refusal('project_not_on_cloud'), sent], { projectId: 'p1' });
  expect(outcome).toEqual({ ok: true, sessionId: 's1' });
  expect(io.upload.mock.calls.map(([, options]) => options)).toEqual([
    { originalSessionId: 'o1', projectId: 'p1' },
    { originalSessionId: 'o1' },
  ]);
});

it('leaves no copy behind when the user goes before the upload', async () => {
  const { outcome, io } = await run([], { signal: AbortSignal.abort() });
  expect(outcome).toEqual({ ok: false, text: 'Canceled' });
  expect(io.discard).toHaveBeenCalledWith('t-a');
  expect(io.upload).not.toHaveBeenCalled();
});

it.each([
  [{ ...sent, status: 0 }, 'The upload didn’t finish (network error or canceled). Try again'],
  [{ ...sent, status: 500 }, 'Upload failed (HTTP 500). Try again'],
  [refusal('busy'), 'Too many imports right now. Try again later'],
  [
    { ok: false, failure: { httpStatus: 0 } } as const,
    'Network error. The import didn’t finish. Try again',
  ],
])('says what became of the upload: %j', async (upload, text) => {
  const { outcome, call } = await run([upload]);
  expect(outcome).toMatchObject({ ok: false, text });
  expect(call).not.toHaveBeenCalled();
});

it('gives up on a service that works on it for more than ten minutes', async () => {
  const { outcome } = await run([sent], { answer: { status: 'processing' } });
  expect(outcome).toMatchObject({ text: 'Processing took more than 10 minutes. Try again later' });
});

it('passes on the host’s own words, and whether its program is down', async () => {
  const prepare = () =>
    Promise.reject(Object.assign(new Error('The local helper isn’t ready'), { hostDown: true }));
  const io = { prepare, upload: async () => sent, discard: async () => {} };
  expect((await run([], { io })).outcome).toEqual({
    ...{ ok: false, text: 'The local helper isn’t ready', hostDown: true },
  });
});

it('looks up earlier imports by origin, 500 at a time', async () => {
  const sessions = Array.from({ length: 1200 }, () => fakeLocalSession());
  const codex = fakeLocalSession({ source: 'codex' });
  const last = sessions.at(-1)!;
  const call = vi.fn(async (_operation: string, { original_session_ids: ids }: LookupBody) => ({
    items: ids
      .filter((id) => [last.originalSessionId, codex.originalSessionId].includes(id))
      .map((id) => ({ original_session_id: id, session_id: `chat of ${id}` })),
  }));
  const chats = await lookupImported([...sessions, codex], call as unknown as Call);
  expect([...chats]).toEqual(
    [last, codex].map(({ id, originalSessionId }) => [id, `chat of ${originalSessionId}`]),
  );
  expect(
    call.mock.calls.map(([, { origin, original_session_ids: ids }]) => [origin, ids.length]),
  ).toEqual([
    ...[
      ['claude_code', 500],
      ['claude_code', 500],
      ['claude_code', 200],
    ],
    ['codex', 1],
  ]);
});

it('finds the newest usable project of this computer in each folder', async () => {
  const own = { run_location: 'local', local_device_id: 'd1', local_path_hash: 'h1' };
  const projects = [
    { ...own, project_id: 'old', created_at: '2026-01-01' },
    { ...own, project_id: 'new', created_at: '2026-01-02' },
    { ...own, project_id: 'gone', created_at: '2026-01-03', state: 'deleted' },
    { ...own, project_id: 'elsewhere', created_at: '2026-01-04', local_device_id: 'd2' },
  ];
  const match = (answer: () => object) =>
    matchLocalProjects(['/tea', undefined, '/tea', '/other'], {
      call: (async () => answer()) as unknown as Call,
      pathHashes: async (paths) => paths.map((path) => (path === '/tea' ? 'h1' : null)),
      deviceId: 'd1',
    });
  expect([...(await match(() => ({ projects })))]).toEqual([['/tea', 'new']]);
  const down = () => {
    throw toApiError(500, {});
  };
  expect((await match(down)).size).toBe(0);
});

type Call = ImportSessionOptions['call'];
interface LookupBody {
  origin: string;
  original_session_ids: string[];
}
