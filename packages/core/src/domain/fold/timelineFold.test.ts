/*
 * Checks the timeline that a fold makes of a short list of events. Most cases write the events as
 * entries, run them through `fold`, and compare either the keys of the items or some of their
 * fields. An entry's place in the list gives its seq and its time, so the expected keys and times
 * can be counted off: the third entry has seq 3 and comes at `at(3)`. Adding or moving an entry
 * therefore shifts the expected values after it.
 */
import type { PersistedEvent } from '@qd/contracts/events.ts';
import { describe, expect, it } from 'vitest';
import { fakeEvent } from '../../testing/fixtures.ts';
import { TimelineFold, type TimelineFoldOptions } from './timelineFold.ts';
import type { TimelineItem } from './timelineItem.ts';

/**
 * `fields` replaces fields of the event itself, such as `created_at`, not of its payload.
 */
type Entry = [type: string, payload: unknown, fields?: Partial<PersistedEvent>];

const user: Entry = ['message', { role: 'user', text: 'Go' }];
const started: Entry = ['status', { status: 'turn_started' }];
const completed: Entry = ['status', { status: 'turn_completed' }];
const steered: Entry = ['status', { status: 'turn_stopped', reason: 'steered' }];
/**
 * The id is the same each time, so several of these in one list are events of one tool call.
 */
const bash = (fields: object): Entry => [
  'tool',
  { tool_call_id: 'call1', tool: 'Bash', ...fields },
];

/** The events get the seqs 1, 2, 3 and come one second after each other. */
function fold(entries: Entry[], options: TimelineFoldOptions = {}): readonly TimelineItem[] {
  const timeline = new TimelineFold(options);
  // All events go in as one batch. The case that needs them one by one builds its own fold.
  timeline.append(
    entries.map(([type, payload, fields], at) => fakeEvent(at + 1, type, payload, fields)),
  );
  return timeline.items();
}

/**
 * The time of the event with this seq, as long as its entry does not set `created_at`.
 */
const at = (second: number) => new Date(Date.UTC(2026, 0, 1, 0, 0, second)).toISOString();
const keysOf = (items: readonly TimelineItem[]) => items.map(({ key }) => key);

// The last event has neither input nor step, so both must survive from the first one, while its
// output replaces the earlier "a" with "ab". The user's message in between does not split the
// item, and the step's title arrives only after the call began.
it('makes one item of all events of a tool call', () => {
  const items = fold([
    bash({ phase: 'started', input: { command: 'ls' }, step_id: 'step1' }),
    user,
    bash({ phase: 'output', output: 'a' }),
    ['step', { step_id: 'step1', title: 'List' }],
    bash({ phase: 'finished', output: 'ab' }),
  ]);

  expect(items).toMatchObject([
    {
      kind: 'tool',
      key: 't-call1',
      seq: 1,
      at: at(1),
      endAt: at(5),
      tool: { phase: 'finished', input: { command: 'ls' }, output: 'ab' },
      step: { title: 'List' },
    },
    { kind: 'user' },
  ]);
});

// The plan comes at seqs 3, 6 and 8. Seq 6 moves it into the turn that began at 5, and seq 8
// changes its content but not its place. The tool call at seq 2 must vanish, because the plan
// names it as its source.
it('shows a plan once, where the latest turn first touched it', () => {
  const plan = (title: string): Entry => [
    'plan',
    { plan_id: 'p', items: [{ title }], source_tool_call_id: 'call1' },
  ];
  const items = fold([
    started,
    bash({}),
    plan('A'),
    completed,
    started,
    plan('B'),
    user,
    plan('C'),
  ]);

  expect(keysOf(items)).toEqual(['tn1', 's4', 'tn5', 'p-p', 's7']);
  // The time is that of seq 6, where the plan stands, but the title is from seq 8.
  expect(items[3]).toMatchObject({ at: at(6), items: [{ title: 'C' }] });
});

describe('a turn', () => {
  it('begins before the steps that arrived ahead of it', () => {
    const timeline = new TimelineFold();
    // The thought and the tool call, seqs 3 and 4, come after the first turn ended, so the start
    // at seq 5 has to go in ahead of them.
    const entries: Entry[] = [started, completed, ['thinking', { text: 'Hm' }], bash({}), started];
    // One append for each event, so the start arrives when the earlier items have already been
    // folded.
    for (const [at, [type, payload]] of entries.entries())
      timeline.append([fakeEvent(at + 1, type, payload)]);

    expect(timeline.blocks.map(({ items }) => keysOf(items))).toEqual([
      ['tn1', 's2'],
      ['tn5', 's3', 't-call1'],
    ]);
  });

  // The result's duration runs from the first start at second 1 to the end at second 6, which is
  // 5000 ms; the reported 5 ms must not show. The file was touched before the steering, so it
  // shows that a steered stop keeps the files.
  it('that a newer message steered goes on, and counts from its first start', () => {
    const items = fold([
      started,
      bash({ path: 'a.ts' }),
      user,
      steered,
      started,
      ['status', { status: 'turn_completed', timing: { duration_ms: 5 }, git_branch: 'b' }],
    ]);

    expect(items).toMatchObject([
      { kind: 'turn', at: at(1), end: 'steer', endAt: at(4) },
      { kind: 'tool' },
      { kind: 'user' },
      { kind: 'turn', at: at(1), end: 'done', continued: true },
      { kind: 'result', durationMs: 5000, files: ['a.ts'], branch: 'b' },
    ]);
  });

  // The second stop replaces the paused end but keeps its time, so `endAt` stays at second 2, not
  // 3. Each of the stops has its own notice.
  it('has stopped, not paused, once its device is removed', () => {
    const stop = (reason: string): Entry => ['status', { status: 'turn_stopped', reason }];
    expect(fold([started, stop('helper_offline'), stop('machine_revoked')])).toMatchObject([
      { kind: 'turn', end: 'stop', endAt: at(2) },
      { kind: 'notice', rn: 'helper_offline' },
      { kind: 'notice', tone: 'warning' },
    ]);
  });

  it('no longer shows as paused once its device is back', () => {
    const pause: Entry = ['status', { status: 'turn_stopped', reason: 'helper_offline' }];
    const back: Entry = ['status', { status: 'local_exec_reconnected' }];
    expect(fold([started, pause])).toMatchObject([{ kind: 'turn', end: 'pause' }, {}]);
    // The return turns the paused end into a completed one, still at the time of the pause. It
    // adds no item itself: four events give three items.
    expect(fold([started, pause, back, started])).toMatchObject([
      { kind: 'turn', end: 'done', endAt: at(2) },
      { kind: 'notice', rn: 'helper_offline' },
      { kind: 'turn' },
    ]);
  });

  // The third link comes from a message with a parent tool call, so it is left out. The first must
  // not come back in the second result, since the end of a turn clears the gathered text.
  it('gathers links and files, but not those of subagents or of the turn before', () => {
    const answer = (number: number, parent?: string): Entry => [
      'message',
      {
        role: 'assistant',
        text: `https://github.com/a/b/pull/${number}`,
        parent_tool_use_id: parent,
      },
    ];
    const items = fold([
      started,
      answer(1),
      completed,
      started,
      answer(2),
      answer(3, 'call1'),
      completed,
    ]);

    const results = items.filter((item) => item.kind === 'result');
    expect(results.map(({ prLinks }) => prLinks)).toEqual([
      ['https://github.com/a/b/pull/1'],
      ['https://github.com/a/b/pull/2'],
    ]);
  });

  const upgrade: Entry = ['status', { status: 'run_interrupted', reason: 'runner_upgrade' }];
  const stopped: Entry = ['status', { status: 'turn_stopped' }];
  // The second interruption by an upgrade adds nothing in the same turn. A stop right after a
  // completed turn adds nothing either, but with a user's message in between it gets a notice, at
  // seq 4.
  it.each([
    { why: 'one notice of an upgrade', entries: [started, upgrade, upgrade], keys: ['tn1', 's2'] },
    {
      why: 'none of a stop after its end',
      entries: [started, completed, stopped],
      keys: ['tn1', 's2'],
    },
    {
      why: 'one of a stop before the next begins',
      entries: [started, completed, user, stopped],
      keys: ['tn1', 's2', 's3', 's4'],
    },
  ])('gives $why', ({ entries, keys }) => {
    expect(keysOf(fold(entries))).toEqual(keys);
  });
});

describe('an approval', () => {
  const asked: Entry = ['approval', { approval_id: 'ask', kind: 'permission' }];
  // `afterMs` counts from the time of the request at seq 1, in place of the second that the
  // entry's position would give. A field set to undefined in `fields` takes the default away.
  const allowed = (fields: object = {}, afterMs = 500): Entry => [
    'status',
    {
      status: 'approval_resolved',
      approval_id: 'ask',
      decision: 'allow',
      approval_scope: 'session',
      ...fields,
    },
    { created_at: new Date(Date.parse(at(1)) + afterMs).toISOString() },
  ];

  // With a session scope and no `answered_by`, an answer after 500 ms counts as automatic and one
  // after 700 ms does not. When `answered_by` is there, it decides instead: "runner" is automatic
  // even after 9 seconds, "u1" is not even after half a second.
  it.each([
    { why: 'at once, for the session', entries: [asked, allowed()], auto: true },
    {
      why: 'later, by the first answer for the session',
      entries: [asked, allowed({}, 700)],
      auto: undefined,
    },
    {
      why: 'at once, but only this time',
      entries: [asked, allowed({ approval_scope: undefined })],
      auto: undefined,
    },
    { why: 'by the rule', entries: [asked, allowed({ answered_by: 'runner' }, 9000)], auto: true },
    { why: 'by a user', entries: [asked, allowed({ answered_by: 'u1' })], auto: undefined },
  ])('allowed $why has auto: $auto', ({ entries, auto }) => {
    // One item is expected, so the answer changes the approval and adds nothing of its own.
    expect(fold(entries)).toMatchObject([
      { key: 'a-ask', resolved: true, decision: 'allow', auto },
    ]);
  });

  // There is no "approval_resolved" event here; the answer comes in through the fold's options
  // alone.
  it('answered from here shows the answer before the service tells of it', () => {
    const local = { decision: 'allow', status: 'done' } as const;
    expect(fold([asked], { answers: new Map([['ask', local]]) })).toMatchObject([
      { resolved: true, local },
    ]);
  });

  // The question hides the tool call, but the call's later output still counts: its answers are
  // matched by the text of the question, and a single string becomes a list of one choice.
  it('stands in for the tool call that asked it, with the answers', () => {
    const question = {
      approval_id: 'ask',
      kind: 'question',
      tool_call_id: 'call1',
      question: 'Which?',
    };
    const output = JSON.stringify({ answers: { 'Which?': 'This one' } });
    expect(fold([bash({}), ['approval', question], bash({ output })])).toMatchObject([
      { kind: 'approval', answers: [{ question: 'Which?', choices: ['This one'] }] },
    ]);
  });
});

describe('errors that pass', () => {
  const upgrading: Entry = ['error', { code: 'runner_upgrading' }];
  const quota: Entry = ['error', { code: 'quota_exhausted', message: 'Used up' }];
  const fallback: Entry = [
    'status',
    { status: 'model_switched', model_switch: { reason: 'auto_fallback', to: { model: 'b' } } },
  ];
  const failed: Entry = ['status', { status: 'run_failed' }];
  const broken: Entry = ['error', { message: 'Broken' }];
  const reply: Entry = ['message', { role: 'assistant', text: 'So' }];
  // Has the role of the user, but its `clientMsgId` tells that it was sent automatically, so it
  // does not count as the user writing.
  const resumed: Entry = ['message', { role: 'user', clientMsgId: 'qd_auto_resume_1' }];

  // The keys tell which events still show. An automatic message leaves the quota error open, so
  // the switch of the model takes its place and only seq 3 remains; a real message closes it, and
  // all three stay. A failed run adds a card only if the agent replied after the error, and a
  // status without a name in between does not count as a reply.
  it.each([
    { why: 'an update shows its latest error', entries: [upgrading, upgrading], keys: ['s2'] },
    { why: 'an update is over when anything follows', entries: [upgrading, user], keys: ['s2'] },
    {
      why: 'a used-up quota gives way to another model',
      entries: [quota, resumed, fallback],
      keys: ['s3'],
    },
    {
      why: 'a used-up quota stays when the user wrote first',
      entries: [quota, user, fallback],
      keys: ['s1', 's2', 's3'],
    },
    {
      why: 'a failed run needs no card beside the error that ended it',
      entries: [started, broken, ['status', {}] as Entry, failed],
      keys: ['tn1', 's2'],
    },
    {
      why: 'a failed run needs no card beside the limit that another model has lifted',
      entries: [quota, failed, resumed, fallback],
      keys: ['s4'],
    },
    {
      why: 'a failed run has its card when the agent went on after the error',
      entries: [broken, reply, failed],
      keys: ['s1', 's2', 's3'],
    },
  ])('$why', ({ entries, keys }) => {
    expect(keysOf(fold(entries))).toEqual(keys);
  });
});

describe('an edited message', () => {
  // The replaced stretch starts at seq 2 and ends before `newSeq`.
  const edit = (newSeq: number): Entry => [
    'status',
    { status: 'messages_superseded', superseded: { from_seq: 2, new_seq: newSeq, count: 2 } },
  ];

  // Seqs 2 and 3 are hidden, and the mark takes its key from the marker at seq 4. It stands before
  // seq 5, which is the replacing message and so not part of the stretch.
  it('hides what it replaced behind a mark', () => {
    expect(keysOf(fold([user, user, user, edit(5), user]))).toEqual(['s1', 'sup4', 's5']);
  });

  // Seq 9 is not among the events, so the mark stands at the marker's own place instead.
  it('has its mark at the end while it is not loaded yet', () => {
    expect(keysOf(fold([user, user, user, edit(9)]))).toEqual(['s1', 'sup4']);
  });

  // The event itself says that it was replaced. With no marker there is no range, and so no mark
  // between the two items.
  it('needs no mark to hide what the history calls replaced', () => {
    expect(
      keysOf(fold([user, ['message', { role: 'user' }, { superseded_by_seq: 3 }], user])),
    ).toEqual(['s1', 's3']);
  });
});

// An answer whose whole text is a leaked call gives no item, but an answer that was empty from the
// start does. Dropping all answers without visible text would break the last case.
it.each([
  {
    why: 'only a leaked tool call',
    text: '<invoke name="a">\n</invoke>',
    media: undefined,
    count: 0,
  },
  {
    why: 'a picture besides it',
    text: '<invoke name="a">\n</invoke>',
    media: [{ kind: 'image', ref: 'r' }],
    count: 1,
  },
  { why: 'no text at all', text: '', media: undefined, count: 1 },
])('an answer with $why makes $count items', ({ text, media, count }) => {
  expect(fold([['message', { role: 'assistant', text, attachments: media }]])).toHaveLength(count);
});

// The sub-session's title is read out of the text between the corner brackets. Three messages go
// in and two items are expected, so the one with the "limit_continue" id must leave nothing
// behind.
it('marks what a timer and a sub-session sent, and hides what the app sent', () => {
  const items = fold([
    ['message', { role: 'user', trigger: 'timer', timer: { name: 'Daily' }, text: 'Check' }],
    [
      'message',
      { role: 'user', clientMsgId: 'spawn-note:s2:1', text: '〔子会话「Docs」本轮已完成〕' },
    ],
    ['message', { role: 'user', clientMsgId: 'qd_limit_continue_1', text: 'Go on' }],
  ]);

  expect(items).toMatchObject([
    { autoResume: true, noteMsg: { en: 'Timer fired · Daily' }, noteIcon: 'sched' },
    { autoResume: true, spawnNote: { title: 'Docs', status: 'done' } },
  ]);
});

// Everything runs through a single fold, so one event that throws or leaves an item fails the
// case. The statuses come with a name but without the record that belongs to it.
it('takes events without payload, ids or records', () => {
  const types = ['message', 'thinking', 'tool', 'step', 'plan', 'approval', 'error', 'unknown'];
  const statuses = [
    'approval_resolved',
    'schedule_draft',
    'schedule_updated',
    'schedule_deleted',
    'timer_event',
    'egress_guard',
    'desktop_control_ended',
    'session_regrouped',
    'model_switched',
    'plan_gate',
    'messages_superseded',
  ];
  const entries: Entry[] = [
    ...types.flatMap((type): Entry[] => [
      [type, undefined],
      [type, null],
    ]),
    ...statuses.map((status): Entry => ['status', { status }]),
    ...['tool', 'step', 'plan', 'approval'].map((type): Entry => [type, {}]),
  ];
  expect(fold(entries)).toEqual([]);
});
