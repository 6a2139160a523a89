/*
 * Checks side chats on two levels. The first tests drive `createSideChats` directly through
 * `openChat`, which collects the events sent to the user so that they can be compared with the
 * stored turn. The last test goes through the service's operations, to see the refusals as clients
 * get them. Pauses run on a fake clock, while the project is a real temporary folder that the
 * tests share and only read.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, it } from 'vitest';
import type { SideChatEvent } from '@qd/contracts/sideChat.ts';
import { environments } from '../operations/workspace.ts';
import { SAMPLE_USER } from '../people.ts';
import type { Project } from '../state.ts';
import { createAgentBench } from '../testing/agentBench.ts';
import { settle } from '../testing/fakeClock.ts';
import { createSideChats } from './sideChats.ts';

const { user_id } = SAMPLE_USER;
let localDir = '';

beforeAll(async () => {
  // The file's single line is what the search has to find, hence the `prices.js:1` that a test
  // expects below.
  localDir = await mkdtemp(path.join(tmpdir(), 'side-chat-'));
  await writeFile(path.join(localDir, 'prices.js'), 'export const discount = 20;\n');
});
afterAll(() => rm(localDir, { recursive: true }));

/** A side chat beside a session in a project, answered at the pace of the fake clock. */
function openChat() {
  const { state, clock, addSession } = createAgentBench();
  state.projects.set('p1', { localDir } as Project);
  const log = addSession({ project_id: 'p1' });
  const chats = createSideChats({ state, sleep: clock.sleep, report: () => undefined });
  const told: SideChatEvent[] = [];
  // It settles once, at the first end of a turn, so `finish` can wait for the first answer of a
  // chat but not for a second one.
  const { promise: ended, resolve } = Promise.withResolvers<void>();
  state.subscribe((notice) => {
    if (notice.kind !== 'user' || notice.type !== 'side_chat.event') return;
    told.push(notice.payload as SideChatEvent);
    if (['completed', 'failed', 'stopped'].includes(told.at(-1)!.kind)) resolve();
  });
  const { side_chat_id } = chats.open(log, user_id, 'page');

  return {
    chats,
    clock,
    told,
    // The message id stays `m1` unless `more` replaces it, so asking twice counts as the same
    // message sent again.
    ask: (text: string, more = {}) =>
      chats.send({ side_chat_id, client_msg_id: 'm1', text, ...more }, user_id),
    turns: () => chats.get(side_chat_id, user_id).turns,
    stop: (turnId: string) => chats.stop(side_chat_id, turnId, user_id),
    /** Lets time pass until the answer has ended; files are read in real time. */
    finish: async () => {
      let isOver = false;
      void ended.then(() => (isOver = true));
      // Neither clock is enough alone: the answer sleeps on the fake one and reads files in
      // between. Each round moves the pauses on if there are some, then gives pending work a
      // chance to run.
      while (!isOver) {
        // A slow disk must not take the hour after which a chat is forgotten.
        if (clock.hasSleepers()) await clock.advance(1_000);
        await settle();
      }
    },
  };
}

const textOf = (events: SideChatEvent[]) =>
  events.flatMap(({ kind, text }) => (kind === 'delta' ? [text] : [])).join('');

it('answers from the project’s files, in events that make up the stored turn', async () => {
  const { ask, finish, told, turns } = openChat();
  expect(ask('What is the discount?')).toMatchObject({ state: 'queued', attempt: 1 });
  await finish();

  const [turn] = turns()!;
  expect(turn).toMatchObject({ state: 'completed', tool_steps: ['discount', 'prices.js'] });
  expect(turn!.output).toContain('prices.js:1  export const discount = 20;');
  // Without a loss the numbers run 0, 1, 2 and so on, the same as the positions in the list.
  expect(told.map(({ seq }) => seq)).toEqual(told.map((_, index) => index));
  expect(told[0]!.kind).toBe('started');
  expect(textOf(told)).toBe(turn!.output);
  expect(told.at(-1)).toMatchObject({ kind: 'completed', text: turn!.output });
});

it('can lose a part of an answer, which only its number gives away', async () => {
  const { ask, finish, told, turns } = openChat();
  ask('discount #gap');
  await finish();
  // Lost pieces use up numbers. If number 2 is lost, the event at position 2 carries number 3.
  expect(told.some(({ seq }, index) => seq > index)).toBe(true);
  // The stored output keeps the lost piece, so a client can recover the whole answer by fetching
  // the chat.
  expect(turns()![0]!.output!.length).toBeGreaterThan(textOf(told).length);
});

it('stops with what there is of the answer, and says no more', async () => {
  const { ask, stop, clock, told, turns } = openChat();
  const { turn_id } = ask('#denied');
  // The answer starts at 300 ms, names the tool at 500 and turns to its text at 700, so 800 falls
  // in the middle of that text.
  await clock.advance(800);
  stop(turn_id);
  const { length } = told;
  expect(told.slice(1, 2)).toMatchObject([{ kind: 'tool', tool_denied: true }]);
  expect(told.at(-1)).toMatchObject({ kind: 'stopped', text: textOf(told) });
  expect(textOf(told)).not.toBe('');
  // A minute would be ample for the rest of the text, if the stop had not ended the answer.
  await clock.advance(60_000);
  expect(told).toHaveLength(length);
  expect(turns()).toMatchObject([{ state: 'stopped', output: textOf(told) }]);
});

it('answers a failed turn again as its next attempt, but a message sent twice only once', async () => {
  const { ask, clock, told, turns } = openChat();
  const first = ask('#fail timeout');
  // The repeat gets the turn as it stands, still queued because the clock hasn't moved, and starts
  // nothing.
  expect(ask('#fail timeout')).toEqual(first);
  await clock.advance(10_000);
  expect(told.at(-1)).toMatchObject({ kind: 'failed', error_code: 'timeout', attempt: 1 });

  const second = ask('#fail timeout', { retry: true });
  expect(second).toMatchObject({ turn_id: first.turn_id, attempt: 2, state: 'queued' });
  // Just enough for the first pause of the new attempt. Its numbers start from 0 again, as each
  // attempt counts its own.
  await clock.advance(300);
  expect(told.at(-1)).toMatchObject({ kind: 'started', attempt: 2, seq: 0 });
  expect(turns()).toHaveLength(1);
});

it('is refused with the reasons that clients know', async () => {
  const { state, call, addSession, sideChats, clock } = createAgentBench();
  const { workspace_id = '', session_id } = addSession().session;
  const open = (client_ref: string) => call('session.OpenSideChat', { session_id, client_ref });
  const failure = (code: string, reason: string) =>
    expect.objectContaining({ code, details: { reason } });

  expect(() => open('page')).toThrow(expect.objectContaining({ code: 'ENV_NOT_READY' }));
  environments(state).set(workspace_id, { state: 'running' });
  const { side_chat_id, tool_policy } = open('page');
  expect(tool_policy).toBe('none');
  expect(open('page')).toMatchObject({ side_chat_id });

  const send = (client_msg_id: string) =>
    call('session.SendSideChatMessage', { side_chat_id, client_msg_id, text: 'Hello' });
  send('m1');
  // The first message is still being answered, since no time has passed since it was sent.
  expect(() => send('m2')).toThrow(failure('CONFLICT', 'side_chat_busy'));
  expect(() => sideChats.get(side_chat_id, 'somebody')).toThrow(
    failure('NOT_FOUND', 'side_chat_expired'),
  );
  // Exactly the time that a chat is kept. The limit itself already counts as expired.
  await clock.advance(3_600_000);
  expect(() => send('m3')).toThrow(failure('NOT_FOUND', 'side_chat_expired'));

  // The expired chat no longer counts, so twenty new ones fit and the next is refused.
  for (let page = 0; page < 20; page += 1) open(`page ${page}`);
  expect(() => open('one more')).toThrow(failure('LIMIT_EXCEEDED', 'side_chat_limit'));
});
