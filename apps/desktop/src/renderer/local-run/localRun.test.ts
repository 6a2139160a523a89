/*
 * These tests run the real local-run port and helper port over a fake bridge, with the local
 * program replaced by a table of answers. Most of them look at what was sent and in which order:
 * when a session starts, when the user is asked for a folder, and when a start is repeated. The
 * rest cover quitting, the choice of where to run, and the id of this computer.
 */
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { describe, expect, it, vi } from 'vitest';
import { createHelperPort } from '../ports/helperPort.ts';
import { createLocalRun } from './localRun.ts';
import { createFakeBridge } from '../testing/fakeBridge.ts';

type Answer = (params: unknown) => unknown;

/** A local program that answers its methods as told, and the page's port to it. */
function startLocalRun(methods: Record<string, Answer> = {}) {
  // Each request is noted before it is answered, so failed ones count as well. A method that isn't
  // in the table answers undefined.
  const sent: [method: string, params: unknown][] = [];
  const bridge = createFakeBridge({
    'helper:request'({ method, params }) {
      sent.push([method, params]);
      return methods[method]?.(params);
    },
  });
  // Countable ids, m1, m2 and so on, show whether a message was given a new id or kept its old
  // one.
  let count = 0;
  const newId = () => `m${(count += 1)}`;
  const port = createLocalRun(createHelperPort(bridge), { bridge, newId });
  const methodsSent = () => sent.map(([method]) => method);
  return { port, bridge, sent, methodsSent };
}

function failWith(message: string): Answer {
  return () => {
    throw new Error(message);
  };
}

describe('a new session that runs here', () => {
  const session = fakeSession({ session_id: 's1', project_id: 'p1' });
  const start = { run_location: 'local', initial_message: 'Hi', model: 'm', harness: 'codex' };
  // Lists the session's project among the folders, so nobody is asked before the start.
  const withFolder = { 'sync.status': () => ({ folders: [{ projectId: 'p1' }] }) };

  // With no folder handler set, `sync.status` isn't even requested. The second start has no
  // message and a harness that isn't known, which is left out; the cloud session sends nothing.
  it('starts with its first message', async () => {
    const { port, sent } = startLocalRun();
    await port.onSessionCreated(session, start);
    await port.onSessionCreated(session, { run_location: 'local', harness: 'unknown' });
    await port.onSessionCreated(session, { run_location: 'cloud' });

    const message = { clientMsgId: 'm1', session_id: 's1', text: 'Hi', model: 'm' };
    expect(sent).toEqual([
      [
        'local_run.start',
        { session_id: 's1', initial_message: message, model: 'm', harness: 'codex' },
      ],
      ['local_run.start', { session_id: 's1' }],
    ]);
  });

  // The refusal comes before the start, so the program hears only the question about its folders.
  it('doesn’t start when the project has no folder here and the user gives none', async () => {
    const { port, methodsSent } = startLocalRun({ 'sync.status': () => ({ folders: [] }) });
    const askForFolder = vi.fn(async () => false);
    port.onFolderAuthRequired!(askForFolder);

    await expect(port.onSessionCreated(session, start)).rejects.toThrow(
      'FOLDER_NOT_AUTHORIZED: 没有允许访问项目文件夹',
    );
    expect(askForFolder.mock.calls).toEqual([[{ projectId: 'p1', sessionId: 's1' }]]);
    expect(methodsSent()).toEqual(['sync.status']);
  });

  // A start is repeated only after a failure about the folder, and only when the user then gives
  // one. CANCELLED is no such failure, so it isn't repeated although the handler would agree. The
  // program fails every time, so the second failure is what the caller sees.
  it.each([
    { failure: 'NO_SYNC_FOLDER: none', isGranted: true, starts: 2 },
    { failure: 'FOLDER_NOT_AUTHORIZED: no', isGranted: false, starts: 1 },
    { failure: 'CANCELLED: no', isGranted: true, starts: 1 },
  ])('is started $starts times after "$failure", folder given: $isGranted', async (row) => {
    const { port, sent } = startLocalRun({
      ...withFolder,
      'local_run.start': failWith(row.failure),
    });
    port.onFolderAuthRequired!(async () => row.isGranted);

    await expect(port.onSessionCreated(session, start)).rejects.toThrow(row.failure);
    const starts = sent.filter(([method]) => method === 'local_run.start');
    expect(starts.length).toBe(row.starts);
    // The repeat carries the same message id, m1 and not m2, so both starts are about one message.
    expect(starts.at(-1)).toEqual(starts[0]);
  });

  // Not knowing the folders differs from knowing that there is none: the start goes ahead unasked.
  // Once the handler is removed, the second start skips `sync.status`, hence one status request
  // for two starts.
  it('is not held up by a program that can’t tell its folders', async () => {
    const { port, methodsSent } = startLocalRun({ 'sync.status': failWith('HELPER_TIMEOUT: x') });
    const askForFolder = vi.fn(async () => false);
    const remove = port.onFolderAuthRequired!(askForFolder);
    await port.onSessionCreated(session, start);
    remove();
    await port.onSessionCreated(session, start);

    expect(methodsSent()).toEqual(['sync.status', 'local_run.start', 'local_run.start']);
    expect(askForFolder).not.toHaveBeenCalled();
  });
});

// With no listener the port must answer by itself, or the host would get no reply to its question.
// While a listener is set the reply is left to it, so the count of calls stays at 1, and after its
// removal the automatic answer returns.
it('lets the host quit when the work is done while there is nobody to ask', () => {
  const { port, bridge } = startLocalRun();
  bridge.emit('app:quitRequested', { sessionIds: ['s1'] });
  expect(bridge.calls).toEqual([['app:replyQuit', { action: 'whenDone' }]]);

  const listener = vi.fn();
  const remove = port.onQuitRequested!(listener);
  bridge.emit('app:quitRequested', { sessionIds: ['s1'] });
  expect(listener.mock.calls).toEqual([[{ sessionIds: ['s1'] }]]);
  expect(bridge.calls.length).toBe(1);

  remove();
  bridge.emit('app:quitRequested', { sessionIds: [] });
  expect(bridge.calls.length).toBe(2);
});

// The choice starts as 'cloud', so of the three settings only the first 'local' is a change.
it('tells only of another choice of where to run', () => {
  const { port } = startLocalRun();
  const listener = vi.fn();
  port.onRunLocationChoiceChanged!(listener);
  for (const choice of ['cloud', 'local', 'local'] as const) port.setRunLocationChoice!(choice);
  expect([port.runLocationChoice(), listener.mock.calls]).toEqual(['local', [['local']]]);
});

// The first of the two spellings that holds a string wins, so a numeric `deviceId` is passed over
// for `device_id`. An answer that is no record and a failed request both give null, never an
// error.
it.each<[Answer, string | null]>([
  [() => ({ deviceId: 'd1', device_id: 'd2' }), 'd1'],
  [() => ({ deviceId: 1, device_id: 'd2' }), 'd2'],
  [() => null, null],
  [failWith('HELPER_UNAVAILABLE: x'), null],
])('knows this computer by the program’s word', async (answer, id) => {
  const { port } = startLocalRun({ 'devices.local': answer });
  expect(await port.thisDeviceId!()).toBe(id);
});
