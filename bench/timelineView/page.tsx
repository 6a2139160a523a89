import '@qd/web-user/kit/ui/theme/base.css';
import { splitAnswerChunks } from '@qd/core/domain/agent-text/answerChunks.ts';
import { INITIAL_CONVERSATION } from '@qd/core/domain/conversation/conversation.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { AppServicesProvider } from '@qd/web-user/app/AppServicesProvider.tsx';
import { createAppServices } from '@qd/web-user/app/createAppServices.ts';
import { definePlatform } from '@qd/web-user/app/platform/definePlatform.ts';
import { createServices } from '@qd/web-user/app/services/createServices.ts';
import { registerApprovalKeys } from '@qd/web-user/session/approvals/approvalKeys.ts';
import { ChatMapHost } from '@qd/web-user/session/chat-map/index.ts';
import { createBoard } from '@qd/web-user/session/conversation/board.ts';
import { renderCounters } from '@qd/web-user/session/timeline/renderCounters.ts';
import { Timeline } from '@qd/web-user/session/timeline/index.ts';
import { flushSync } from 'react-dom';
import { createRoot, type Root } from 'react-dom/client';
import { MemoryRouter } from 'react-router';
import { hostileLine } from '../markdown/texts.ts';
import { createSession } from './session.ts';
import { answerText, sessionEvents } from './sessionEvents.ts';
import { afterFrame, endGap, isCovered, layout, movedBy, scroller, textLines } from './view.ts';

const SESSION = 's1';
const PIECE_LENGTH = 64;
const ROWS_OF_5000_TURNS = 90_000;

const app = createAppServices(createServices(), definePlatform());
let session = createSession(app.stores, SESSION);
let root: Root | undefined;
/** The frames since the page began to watch them: how long each stood, and how many had a hole. */
let frames = { ms: [] as number[], empty: 0 };
let isWatching = false;
let writing: ReturnType<typeof setInterval> | undefined;
let answer = { id: '', text: '' };
let answerCount = 0;

/** What the benchmark asks of the page. Times are in milliseconds. */
const api = {
  load(rowCount: number, eventCount = Infinity): void {
    session = createSession(app.stores, SESSION);
    session.load(sessionEvents(SESSION, rowCount).slice(0, eventCount));
  },

  /** Shows the session, and waits until nothing moves any more. */
  async open(sessionId = SESSION) {
    const start = performance.now();
    const element = document.createElement('div');
    element.style.display = 'flex';
    element.style.height = '100%';
    document.body.replaceChildren(element);
    root = createRoot(element);
    root.render(
      <AppServicesProvider value={app}>
        <Timeline sessionId={sessionId} />
      </AppServicesProvider>,
    );

    let seen = '';
    let ms = 0;
    for (let sameFrames = 0; sameFrames < 5;) {
      await afterFrame();
      const now = layout();
      sameFrames = now !== '' && now === seen ? sameFrames + 1 : 0;
      if (sameFrames === 0) ms = performance.now() - start;
      seen = now;
    }
    return { ms, rows: document.querySelectorAll('.tl-item').length, gap: endGap() };
  },

  /** Without the heights of its rows, a session opens as if for the first time. */
  close(forgetSizes = false): void {
    root?.unmount();
    if (forgetSizes) app.stores.rows.setState({ sizeCache: {} });
  },

  async visit(sessionId: string): Promise<void> {
    const visited = createSession(app.stores, sessionId);
    visited.load(sessionEvents(sessionId, 1000));
    await api.open(sessionId);
    api.close();
    visited.drop();
  },

  /** Lets the agent work on, and gives for each event how long the page works until it is painted. */
  async work(count: number): Promise<number[]> {
    session.append('status', { status: 'turn_started' });
    const times: number[] = [];
    for (let at = 0; at < count; at += 1) {
      const start = performance.now();
      const phase = at % 2 === 0 ? 'started' : 'finished';
      session.append('tool', {
        tool_call_id: `work-${at - (at % 2)}`,
        tool: 'Bash',
        phase,
        input: { command: 'npm test' },
        step_id: `work-${Math.floor(at / 6)}`,
      });
      times.push(await untilPainted(start));
    }
    session.append('status', { status: 'turn_stopped' });
    return times;
  },

  /** An answer that goes on by itself, as fast as a fast model. */
  startWriting(): void {
    const text = answerText(3, 100_000);
    let at = 0;
    answerCount += 1;
    answer = { id: `answer-${answerCount}`, text: '' };
    writing = setInterval(() => {
      session.write(answer.id, text.slice(at, at + PIECE_LENGTH));
      at += PIECE_LENGTH;
    }, 50);
  },

  stopWriting(): void {
    clearInterval(writing);
    api.dropAnswer();
  },

  watchFrames(): void {
    isWatching = true;
    frames = { ms: [], empty: 0 };
    let last = performance.now();
    const time = (now: number): void => {
      frames.ms.push(now - last);
      last = now;
      if (isWatching) requestAnimationFrame(time);
    };
    requestAnimationFrame(time);
    const check = async (): Promise<void> => {
      await afterFrame();
      if (!isCovered()) frames.empty += 1;
      if (isWatching) await check();
    };
    void check();
  },

  /** `empty` is the share of frames with a part of the view empty, in percent. */
  stopWatching() {
    isWatching = false;
    const { ms, empty } = frames;
    return {
      longest: Math.max(...ms),
      empty: (100 * empty) / ms.length,
    };
  },

  /** Writes an answer in small pieces, and gives for each how long the page works for it. */
  async stream(kind: 'prose' | 'hostile', length: number) {
    const text = kind === 'prose' ? answerText(1, length) : hostileLine(length);
    answerCount += 1;
    answer = { id: `answer-${answerCount}`, text };
    const before = { ...renderCounters() };
    const times: number[] = [];
    let gap = 0;
    for (let at = 0; at < text.length; at += PIECE_LENGTH) {
      const start = performance.now();
      session.write(answer.id, text.slice(at, at + PIECE_LENGTH));
      times.push(await untilPainted(start));
      gap = Math.max(gap, endGap());
    }
    const after = renderCounters();
    return {
      times,
      gap,
      slots: splitAnswerChunks(text).chunks.length,
      rowRenders: after.rowRenders - before.rowRenders,
      listRenders: after.chatViewRenders - before.chatViewRenders,
    };
  },

  /** Stores the answer, and gives how far the lines in view move. */
  async storeAnswer(): Promise<number> {
    const lines = textLines();
    session.store(answer.id, answer.text);
    await afterFrame();
    return movedBy(lines, textLines());
  },

  /** Ends the answer as if nothing had been written. */
  dropAnswer(): void {
    session.store(answer.id, '');
  },

  /** Reads in the middle of the session while older rows arrive and the last row grows. */
  async readWhileRowsArrive() {
    const rows = session.rows();
    session.show(rows.slice(200));
    await afterFrame();
    scroller().scrollTop = scroller().scrollHeight / 2;
    for (let frame = 0; frame < 10; frame += 1) await afterFrame();

    const lines = textLines();
    session.show(rows);
    await afterFrame();
    const older = movedBy(lines, textLines());
    answerCount += 1;
    answer = { id: `answer-${answerCount}`, text: answerText(2, 5000) };
    session.write(answer.id, answer.text);
    for (let frame = 0; frame < 3; frame += 1) await afterFrame();
    const growing = movedBy(lines, textLines());
    api.dropAnswer();
    return { older, growing };
  },

  /** Lets an agent write beside the map of the open session, and gives the work for each piece. */
  writeBesideMap(count: number): number[] {
    const board = createBoard(app, SESSION);
    const persisted = sessionEvents(SESSION, ROWS_OF_5000_TURNS);
    const maxSeq = persisted.length;
    board.dispatch([{ type: 'hydrate', state: { ...INITIAL_CONVERSATION, persisted, maxSeq } }]);
    const map = createRoot(document.body.appendChild(document.createElement('div')));
    flushSync(() =>
      map.render(
        <AppServicesProvider value={app}>
          <MemoryRouter>
            <ChatMapHost
              session={fakeSession({ session_id: SESSION, state: 'running' })}
              live={board}
              timeline={{ current: null }}
              scrollElement={scroller()}
            />
          </MemoryRouter>
        </AppServicesProvider>,
      ),
    );
    if (!document.querySelector('.cm')) throw new Error('The map doesn’t show.');

    const times = Array.from({ length: count }, () => {
      const start = performance.now();
      const payload = { role: 'assistant', message_id: 'm', delta: true, text: 'And then ' };
      const ev = { type: 'message', payload } as const;
      flushSync(() => board.dispatch([{ type: 'ephemeral', ev }]));
      return performance.now() - start;
    });
    map.unmount();
    return times;
  },

  /** Types into a field while a request waits for a key, and gives the work for each letter. */
  typeBesideRequest(count: number): number {
    const field = document.body.appendChild(document.createElement('textarea'));
    const remove = registerApprovalKeys({
      element: () => document.body,
      isActive: () => true,
      onKey: () => false,
    });
    const start = performance.now();
    for (let at = 0; at < count; at += 1) {
      field.dispatchEvent(new KeyboardEvent('keydown', { key: 'a', code: 'KeyA', bubbles: true }));
    }
    const ms = performance.now() - start;
    remove();
    field.remove();
    return ms / count;
  },

  openFind: () => app.registries.commands.get('timeline.find')?.run(),
};

/** How long the page has worked since then, once its next frame is painted. */
async function untilPainted(startMs: number): Promise<number> {
  // React draws in a microtask of its own.
  await Promise.resolve();
  const scriptMs = performance.now() - startMs;
  return scriptMs + (await afterFrame());
}

declare global {
  var bench: typeof api;
}
globalThis.bench = api;
