import type { PersistedEvent } from '@qd/contracts/events.ts';
import * as fc from 'fast-check';
import type { SessionEvent } from '../domain/events/sessionEvent.ts';
import { fakeEvent } from './fixtures.ts';

type PayloadOf<Type extends SessionEvent['type']> = NonNullable<
  Extract<SessionEvent, { type: Type }>['payload']
>;

/** The ids are few, so that events meet: calls go on, plans move, requests are answered. */
const callId = fc.constantFrom('call1', 'call2', 'call3', 'call4', 'call5');
const maybeCall = fc.option(callId, { nil: undefined, freq: 2 });
const messageId = fc.constantFrom('m1', 'm2', 'm3', undefined);
const stepId = fc.constantFrom('step1', 'step2', undefined);
const taskId = fc.constantFrom('task1', 'task2');
const approvalId = fc.constantFrom('ask1', 'ask2', 'ask3');
/** How far an event reaches back, or ahead. */
const distance = fc.integer({ min: 1, max: 12 });

const message: fc.Arbitrary<PayloadOf<'message'>> = fc.oneof(
  fc.record({
    role: fc.constant('user'),
    text: fc.constant('Go on'),
    clientMsgId: fc.constantFrom('c1', 'c2', 'c3', 'spawn-note:s2:1', 'qd_auto_resume_1'),
    delivery_state: fc.constantFrom('awaiting_plan', undefined),
  }),
  fc.record({
    role: fc.constant('assistant'),
    text: fc.constantFrom('Done', '', 'See https://github.com/a/b/pull/1'),
    message_id: messageId,
    parent_tool_use_id: maybeCall,
  }),
);

const thinking: fc.Arbitrary<PayloadOf<'thinking'>> = fc.record({
  message_id: messageId,
  text: fc.constantFrom('Hm', ''),
  duration_ms: fc.constantFrom(1000, 2000, 5000),
  parent_tool_use_id: maybeCall,
});

const tool: fc.Arbitrary<PayloadOf<'tool'>> = fc.record({
  tool_call_id: callId,
  tool: fc.constantFrom('Bash', 'Edit', 'Task', 'session_spawn'),
  phase: fc.constantFrom('started', 'output', 'finished', 'failed'),
  step_id: stepId,
  path: fc.constantFrom('a.ts', 'b.ts', undefined),
  output: fc.constantFrom('ok', '{"answers":{"Which?":"This one"}}'),
  parent_tool_use_id: maybeCall,
});

const plan: fc.Arbitrary<PayloadOf<'plan'>> = fc.record({
  plan_id: fc.constantFrom('plan1', 'plan2'),
  items: fc.constantFrom([], [{ id: 'i1', title: 'First' }]),
  source_tool_call_id: maybeCall,
  parent_tool_use_id: maybeCall,
});

const approval: fc.Arbitrary<PayloadOf<'approval'>> = fc.record({
  approval_id: approvalId,
  kind: fc.constantFrom('question', 'permission', 'desktop_help'),
  tool_call_id: maybeCall,
  question: fc.constant('Which?'),
});

const status: fc.Arbitrary<PayloadOf<'status'>> = fc.oneof(
  {
    weight: 6,
    arbitrary: fc.record({
      status: fc.constantFrom('turn_started', 'turn_started', 'turn_completed', 'turn_stopped'),
      reason: fc.constantFrom('steered', undefined),
    }),
  },
  fc.record({
    status: fc.constantFrom('run_interrupted', 'turn_stopped', 'run_failed'),
    reason: fc.constantFrom('runner_upgrade', 'helper_offline', 'lost'),
  }),
  {
    weight: 2,
    arbitrary: fc.record({
      status: fc.constant('approval_resolved'),
      approval_id: approvalId,
      decision: fc.constantFrom('allow', 'deny', undefined),
      approval_scope: fc.constantFrom('session', undefined),
      answered_by: fc.constantFrom('runner', 'u1', undefined),
    }),
  },
  taskId.map((id) => ({ status: 'schedule_draft', schedule_draft: { task_id: id } })),
  taskId.map((id) => ({ status: 'schedule_updated', schedule_updated: { task_id: id } })),
  taskId.map((id) => ({ status: 'schedule_deleted', schedule_deleted: { task_id: id } })),
  taskId.map((id) => ({ status: 'timer_event', timer_event: { task_id: id, action: 'expiring' } })),
  fc.constant({
    status: 'model_switched',
    model_switch: { reason: 'auto_fallback', to: { model: 'b' } },
  }),
  {
    weight: 2,
    arbitrary: fc.record({
      status: fc.constant('plan_gate'),
      plan_gate: fc.record({
        state: fc.constantFrom('open', 'cleared'),
        clientMsgId: fc.constantFrom('c1', 'c2', undefined),
      }),
    }),
  },
);

const error: fc.Arbitrary<PayloadOf<'error'>> = fc.record({
  code: fc.constantFrom('runner_upgrading', 'quota_exhausted', 'other'),
  message: fc.constant('Failed'),
});

/** Makes an event, given the seq that it gets. */
const event: fc.Arbitrary<(seq: number) => PersistedEvent> = fc.oneof(
  { weight: 3, arbitrary: message.map((payload) => stored('message', payload)) },
  { weight: 2, arbitrary: thinking.map((payload) => stored('thinking', payload)) },
  { weight: 6, arbitrary: tool.map((payload) => stored('tool', payload)) },
  stepId.map((id) => stored('step', { step_id: id, title: 'Step' })),
  { weight: 2, arbitrary: plan.map((payload) => stored('plan', payload)) },
  { weight: 2, arbitrary: approval.map((payload) => stored('approval', payload)) },
  { weight: 10, arbitrary: status.map((payload) => stored('status', payload)) },
  error.map((payload) => stored('error', payload)),
  distance.map((back) => (seq: number) => {
    const regroup = { kind: 'moved_run', undo_of_seq: seq > back ? seq - back : undefined };
    return fakeEvent(seq, 'status', { status: 'session_regrouped', regroup });
  }),
);

const edit: fc.Arbitrary<(seq: number) => PersistedEvent> = fc
  .tuple(distance, distance)
  .map(([back, ahead]) => (seq: number) => {
    const superseded = { from_seq: Math.max(1, seq - back), new_seq: seq + ahead, count: back };
    return fakeEvent(seq, 'status', { status: 'messages_superseded', superseded });
  });

/** Any log of a session, also ones that no agent would write. */
export const arbitraryLog: fc.Arbitrary<PersistedEvent[]> = fc
  .array(fc.oneof({ weight: 150, arbitrary: event }, edit), {
    minLength: 1,
    maxLength: 80,
    size: 'max',
  })
  .map((makers) => makers.map((make, position) => make(position + 1)));

/** Any way of cutting a log into batches, none of them empty. */
export function arbitraryBatches(log: readonly PersistedEvent[]): fc.Arbitrary<PersistedEvent[][]> {
  return fc.array(fc.boolean(), { minLength: log.length, maxLength: log.length }).map((cuts) => {
    const batches: PersistedEvent[][] = [];
    for (const [position, event] of log.entries()) {
      if (position === 0 || cuts[position]) batches.push([event]);
      else batches.at(-1)?.push(event);
    }
    return batches;
  });
}

function stored(type: string, payload: unknown): (seq: number) => PersistedEvent {
  return (seq) => fakeEvent(seq, type, payload);
}
