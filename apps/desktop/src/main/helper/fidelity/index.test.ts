/*
 * Talks to the fake program as its host does: a JSON line goes in through `write`, and what comes
 * back through `onLine` is parsed and gathered in `said`. `ask` wraps one such exchange, and
 * `cancel` uses it to send the commands that a screenshot script hides in a `request_id`. Each
 * test gets a new fake, so states, busy sessions and the count of confirmations start over.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { HelperProcess } from '../spawnHelper.ts';
import { createFidelityHelperProcess, harnessQuery } from './index.ts';

let harness: string | null;
let fake: HelperProcess;
let said: any[];
beforeEach(() => {
  harness = null;
  said = [];
  // The mode is passed as a function, so a test can set `harness` after the fake exists.
  fake = createFidelityHelperProcess(() => harness);
  // Reads the variable `said` at each line, so the new array that `ask` puts there is the one that
  // fills.
  fake.onLine((line) => said.push(JSON.parse(line)));
});

/** What the fake says to a request, its answer first. */
async function ask(method: string, params?: object) {
  said = [];
  fake.write(`${JSON.stringify({ id: 1, method, params })}\n`);
  // The fake sends from a `setImmediate` queued during `write`. This one is queued later and so
  // fires later, when the answer and its events are all in.
  await new Promise((resolve) => setImmediate(resolve));
  return said;
}

const cancel = (request_id: string) => ask('local_exec.cancel', { session_id: 's1', request_id });

// `nowhere` can't be parsed as an address and gives null, which counts as the usual set of agents,
// just like an address without the query.
it.each([
  { page: 'http://localhost/?mockHarness=none', codex: 'none', usual: null },
  { page: 'http://localhost/?mockHarness=old', codex: 'old', usual: 'claude_code' },
  { page: 'http://localhost/', codex: 'ok', usual: 'claude_code' },
  { page: 'nowhere', codex: 'ok', usual: 'claude_code' },
])('shows the agents that $page asks for', async ({ page, codex, usual }) => {
  harness = harnessQuery(page);
  const [{ result }] = await ask('harness.detect');
  expect(result.items.find(({ kind }: any) => kind === 'codex').status).toBe(codex);
  expect(result.default).toBe(usual);
});

describe('a link', () => {
  it('takes the state that a script gives it, until it is connected anew', async () => {
    const event = (state: string, reason: string | null) => ({
      event: 'local_exec.event',
      data: { kind: 'state', session_id: 's1', state, reason },
    });
    // The reason has a colon of its own, so it must be put together again after the split.
    expect(await cancel('fidelity-state:offline:open:403: no')).toEqual([
      { id: 1, result: { cancelled: 0, background_killed: 0 } },
      event('offline', 'open:403: no'),
    ]);
    // `s1` was never started with `local_exec.start`; the state command alone puts it on the list.
    const [{ result }] = await ask('local_exec.status');
    expect(result.sessions).toMatchObject([{ state: 'offline', reason: 'open:403: no' }]);

    // Without a `session_id` every link that is away comes back. Index 1 is the event, after the
    // answer.
    expect((await ask('local_exec.reconnect', {}))[1]).toEqual(event('connected', null));
    // `asleep` is no known state, so the cancel is answered and no event follows.
    expect(await cancel('fidelity-state:asleep')).toHaveLength(1);
  });

  it('asks for a sensitive place when a script wants it to', async () => {
    // The bare command asks for the SSH config and carries a reason; one with a path of its own,
    // below, has none. The ids count up within one fake.
    const [, asked] = await cancel('fidelity-confirm');
    expect(asked.data).toMatchObject({ id: 'cfm_1', path: '~/.ssh/config', timeout_ms: 60_000 });
    expect(asked.data).toHaveProperty('reason');
    const [, other] = await cancel('fidelity-confirm:~/.aws');
    expect(other.data).toEqual({
      ...{ id: 'cfm_2', session_id: 's1', path: '~/.aws', timeout_ms: 60_000 },
    });
  });
});

it('tells which sessions are busy', async () => {
  // The blank entry between the commas is dropped and the spaces are trimmed.
  await cancel('fidelity-running: s1, ,s2');
  const [{ result }] = await ask('harness.running');
  expect(result.sessions).toEqual(['s1', 's2'].map((sessionId) => ({ sessionId, busy: true })));
});

it('names the records of each tool as that tool does', async () => {
  // Without fake timers this changes only the date, so the `setImmediate` in `ask` still fires.
  vi.setSystemTime('2026-03-02T12:00:00Z');
  const list = async (source?: string) =>
    (await ask('session_import.list', { source }))[0].result.sessions;
  expect([(await list()).length, (await list('codex')).length]).toEqual([8, 4]);
  // The newest `codex` entry is 55 minutes old, so it falls at 11:05 on the same UTC day, which
  // its id spells out.
  expect((await list('codex'))[0].id).toMatch(/^cx:2026\/03\/02\/rollout-0{8}-0000-4000-8000-0{9}/);
  expect((await list())[0]).toMatchObject({
    id: expect.stringMatching(/^-Users-fidelity-Projects-[\w-]+\/0{8}-/),
    cwd: expect.stringMatching(/^\/Users\/fidelity\/Projects\//),
    modified_at: Date.parse('2026-03-02T11:40:00Z') / 1000,
  });
  vi.useRealTimers();
});

it('says nothing more once it has ended, and ends once', async () => {
  const onExit = vi.fn();
  fake.onExit(onExit);
  // This answer is still queued when `kill` comes, and is dropped as well. The later `end` changes
  // nothing, so the listener hears `SIGTERM` once.
  fake.write('{"id":1,"method":"helper.ping"}');
  fake.kill();
  fake.end();
  expect(await ask('helper.ping')).toEqual([]);
  expect(onExit.mock.calls).toEqual([[0, 'SIGTERM']]);
});

it('refuses what it has no answer for', async () => {
  const [{ error }] = await ask('devices.register');
  expect(error.code).toBe('UNSUPPORTED');
});
