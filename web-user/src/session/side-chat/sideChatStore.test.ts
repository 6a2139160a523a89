import type {
  SendSideChatMessageRequest,
  SideChatEvent,
  SideChatTurn,
} from '@qd/contracts/sideChat.ts';
import { ApiError } from '@qd/core/api/errors.ts';
import { createListeners } from '@qd/core/listeners.ts';
import * as fc from 'fast-check';
import { expect, it, onTestFinished, vi } from 'vitest';
import { createSideChatStore, type SideChatAdapter } from './sideChatStore.ts';
import { sideChatTexts } from './sideChatTexts.ts';

type Answers = Record<string, (body: Record<string, unknown>) => unknown>;

const CHAT = { side_chat_id: 'sc1', tool_policy: 'read_only' };

function startSideChat(answers: Answers = {}) {
  const events = createListeners<SideChatEvent>();
  const reconnects = createListeners<void>();
  const pageHides = createListeners<void>();
  const call = vi.fn(async (operation: string, body: Record<string, unknown>, _options?: object) =>
    (answers[operation] ?? (() => ({ ...CHAT, turns: [] })))(body),
  );
  const store = createSideChatStore({
    call: call as unknown as SideChatAdapter['call'],
    onSideChatEvent: events.add,
    onReconnect: reconnects.add,
    onPageHide: pageHides.add,
  });
  return {
    store,
    tell: events.emit,
    reconnect: reconnects.emit,
    hidePage: pageHides.emit,
    calls: (operation: string) => call.mock.calls.filter(([id]) => id === operation),
    current: () => store.get('s1'),
  };
}

const turnOf = (turn: Partial<SideChatTurn>): SideChatTurn => ({
  turn_id: 't1',
  client_msg_id: 'm1',
  attempt: 1,
  state: 'completed',
  input: 'Why?',
  ...turn,
});

const refusal =
  (code: string, reason: string, status = 409) =>
  () => {
    throw new ApiError(code, 'No', status, { code, details: { reason } });
  };
const expired = refusal('NOT_FOUND', 'side_chat_expired', 404);
const busy = refusal('CONFLICT', 'side_chat_busy');

/** A service that answers one question, over a network that does with its events as it likes. */
function startLossyChat(network: fc.Scheduler) {
  let turn: SideChatTurn | undefined;
  let seq = 0;
  const told: SideChatEvent[] = [];
  const later = <Value>(value: Value) => network.schedule(Promise.resolve(value));
  const record = () => ({ ...CHAT, turns: turn ? [{ ...turn }] : [] });

  const chat = startSideChat({
    'session.OpenSideChat': record,
    'session.GetSideChat': () => later(record()),
    'session.SendSideChatMessage'({ client_msg_id, text }) {
      seq = 0;
      const attempt = (turn?.attempt ?? 0) + 1;
      const input = String(text);
      turn = turnOf({ client_msg_id: String(client_msg_id), attempt, state: 'queued', input });
      return later({ ...turn });
    },
  });

  function deliver(event: SideChatEvent, copies: number): void {
    for (let copy = 0; copy < copies; copy += 1) void later(event).then(chat.tell);
  }
  return {
    ...chat,
    answer: () => turn,
    /** Everything that was ever told arrives once more. */
    echo: () => told.forEach((event) => deliver(event, 1)),
    emit(news: Pick<SideChatEvent, 'kind' | 'text'>, copies: number): void {
      if (!turn) throw new Error('nothing was asked');
      const { kind, text = '' } = news;
      const isEnd = kind === 'completed' || kind === 'stopped' || kind === 'failed';
      turn.state = isEnd ? kind : 'streaming';
      if (kind === 'delta') turn.output = (turn.output ?? '') + text;
      const { turn_id, attempt } = turn;
      const whole = isEnd && kind !== 'failed' ? { text: turn.output ?? '' } : {};
      const event = { side_chat_id: 'sc1', turn_id, attempt, seq, ...news, ...whole };
      seq += 1;
      told.push(event);
      deliver(event, copies);
    },
  };
}

const pieces = fc.array(
  fc.record({
    text: fc.string({ minLength: 1 }),
    copies: fc.nat(2),
    /** How much arrives before the service goes on. */
    arrivals: fc.nat(4),
  }),
);
const end = fc.record({
  kind: fc.constantFrom('completed' as const, 'stopped' as const, 'failed' as const),
  copies: fc.nat(2),
});
const attempts = fc.array(fc.record({ pieces, end }), { minLength: 1, maxLength: 3 });

it('ends with the service’s text, however its events are lost, doubled and disordered', () =>
  fc.assert(
    fc.asyncProperty(fc.scheduler(), attempts, async (network, given) => {
      const chat = startLossyChat(network);
      await chat.store.open('s1');
      for (const attempt of given) {
        const [last] = chat.current().turns;
        void (last ? chat.store.retry('s1', last.turn_id) : chat.store.send('s1', 'Why?'));
        await Promise.resolve();
        chat.echo();
        for (const { text, copies, arrivals } of attempt.pieces) {
          chat.emit({ kind: 'delta', text }, copies);
          for (let count = 0; count < arrivals && network.count() > 0; count += 1) {
            await network.waitNext(1);
          }
        }
        const { kind, copies } = attempt.end;
        chat.emit({ kind }, copies);
        await network.waitIdle();
        // Without its end, a reply can only be asked for.
        if (copies === 0) chat.reconnect();
        await network.waitIdle();
      }
      const { state, output = '', attempt } = chat.answer() ?? {};
      expect(chat.current()).toMatchObject({
        sending: false,
        turns: [{ state, output, attempt }],
        cur: { finished: true },
      });
    }),
  ));

it.each([
  { reason: 'expired', refuse: expired, status: 'expired', turns: [] },
  { reason: 'busy', refuse: busy, status: 'open', turns: [] },
  {
    reason: 'unknown',
    refuse: refusal('INTERNAL', '', 500),
    status: 'open',
    turns: [{ input: 'Why?', state: 'failed' }],
  },
])('keeps a text that was refused ($reason) in one place', async ({ refuse, status, turns }) => {
  const { store, current } = startSideChat({ 'session.SendSideChatMessage': refuse });
  await store.open('s1');
  // What isn't a turn stays in the composer.
  expect(await store.send('s1', 'Why?')).toBe(turns.length > 0);
  expect(current()).toMatchObject({ status, turns, sending: false });
  expect(current().turns).toHaveLength(turns.length);
});

it.each([
  { refuse: expired, status: 'expired' },
  { refuse: busy, status: 'open' },
])('lets nothing wait for an answer that won’t come ($status)', async ({ refuse, status }) => {
  const { store, current } = startSideChat({
    'session.OpenSideChat': () => ({ ...CHAT, turns: [turnOf({ state: 'stopped' })] }),
    'session.SendSideChatMessage': refuse,
  });
  await store.open('s1');
  await store.retry('s1', 't1');
  expect(current()).toMatchObject({ status, turns: [{ state: 'failed' }], sending: false });
});

it('says that another answer is in the way only until the service takes a message again', async () => {
  const refusals = [busy];
  const { store, current } = startSideChat({
    'session.OpenSideChat': () => ({ ...CHAT, turns: [turnOf({ state: 'failed' })] }),
    'session.SendSideChatMessage': () => refusals.pop()?.() ?? turnOf({ attempt: 2 }),
  });
  await store.open('s1');
  await store.send('s1', 'And then?');
  expect(current().error).toBe(sideChatTexts.busy);
  await store.retry('s1', 't1');
  expect(current()).toMatchObject({ error: undefined, turns: [{ state: 'completed' }] });
});

it('ends what it was waiting for when a stop shows that the chat has expired', async () => {
  const { store, current } = startSideChat({
    'session.OpenSideChat': () => ({ ...CHAT, turns: [turnOf({ state: 'streaming' })] }),
    'session.GetSideChat': refusal('INTERNAL', '', 500),
    'session.StopSideChat': expired,
  });
  await store.open('s1');
  await store.stop('s1');
  expect(current()).toMatchObject({ status: 'expired', turns: [{ state: 'failed' }] });
});

it('sends what has been said: no failed answers, and the last hundred entries', async () => {
  const turns = [
    ...Array.from({ length: 60 }, (_, index) => turnOf({ input: `Q${index}`, output: 'A' })),
    turnOf({ input: 'failed', output: 'half', state: 'failed' }),
    turnOf({ input: 'stopped', output: 'half', state: 'stopped' }),
  ];
  const { store, calls } = startSideChat({ 'session.OpenSideChat': () => ({ ...CHAT, turns }) });
  await store.open('s1');
  await store.send('s1', 'Next');
  const [history] = calls('session.SendSideChatMessage').map(
    ([, body]) => body.history as SendSideChatMessageRequest['history'],
  );
  expect(history).toHaveLength(100);
  expect(history?.slice(-4)).toEqual([
    { role: 'assistant', text: 'A' },
    { role: 'user', text: 'failed' },
    { role: 'user', text: 'stopped' },
    { role: 'assistant', text: 'half' },
  ]);
});

it('shows nothing of a user who has left, and closes what is open with the page', async () => {
  const answer = Promise.withResolvers<object>();
  const { store, current, calls, hidePage } = startSideChat({
    'session.OpenSideChat': () => answer.promise,
  });
  const opening = store.open('s1');
  store.clear();
  answer.resolve({ ...CHAT, turns: [turnOf({})] });
  await opening;
  expect(current()).toMatchObject({ status: 'idle', turns: [] });

  await store.open('s2');
  hidePage();
  expect(calls('session.CloseSideChat').map(([, ...rest]) => rest)).toEqual([
    [{ side_chat_id: 'sc1' }, { keepalive: true }],
  ]);
});

it('shows the answer although the service couldn’t be asked at first', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const failures = [refusal('UNAVAILABLE', '', 503)];
  const { store, current } = startSideChat({
    'session.OpenSideChat': () => ({ ...CHAT, turns: [turnOf({ state: 'streaming' })] }),
    'session.GetSideChat': () =>
      failures.pop()?.() ?? { ...CHAT, turns: [turnOf({ output: 'Because' })] },
  });
  await store.open('s1');
  await vi.advanceTimersByTimeAsync(10_000);
  expect(current().turns).toMatchObject([{ state: 'completed', output: 'Because' }]);
});

it('keeps a question that never reached the service when the expired chat is opened again', async () => {
  const refusals = [refusal('INTERNAL', '', 500), expired];
  const { store, current } = startSideChat({
    'session.SendSideChatMessage': () => refusals.shift()?.(),
  });
  await store.open('s1');
  await store.send('s1', 'Why?');
  await store.send('s1', 'And then?');
  expect(current().status).toBe('expired');
  await store.open('s1');
  expect(current()).toMatchObject({ status: 'open', turns: [{ input: 'Why?', state: 'failed' }] });
});
