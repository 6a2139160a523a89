import { describe, expect, it } from 'vitest';
import type { Session } from '@qd/contracts/session.ts';
import { createAgentBench, heard } from '../testing/agentBench.ts';
import { openApprovals } from './history.ts';
import { settle } from '../testing/fakeClock.ts';
import type { Delivery } from '../sessionLog.ts';
import { environments, type Environment } from '../operations/workspace.ts';
import { createState, type Project } from '../state.ts';

function openSession(fields: Partial<Session> = {}, pace = 0) {
  const bench = createAgentBench({ pace });
  const log = bench.addSession(fields);
  const told: string[] = [];
  log.subscribe((delivery) => told.push(...outline(delivery)));
  const { session_id } = log.session;

  return {
    ...bench,
    log,
    /** What the session has told since the last look. */
    news: () => told.splice(0),
    send: (clientMsgId: string, text: string, params = {}) =>
      bench.call('session.SendMessage', { session_id, clientMsgId, text, ...params }),
    ask: (id: Parameters<typeof bench.call>[0], params = {}) =>
      bench.call(id, { session_id, ...params }),
  };
}

/** Shows a delivery by what matters about it; streamed pieces are left out. */
function outline(delivery: Delivery): string[] {
  if (delivery.stream === 'session_state') return [`(${delivery.state})`];
  const { type, payload } = delivery.stream === 'persisted' ? delivery.event : delivery;
  const { role, text, status, reason, decision, queue } = payload as any;
  if (queue) return [`queue: ${queue.items.map((item: any) => item.state ?? item.clientMsgId)}`];
  if (delivery.stream === 'ephemeral') return [];
  if (role === 'user') return [`user: ${text}`];
  return [[status ?? type, reason ?? decision].filter(Boolean).join(' ')];
}

const reason = (text: string) => ({ details: { reason: text } });

describe('a message', () => {
  it('to an idle session is stored and answered in one turn', async () => {
    const { send, news } = openSession();
    expect(send('m1', 'Hello')).toEqual({});
    await settle();
    expect(news()).toEqual([
      'user: Hello',
      '(queued)',
      '(starting)',
      'turn_started',
      '(running)',
      'thinking',
      'message',
      'turn_completed',
      '(idle)',
    ]);
  });

  it('streams its answer in pieces that make up the stored text', async () => {
    const { send, log } = openSession();
    const pieces: any[] = [];
    log.subscribe((delivery) => {
      if (delivery.stream === 'ephemeral') pieces.push(delivery.payload);
    });
    send('m1', '你好，这个对话能改文件吗？👩‍💻');
    await settle();

    for (const type of ['thinking', 'message']) {
      const stored = log.events.findLast((event) => event.type === type)?.payload as any;
      const own = pieces.filter(({ message_id }) => message_id === stored.message_id);
      expect(own.length).toBeGreaterThan(3);
      expect(own.map(({ text }) => text).join('')).toBe(stored.text);
    }
  });

  it('names a chat that has no title', async () => {
    const { send, log } = openSession({ title: '', title_pending: true });
    send('m1', '  Fix the totals\nand the dates');
    expect(log.session).toMatchObject({ title: 'Fix the totals', title_pending: false });
  });

  it('waits while a turn runs and gets its own turn afterwards', async () => {
    const { send, ask, news, log } = openSession();
    send('m1', '#permission');
    await settle();
    news();
    expect(send('m2', 'Next')).toEqual({ queued: true, delivery: 'queue' });
    expect(ask('session.ListQueuedMessages').items).toMatchObject([
      { clientMsgId: 'm2', session_id: 's1', text: 'Next', position: 1 },
    ]);
    expect(news()).toEqual(['queue: m2', '(waiting)']);

    const { approval_id } = openApprovals(log.events)[0]!;
    ask('session.AnswerApproval', { approval_id, decision: 'deny' });
    await settle();
    expect(news()).toEqual([
      'approval_resolved deny',
      '(running)',
      'message',
      'turn_completed',
      '(idle)',
      'user: Next',
      'queue: ',
      '(idle)',
      '(queued)',
      '(starting)',
      'turn_started',
      '(running)',
      'thinking',
      'message',
      'turn_completed',
      '(idle)',
    ]);
  });

  it.each([
    { end: { text: 'Changed' }, sent: ['Changed', 'Last'] },
    { end: { text: 'Next', editing: false }, sent: ['Next', 'Last'] },
    { end: undefined, sent: ['Next', 'Last'] },
  ])('waits with those behind it while somebody changes it, until $end', async ({ end, sent }) => {
    const { send, ask, log, clock } = openSession();
    const change = (params: object) =>
      ask('session.UpdateQueuedMessage', { clientMsgId: 'm2', ...params });
    const texts = () =>
      log.events.flatMap(({ payload }) => {
        const { role, text } = payload as { role?: string; text?: string };
        return role === 'user' ? [text] : [];
      });
    send('m1', '#permission');
    await settle();
    send('m2', 'Next');
    send('m3', 'Last');
    change({ text: 'Old', editing: true });
    const { approval_id } = openApprovals(log.events)[0]!;
    ask('session.AnswerApproval', { approval_id, decision: 'deny' });
    await clock.advance(4 * 60_000);
    change({ text: 'Old', editing: true });
    await clock.advance(4 * 60_000);
    expect(texts()).toEqual(['#permission']);

    if (end) change(end);
    else await clock.advance(60_000);
    await settle();
    expect(texts()).toEqual(['#permission', ...sent]);
  });

  it('steers a running turn, but not one that waits for the user', async () => {
    const { send, ask, news, log } = openSession();
    send('m1', '#sensitive');
    await settle();
    expect(send('m2', 'Stop that', { delivery: 'steer' })).toMatchObject({ delivery: 'queue' });
    expect(() => ask('session.SteerQueuedMessage', { clientMsgId: 'm2' })).toThrow(
      expect.objectContaining({ code: 'CONFLICT', ...reason('not_steerable') }),
    );

    const { approval_id } = openApprovals(log.events)[0]!;
    ask('session.AnswerApproval', { approval_id, decision: 'allow' });
    news();
    expect(ask('session.SteerQueuedMessage', { clientMsgId: 'm2' })).toEqual({ items: [] });
    expect(news()).toEqual([
      'queue: ',
      '(running)',
      'user: Stop that',
      'turn_stopped steered',
      '(running)',
    ]);
    await settle();
    expect(news()).toEqual([
      'turn_started',
      '(running)',
      'thinking',
      'message',
      'turn_completed',
      '(idle)',
    ]);
  });

  it('sent twice is stored once', async () => {
    const { send, log } = openSession();
    send('m1', 'Hello');
    await settle();
    send('m1', 'Hello');
    await settle();
    expect(log.events.filter(({ clientMsgId }) => clientMsgId === 'm1')).toHaveLength(1);
  });

  it.each([
    { params: { control_epoch: 3 }, error: { code: 'STALE_EPOCH' } },
    { params: { text: ' ' }, error: { code: 'INVALID_ARGUMENT' } },
    { params: { clientMsgId: 'qd_auto_resume_1' }, error: { code: 'INVALID_ARGUMENT' } },
    { params: { attachments: Array(11).fill({}) }, error: reason('too_many_attachments') },
    {
      params: { attachments: [{ kind: 'image', size: 6e6 }] },
      error: reason('attachment_too_large'),
    },
    { params: { attachments: [null] }, error: reason('not_a_list') },
    { params: { attachments: [{ name: [] }] }, error: { code: 'INVALID_ARGUMENT' } },
    {
      params: { attachments: Array(5).fill({ size: 25e6 }) },
      error: reason('attachments_too_large'),
    },
  ])('is refused with $error for $params', ({ params, error }) => {
    const { send, log } = openSession({ control_epoch: 4 });
    expect(() => send('m1', 'Hello', params)).toThrow(expect.objectContaining(error));
    expect(log.events).toEqual([]);
  });

  it('keeps what is known of its attachments, and nothing else', () => {
    const { send, log } = openSession();
    const pos = { x: 1, y: 2, w: 3, h: 4 };
    const note = { url: 'https://shop.example/', text: 'Too big', pos };
    const attachment = { kind: 'annotations', ref: 'ann_1', size: 3, annotations: [note] };
    const more = { previewUrl: 'blob:1', annotations: [{ ...note, pos: { ...pos, z: [[]] } }] };
    send('m1', '', { attachments: [{ ...attachment, ...more }] });
    expect(log.events[0]?.payload).toMatchObject({ attachments: [attachment] });
    expect(JSON.stringify(log.events[0])).not.toMatch(/previewUrl|"z"/);
  });

  it('wakes the cloud server that its session sleeps on', async () => {
    const bench = openSession({ state: 'suspended' }, 1);
    const { send, log, clock, state, addSession, call } = bench;
    const servers = environments(state);
    const running: Environment = { state: 'running', egress_ip: '203.0.113.24' };
    servers.set(log.session.workspace_id!, running);
    send('m1', 'Good morning');
    await clock.advance(4_000);
    expect([...servers.values()]).toMatchObject([
      { state: 'retained', pending_operation: { kind: 'resume' }, egress_ip: '203.0.113.24' },
    ]);
    expect(log.session.state).toBe('queued');

    const restarted = createState({ now: clock.now, snapshot: structuredClone(state.snapshot()) });
    createAgentBench({ state: restarted });
    await clock.advance(2_000);
    expect(log.session.state).toBe('running');
    for (const known of [state, restarted]) {
      expect([...environments(known).values()]).toEqual([running]);
    }

    // Now that it works for one session, another one needn't wait.
    const { session } = addSession({ session_id: 's2', state: 'suspended' });
    call('session.SendMessage', { ...session, clientMsgId: 'm2', text: 'Me too' });
    await clock.advance(200);
    expect(state.sessions.get('s2')?.session.state).toBe('starting');
  });

  it('without a paid plan waits until there is one', async () => {
    const { send, agent, state, news } = openSession();
    state.settings.planMissing = true;
    expect(send('m1', 'Deploy')).toEqual({ delivery_state: 'awaiting_plan' });
    await settle();
    expect(news()).toEqual(['user: Deploy', '(idle)']);

    state.settings.planMissing = false;
    agent.openPlanGate();
    await settle();
    expect(news()).toEqual([
      'plan_gate',
      '(queued)',
      '(starting)',
      'turn_started',
      '(running)',
      'thinking',
      'message',
      'turn_completed',
      '(idle)',
    ]);
    agent.openPlanGate();
    expect(news()).toEqual([]);
  });
});

describe('an edit', () => {
  it('replaces the message and all behind it, and is answered anew', async () => {
    const { send, ask, log } = openSession();
    send('m1', 'Keep this');
    await settle();
    const from_seq = log.nextSeq;
    send('m2', 'Frist');
    await settle();
    const { length } = log.events;
    const new_seq = length + 2;
    ask('session.EditMessage', { seq: from_seq, clientMsgId: 'm3', text: 'First' });
    await settle();

    expect(log.events[length]).toMatchObject({
      payload: { superseded: { from_seq, new_seq, count: length - from_seq + 1 } },
    });
    expect(log.events[length + 1]).toMatchObject({
      seq: new_seq,
      edited_from_seq: from_seq,
      payload: { role: 'user', text: 'First', clientMsgId: 'm3' },
    });
    const replaced = log.events.filter((event) => event.superseded_by_seq === new_seq);
    expect(replaced.map(({ seq }) => seq)).toEqual(
      log.events.slice(from_seq - 1, length).map(({ seq }) => seq),
    );
    expect(log.events.at(-1)?.payload).toMatchObject({ status: 'turn_completed', turn: 3 });
  });

  it('is refused while a turn runs', async () => {
    const { send, ask } = openSession();
    send('m1', '#permission');
    await settle();
    expect(() => ask('session.EditMessage', { seq: 1, clientMsgId: 'm2', text: 'x' })).toThrow(
      expect.objectContaining({ code: 'CONFLICT' }),
    );
  });
});

it('an agent that only takes one message after the other refuses all else, with the reason', async () => {
  const { send, ask } = openSession({ harness: 'deepseek_dsh' });
  const refused = (code: string, text: string) =>
    expect.objectContaining({ code, ...reason(text) });
  send('m1', '#sensitive');
  await settle();
  send('m2', 'And this', { attachments: [{ kind: 'attached_file', ref: 'att_1' }] });
  expect(() => ask('session.SteerQueuedMessage', { clientMsgId: 'm2' })).toThrow(
    refused('CONFLICT', 'steer_unsupported'),
  );
  // It still can be changed where it waits, even to its file alone.
  expect(ask('session.UpdateQueuedMessage', { clientMsgId: 'm2', text: '' })).toMatchObject({
    text: '',
  });
  ask('session.StopTurn');
  expect(() => ask('session.EditMessage', { seq: 1, clientMsgId: 'm3', text: 'x' })).toThrow(
    refused('INVALID_ARGUMENT', 'capability_not_available'),
  );
});

describe('stopping', () => {
  it('ends the turn with all that is open in it, and holds the queue', async () => {
    const { send, ask, news, log } = openSession();
    send('m1', '#question');
    await settle();
    send('m2', 'Next');
    news();
    ask('session.StopTurn', { scope: 'turn' });
    await settle();
    expect(news()).toEqual([
      'queue: paused',
      '(waiting)',
      'tool',
      'approval_resolved deny',
      'turn_stopped user_stopped',
      '(idle)',
    ]);
    expect(log.session.last_turn_outcome).toBe('stopped');

    expect(ask('session.ResumeQueuedMessages').items).toEqual([]);
    expect(news().slice(0, 4)).toEqual(['queue: m2', '(idle)', 'user: Next', 'queue: ']);
  });

  it('a background subagent leaves nothing of it running', async () => {
    const { send, ask, log } = openSession();
    const launched = new Promise<string>((resolve) =>
      log.subscribe((delivery) => {
        if (log.session.state === 'idle' && log.session.background_subagents === 1) {
          const call = log.events.find(({ type }) => type === 'tool')?.payload as any;
          if (delivery.stream === 'session_state') resolve(call.tool_call_id);
        }
      }),
    );
    send('m1', '#background');
    const tool_call_id = await launched;
    ask('session.StopSubagent', { tool_call_id });
    const { length } = log.events;
    await settle();
    expect(log.session.background_subagents).toBe(0);
    expect(log.events.slice(length).filter(({ type }) => type === 'tool')).toEqual([]);
  });
});

it('a turn that fails ends, and tells the user nothing of this machine', async () => {
  const { send, log, state, logged } = openSession({ project_id: 'p1' });
  state.projects.set('p1', { localDir: '/nowhere/on/this/machine' } as Project);
  const failed = heard(log, () => log.session.last_turn_outcome === 'failed');
  send('m1', 'Hello');
  await failed;
  expect(log.session.state).toBe('idle');
  expect(JSON.stringify(log.events)).not.toContain('nowhere');
  expect(logged).toEqual([expect.stringContaining('nowhere')]);
});

describe('a restart', () => {
  it('interrupts the turns that ran, and the user can still answer what was asked', async () => {
    const before = createAgentBench();
    const running = before.addSession({ session_id: 'running', state: 'running' });
    running.append('status', { status: 'turn_started', turn: 1 });
    running.append('tool', { tool_call_id: 't1', tool: 'Bash', phase: 'started' });
    before.addSession({ session_id: 'asking' });
    const asking = { session_id: 'asking', clientMsgId: 'm1', text: '#permission' };
    before.call('session.SendMessage', asking);
    await settle();

    const snapshot = JSON.parse(JSON.stringify(before.state.snapshot()));
    const { state, call } = createAgentBench({
      state: createState({ now: before.clock.now, snapshot }),
    });
    const { session, events } = state.sessions.get('running')!;
    expect(session).toMatchObject({ state: 'idle', last_turn_outcome: 'interrupted' });
    expect(events.slice(-2)).toMatchObject([
      { payload: { tool_call_id: 't1', phase: 'failed', interrupted: true } },
      { payload: { status: 'run_interrupted' } },
    ]);

    const log = state.sessions.get('asking')!;
    const { approval_id } = openApprovals(log.events)[0]!;
    call('session.AnswerApproval', { approval_id, decision: 'allow' });
    await settle();
    expect(log.events.slice(4).flatMap((event) => outline({ stream: 'persisted', event }))).toEqual(
      ['approval_resolved allow', 'thinking', 'message', 'turn_completed'],
    );
  });
});
