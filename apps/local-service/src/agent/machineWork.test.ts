import type { MachineCall } from '@qd/contracts/machineSocket.ts';
import { describe, expect, it } from 'vitest';
import { execRecords } from '../machines/execRecords.ts';
import { removeMachine } from '../operations/machines.ts';
import { createAgentBench } from '../testing/agentBench.ts';
import { settle } from '../testing/fakeClock.ts';
import { createFakeMachine, type Answer } from '../testing/fakeMachine.ts';
import { createState, type StateSnapshot } from '../state.ts';

const base64 = (text: string) => Buffer.from(text).toString('base64');

/** A folder without Git, in which every search finds the same line. */
function answerAll({ op }: MachineCall): Answer {
  switch (op) {
    case 'grep':
      return { status: 'succeeded', output: { hits: [{ path: 'a.ts', line: 3, text: 'total' }] } };
    case 'read':
      return { status: 'succeeded', output: { data: base64('one\ntotal\n'), size: 10 } };
    case 'write':
      return { status: 'succeeded', output: { existed: true } };
    default:
      return { status: 'failed', output: { text: 'fatal: not a git repository', exit_code: 128 } };
  }
}

function openSession(
  answer: (call: MachineCall) => Answer | undefined,
  { snapshot, mode = 'auto' }: { snapshot?: StateSnapshot; mode?: string } = {},
) {
  const state = snapshot && createState({ now: () => 0, snapshot });
  const bench = createAgentBench({ state });
  const machine = createFakeMachine({ ...bench, answer });
  const log =
    bench.state.sessions.get('s1') ??
    bench.addSession({
      exec_machine_id: 'm1',
      tool_exec_site: 'local_device',
      permission_mode: mode,
    });
  let count = log.events.length;

  return {
    ...bench,
    log,
    machine,
    /** What the session has stored since the last look, but for its texts. */
    news: () => {
      const fresh = log.events.slice(count);
      count = log.events.length;
      return fresh.flatMap(({ type, payload }) => {
        const { tool, phase, status, reason } = payload as any;
        if (type === 'tool') return [`${tool.replace('mcp__qd_local__', '')} ${phase}`];
        return type === 'status' ? [[status, reason].filter(Boolean).join(' ')] : [];
      });
    },
    say: (clientMsgId: string, text: string) =>
      bench.call('session.SendMessage', { session_id: 's1', clientMsgId, text }),
  };
}

describe('a session whose tools run on a machine', () => {
  it('does there what it tells, and keeps a record of it', async () => {
    const { machine, say, news, log, state } = openSession(answerAll);
    machine.connect('s1');
    say('m1', 'Where is the total?');
    await settle();

    expect(news()).toEqual([
      'turn_started',
      ...['grep started', 'grep finished', 'read started', 'read finished'],
      ...['edit started', 'edit finished', 'exec started', 'exec failed'],
      'turn_completed',
    ]);
    expect(machine.calls().map(({ op }) => op)).toEqual(['grep', 'read', 'read', 'write', 'exec']);
    const results = [...execRecords(state).values()].map(({ op, result }) => `${op} ${result}`);
    expect(results.slice(3)).toEqual(['write succeeded', 'exec failed']);
    expect(log.session.state).toBe('idle');
  });

  it('hands a message to the shell as one word, whatever stands in it', async () => {
    const { machine, say } = openSession(answerAll);
    machine.connect('s1');
    say('m1', `total'; touch "$(whoami)" #`);
    await settle();
    const exec = machine.calls().find(({ op }) => op === 'exec');
    expect(exec?.input).toMatchObject({
      command: expect.stringContaining(`-m 'Note: total'\\''; touch "$(whoami)" #' --`),
    });
  });

  it('stops where the machine refuses, and says why', async () => {
    const denied = { code: 'outside_scope', message: '/work lies outside the open folders.' };
    const { machine, say, news, log } = openSession(() => ({ status: 'denied', error: denied }));
    machine.connect('s1');
    say('m1', 'Where is the total?');
    await settle();
    expect(news()).toEqual(['turn_started', 'grep started', 'grep failed', 'turn_completed']);
    expect(log.events.findLast(({ type }) => type === 'message')?.payload).toMatchObject({
      text: expect.stringContaining(denied.message),
    });
  });

  it('is paused while the machine is away, and goes on with what came of the call there', async () => {
    const { machine, say, news, log, clock } = openSession((call) =>
      call.op === 'write' ? undefined : answerAll(call),
    );
    machine.connect('s1');
    say('m1', 'Where is the total?');
    await settle();
    news();
    machine.disconnect();
    await settle();
    await clock.advance(4_000);
    expect(log.session.state).toBe('running');
    await clock.advance(1_000);
    expect(news()).toEqual(['turn_stopped helper_offline']);
    expect(log.session).toMatchObject({ state: 'paused', pause_reason: 'helper_offline' });

    machine.connect('s1');
    const { call_id } = machine.calls().at(-1)!;
    expect(machine.heard.at(-1)).toEqual({
      type: 'link_opened',
      data: { session_id: 's1', calls: [call_id] },
    });
    machine.finish(call_id, { status: 'succeeded', output: { existed: true } });
    await settle();
    expect(news()).toEqual([
      ...['local_exec_reconnected', 'turn_started'],
      ...['edit finished', 'exec started', 'exec failed'],
      'turn_completed',
    ]);
    const ops = machine.calls().map(({ op }) => op);
    expect(ops).toEqual(['grep', 'read', 'read', 'write', 'exec']);
  });

  it('says where the user has disconnected it, until it is back or the turn is stopped', async () => {
    const { machine, say, call, log, clock } = openSession(answerAll);
    machine.connect('s1');
    const disconnect = () =>
      machine.receive({ type: 'link_close', data: { session_id: 's1', reason: 'revoked' } });
    disconnect();
    expect(log.session.disconnected_on).toBe('Laptop');
    say('m1', 'Where is the total?');
    await settle();
    await clock.advance(5_000);
    expect(log.session).toMatchObject({ state: 'paused', disconnected_on: 'Laptop' });
    call('session.StopTurn', { session_id: 's1' });
    await settle();
    expect(log.session).toMatchObject({ state: 'idle', disconnected_on: 'Laptop' });
    machine.connect('s1');
    expect(log.session.disconnected_on).toBeUndefined();
  });

  it('does nothing twice that was interrupted there, but reads again', async () => {
    const { machine, say, news, log } = openSession((call) =>
      call.op === 'write' || machine.calls().length === 1
        ? { status: 'interrupted' }
        : answerAll(call),
    );
    machine.connect('s1');
    say('m1', 'Where is the total?');
    await settle();
    expect(machine.calls().map(({ op }) => op)).toEqual(['grep', 'grep', 'read', 'read', 'write']);
    expect(news().slice(-2)).toEqual(['edit failed', 'turn_completed']);
    expect(log.session.state).toBe('idle');
  });

  it('asks before each change where the chat or the machine wants it so', async () => {
    const { machine, say, call, news, log } = openSession(answerAll, { mode: 'full' });
    machine.connect('s1');
    machine.receive({ type: 'policy', data: { exec_enabled: true, permission_cap: 'default' } });
    async function answer(decision: string) {
      const { approval_id, tool, detail } = log.events.at(-1)!.payload as any;
      call('session.AnswerApproval', { session_id: 's1', approval_id, decision });
      await settle();
      return [tool, detail];
    }
    say('m1', 'Where is the total?');
    await settle();
    expect(log.session).toMatchObject({ state: 'waiting', permission_cap: 'default' });
    expect(machine.calls().map(({ op }) => op)).toEqual(['grep', 'read', 'read']);

    expect(await answer('allow')).toEqual(['mcp__qd_local__write', 'NOTES.md']);
    expect(await answer('deny')).toEqual([
      'mcp__qd_local__exec',
      expect.stringContaining('commit --quiet'),
    ]);
    expect(machine.calls().map(({ op }) => op)).toEqual(['grep', 'read', 'read', 'write']);
    expect(news().slice(-2)).toEqual(['exec failed', 'turn_completed']);
  });

  it('begins once, however soon its machine is there', async () => {
    const { machine, say, news } = openSession(answerAll);
    say('m1', 'Where is the total?');
    machine.connect('s1');
    await settle();
    expect(news().filter((line) => line === 'turn_started')).toHaveLength(1);
  });

  it('drops what waited for the machine when the user writes something else', async () => {
    const { machine, say, news, clock } = openSession(answerAll);
    say('m1', 'Where is the total?');
    await settle();
    await clock.advance(5_000);
    say('m2', 'Where is the sum?');
    await settle();
    machine.connect('s1');
    await settle();
    expect(news().filter((line) => line === 'turn_completed')).toHaveLength(1);
    expect(machine.calls()[0]?.input).toEqual({ pattern: 'sum' });
  });

  it.each([
    { when: 'while it works', awayMs: 0, restarts: false },
    { when: 'while it is away', awayMs: 5_000, restarts: false },
    { when: 'after a restart of the service', awayMs: 5_000, restarts: true },
  ])('ends the turn when its machine is removed $when', async ({ awayMs, restarts }) => {
    const answer = (call: MachineCall) => (call.op === 'read' ? undefined : answerAll(call));
    const first = openSession(answer);
    first.machine.connect('s1');
    first.say('m1', 'Where is the total?');
    await settle();
    first.say('m2', 'And the sum?');
    if (awayMs > 0) first.machine.disconnect();
    await settle();
    await first.clock.advance(awayMs);
    const { say, news, log, state, agent } = restarts
      ? openSession(answer, { snapshot: structuredClone(first.state.snapshot()) })
      : first;
    news();

    removeMachine(state, 'm1', agent.loseMachine);
    await settle();
    expect(news().at(-1)).toBe('turn_stopped machine_revoked');
    expect(log.session).toMatchObject({ state: 'idle', last_turn_outcome: 'stopped' });
    expect(agent.queues.list(log)).toMatchObject([{ clientMsgId: 'm2', state: 'paused' }]);

    say('m3', 'Still there?');
    await settle();
    expect(news()).toEqual(['turn_started', 'turn_stopped machine_revoked']);
  });

  it('ends a running command together with its turn', async () => {
    const { machine, say, call } = openSession(() => undefined);
    machine.connect('s1');
    say('m1', '#run-long');
    await settle();
    const [{ call_id } = { call_id: '' }] = machine.calls();
    call('session.StopTurn', { session_id: 's1' });
    expect(machine.heard.at(-1)).toEqual({ type: 'cancel', data: { call_id } });
  });

  it('goes on after a restart of the service, once the machine is back', async () => {
    const before = openSession(answerAll);
    before.say('m1', 'Where is the total?');
    await settle();
    await before.clock.advance(5_000);
    const snapshot = structuredClone(before.state.snapshot());

    const { machine, news, log } = openSession(answerAll, { snapshot });
    machine.connect('s1');
    await settle();
    expect(news().slice(0, 2)).toEqual(['local_exec_reconnected', 'turn_started']);
    expect(log.session).toMatchObject({ state: 'idle', last_turn_outcome: undefined });
  });
});
