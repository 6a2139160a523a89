import { NetworkError, toApiError } from '@qd/core/api/errors.ts';
import { settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import { beforeEach, expect, it, vi } from 'vitest';
import type { HeldThread } from '#app/heldThreads.ts';
import { getHandoffDraft, takeFirstMessage, type PendingNewTask } from '#app/shell/index.ts';
import { setLanguage } from '#kit/text/language.ts';
import type { NewTaskFlowHost, RiskQuestion } from './flowHost.ts';
import { createNewTaskFlow, type NewTaskMessage } from './newTaskFlow.ts';
import type { NewTaskForm } from './newTaskForm.ts';

beforeEach(() => {
  setLanguage('en');
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

const file = (name: string) => ({ file: new File(['x'], name), previewUrl: '' });

let sessionCount = 0;

const question = (isOpen = false): RiskQuestion => ({
  isOpen: () => isOpen,
  markAnswered: () => void (isOpen = false),
});

/** A page around the flow, with what it holds and what it was asked to do. */
function openPage(fields: Partial<NewTaskFlowHost> = {}) {
  const page = {
    tasks: [] as readonly PendingNewTask[],
    /** The one sent last. */
    get pending() {
      return this.tasks.at(-1) ?? null;
    },
    held: null as HeldThread | null,
    paths: [] as string[],
    tokens: [] as (string | undefined)[],
    form: {
      none: true,
      home: '/',
      visit: 'first',
      picked: { harness: 'codex' },
      permission: 'auto',
      ultracode: false,
    } as NewTaskForm,
  };
  const createSession = vi.fn<NewTaskFlowHost['createSession']>(async () => {
    sessionCount += 1;
    return `s${sessionCount}`;
  });
  const host: NewTaskFlowHost = {
    isLocalRun: () => false,
    fullAccessIntro: question(true),
    vmAdminRisk: question(),
    requireVm: () => true,
    plan: { unpaid: false, reload: async () => {} },
    held: {
      get: () => page.held,
      set: (thread) => void (page.held = thread),
      subscribe: () => () => {},
      clear: () => {},
    },
    pending: {
      put(task) {
        const others = page.tasks.filter(({ clientMsgId }) => clientMsgId !== task.clientMsgId);
        page.tasks = [...others, task];
      },
      change({ clientMsgId }, change) {
        page.tasks = page.tasks.flatMap((now) =>
          now.clientMsgId === clientMsgId ? (change(now) ?? []) : now,
        );
      },
    },
    modelChoices: async () => ({ groups: null, fetchedAt: 0 }),
    createSession,
    afterCreate: async () => {},
    discardLocal: async () => null,
    rememberChoice: () => {},
    uploadAttachment: async (_id, { name }) => {
      if (name.startsWith('bad')) throw new Error('No room');
      return { kind: 'attached_file', ref: name };
    },
    loadSessionPage: async () => {},
    pageUncovered: async () => {},
    isInView: ({ home, visit }) => home === page.form.home && visit === page.form.visit,
    tellElsewhere: () => {},
    takeLaterDraft: () => undefined,
    sendFirst: () => {},
    navigate(path, state) {
      page.paths.push(path);
      page.tokens.push(state?.firstToken);
    },
    ...fields,
  };
  const flow = createNewTaskFlow(() => ({ host, form: page.form }));
  const openedId = () => page.paths.at(-1)!.replace('/sessions/', '');

  return {
    page,
    createSession,
    flow,
    keys: () => createSession.mock.calls.map(([, key]) => key),
    start: async (message: NewTaskMessage): Promise<boolean> => {
      const isTaken = flow.start(message);
      await settlePromises();
      return isTaken;
    },
    retry: () => {
      const retried = page.pending!;
      return flow.start({ text: retried.text, staged: retried.staged, retried });
    },
    openedId,
    /** What the session's page will send. */
    firstMessage: () => takeFirstMessage(page.tokens.at(-1), openedId()),
  };
}

it('shows the message at once, and leaves it with its files for the session’s page', async () => {
  const { page, flow, start, firstMessage } = openPage();
  const started = start({ text: 'Hello', staged: [file('a.md')] });
  expect(page.pending).toMatchObject({ text: 'Hello', status: 'sending', home: '/' });
  expect(page.pending?.sessionId).toBeUndefined();
  expect(flow.getState().busy).toBe(true);

  expect(await started).toBe(true);
  const attachments = [{ kind: 'attached_file', ref: 'a.md' }];
  const { clientMsgId } = page.pending!;
  expect(firstMessage()).toMatchObject({ text: 'Hello', attachments, clientMsgId });
});

it.each([
  ['fullAccess', false],
  ['both', true],
])('asks once (%s), and then takes the message out of the composer', async (kind, isAdmin) => {
  const { page, flow, start, keys } = openPage({ vmAdminRisk: question(isAdmin) });
  page.form = { ...page.form, permission: 'full' };
  expect(await start({ text: 'Hello' })).toBe(false);
  expect(flow.getState()).toMatchObject({ ask: { kind }, clearTick: 0 });
  flow.cancelAsk();
  expect(flow.getState().ask).toBeNull();

  await start({ text: 'Hello' });
  flow.confirmAsk();
  await settlePromises();
  expect(flow.getState()).toMatchObject({ ask: null, clearTick: 1 });
  expect(keys()).toHaveLength(1);
});

it('goes on by itself when the cloud server runs', async () => {
  let resume = () => {};
  let isReady = false;
  const { page, flow, start } = openPage({
    requireVm(run) {
      resume = run;
      return isReady;
    },
  });
  expect(await start({ text: 'Hello' })).toBe(false);
  expect(page.pending).toBeNull();
  isReady = true;
  resume();
  expect(page.pending).toMatchObject({ text: 'Hello' });
  expect(flow.getState().clearTick).toBe(1);
});

it('makes one session of a message that is sent again, unless something else is asked for', async () => {
  const { page, createSession, flow, start, retry, keys } = openPage();
  createSession.mockRejectedValue(new NetworkError());
  await start({ text: 'Hello' });
  expect(page.pending).toMatchObject({
    status: 'failed',
    error: expect.stringMatching('Not sent'),
  });
  expect(flow.getState().busy).toBe(false);
  retry();
  await settlePromises();
  page.form = { ...page.form, picked: { harness: 'codex', model: 'gpt' } };
  retry();
  await settlePromises();

  const [first, again, other] = keys();
  expect(again).toBe(first);
  expect(other).not.toBe(first);
  expect(page.pending?.noSession).toBeUndefined();
});

it('tells whoever has gone on that their task didn’t begin: no list shows it', async () => {
  const created = Promise.withResolvers<string>();
  const tellElsewhere = vi.fn();
  const { page, createSession, start } = openPage({ tellElsewhere });
  createSession.mockReturnValueOnce(created.promise);
  await start({ text: 'Hello' });
  page.form = { ...page.form, home: '/new/p1' };
  created.reject(toApiError(400, { code: 'INVALID_ARGUMENT', message: 'No such agent' }));
  await settlePromises();
  expect(page.pending).toMatchObject({ status: 'failed', noSession: true });
  const task = expect.objectContaining({ text: 'Hello' });
  expect(tellElsewhere.mock.calls).toEqual([[expect.stringMatching('^Not sent: '), task]]);
});

it('says that the source can’t be used, and asks anew with the next try', async () => {
  const { page, createSession, flow, start, retry, keys } = openPage();
  const refusal = { code: 'INVALID_ARGUMENT', details: { reason: 'source_unavailable' } } as const;
  createSession.mockRejectedValueOnce(toApiError(400, refusal));
  await start({ text: 'Hello' });
  expect(flow.getState()).toMatchObject({ sourceError: true, busy: false });
  expect(page.pending).toMatchObject({ text: 'Hello', status: 'failed', noSession: true });

  retry();
  await settlePromises();
  expect(flow.getState().sourceError).toBe(false);
  expect(new Set(keys()).size).toBe(2);
});

it('keeps each of two tasks, whatever becomes of the other', async () => {
  const { page, createSession, start } = openPage();
  const late = Promise.withResolvers<string>();
  createSession.mockReturnValueOnce(late.promise);
  await start({ text: 'Old' });
  createSession.mockReturnValueOnce(new Promise(() => {}));
  await start({ text: 'New' });
  late.reject(new NetworkError());
  await settlePromises();
  expect(page.tasks).toMatchObject([
    { text: 'Old', status: 'failed' },
    { text: 'New', status: 'sending' },
  ]);
});

it('holds messages without a plan in one chat, and sends them in order once there is one', async () => {
  const plan = { unpaid: true, reload: vi.fn(async () => {}) };
  const { page, createSession, flow, start, firstMessage } = openPage({ plan });
  const longLine = 'A line that is longer than what has room in a title';
  await start({ text: `${longLine}\nmore` });
  page.form = { ...page.form, home: '/held' };
  await start({ text: '', staged: [file('bad.md')] });
  await start({ text: 'Third', staged: [file('bad.md'), file('b.md')] });
  expect(page.paths).toEqual(['/held']);
  expect(page.held).toMatchObject({ title: longLine.slice(0, 40), unpaid: true });

  // The service may know better than this page.
  plan.unpaid = false;
  const waiting = page.held;
  createSession.mockRejectedValueOnce(toApiError(402, { code: 'PLAN_REQUIRED' }));
  expect([flow.sendHeld(), flow.sendHeld()]).toEqual([true, false]);
  await settlePromises();
  expect(page.held).toEqual(waiting);
  expect([page.pending, plan.reload.mock.calls.length]).toEqual([null, 1]);

  flow.sendHeld();
  await settlePromises();
  expect(page.held).toBeNull();
  expect(firstMessage()).toMatchObject({
    text: `${longLine}\nmore`,
    followUps: [{ text: 'Third', attachments: [{ ref: 'b.md' }] }],
  });
});

it('hands text and files to the session’s composer when they couldn’t be uploaded', async () => {
  const later = { text: 'and this', files: [file('c.md')] };
  const { start, firstMessage, openedId } = openPage({ takeLaterDraft: () => later });
  await start({ text: 'Look', staged: [file('a.md'), file('bad.md')] });
  expect(firstMessage()).toBeNull();
  const draft = getHandoffDraft(openedId());
  expect(draft).toMatchObject({
    text: 'Look\n\nand this',
    notice: expect.stringMatching('attachments failed to upload: No room'),
  });
  expect(draft?.files.map((item) => item.file.name)).toEqual(['a.md', 'bad.md', 'c.md']);
});

it('keeps a message that this computer didn’t take', async () => {
  const failure = new Error('Broken');
  const discardLocal = vi.fn<NewTaskFlowHost['discardLocal']>(async () => null);
  const { page, start, openedId } = openPage({
    isLocalRun: () => true,
    afterCreate: async () => {
      throw failure;
    },
    discardLocal,
  });
  await start({ text: 'Hello' });
  expect(getHandoffDraft(openedId())).toMatchObject({ text: 'Hello', notice: 'Not sent: Broken' });

  discardLocal.mockResolvedValueOnce('Not allowed');
  await start({ text: 'Again' });
  expect(page.paths).toHaveLength(1);
  expect(page.pending).toMatchObject({
    text: 'Again',
    status: 'failed',
    error: 'Not sent: Not allowed',
    noSession: true,
  });
  expect(page.pending?.sessionId).toBeUndefined();
});

it('leaves whoever has gone on where they are, unless the message needs them', async () => {
  const created = Promise.withResolvers<string>();
  const sendFirst = vi.fn<NewTaskFlowHost['sendFirst']>();
  const takeLaterDraft = vi.fn(() => ({ text: 'Another task', files: [] }));
  const { page, flow, start, createSession, openedId } = openPage({ sendFirst, takeLaterDraft });
  createSession.mockReturnValueOnce(created.promise);
  await start({ text: 'Hello' });
  page.form = { ...page.form, home: '/new/p1' };
  created.resolve('away');
  await settlePromises();
  expect(page.paths).toEqual([]);
  expect(sendFirst.mock.calls).toEqual([['away', expect.objectContaining({ text: 'Hello' })]]);
  expect(takeLaterDraft).not.toHaveBeenCalled();
  expect(flow.getState().busy).toBe(false);

  const uploaded = start({ text: 'Look', staged: [file('bad.md')] });
  page.form = { ...page.form, home: '/' };
  await uploaded;
  expect(getHandoffDraft(openedId())).toMatchObject({ text: 'Look' });
});

it('takes the next message of whoever turns back at once, and loses neither', async () => {
  vi.useFakeTimers();
  try {
    const sendFirst = vi.fn<NewTaskFlowHost['sendFirst']>();
    const { flow, page, openedId, createSession } = openPage({ sendFirst });
    const send = async (text: string) => {
      flow.start({ text });
      await vi.advanceTimersByTimeAsync(0);
    };
    await send('One');
    const firstId = openedId();
    expect(flow.getState().busy, 'the session’s page is still being drawn').toBe(true);
    flow.comeBack();
    expect(flow.getState().busy).toBe(false);

    await send('Two');
    // Its page was drawn, and has sent it.
    takeFirstMessage(page.tokens.at(-1), openedId());
    await vi.advanceTimersByTimeAsync(2_000);
    expect(createSession).toHaveBeenCalledTimes(2);
    expect(sendFirst.mock.calls).toEqual([[firstId, expect.objectContaining({ text: 'One' })]]);
  } finally {
    vi.useRealTimers();
  }
});
