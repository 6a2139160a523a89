import '@qd/web-user/kit/ui/theme/base.css';
import { AppServicesProvider } from '@qd/web-user/app/AppServicesProvider.tsx';
import { createAppServices } from '@qd/web-user/app/createAppServices.ts';
import { definePlatform } from '@qd/web-user/app/platform/definePlatform.ts';
import { createServices } from '@qd/web-user/app/services/createServices.ts';
import { renderCounters } from '@qd/web-user/session/timeline/renderCounters.ts';
import { Timeline } from '@qd/web-user/session/timeline/index.ts';
import { createRoot, type Root } from 'react-dom/client';
import { createSession } from './session.ts';
import { answerText, sessionEvents } from './sessionEvents.ts';
import { afterFrame, endGap, isCovered, layout, movedBy, scroller, textLines } from './view.ts';

const SESSION = 's1';
const PIECE_LENGTH = 64;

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
    return { ms, rows: document.querySelectorAll('.tl-item').length };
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
  async stream(length: number) {
    const text = answerText(1, length);
    // A view that has just opened draws more rows around it, a few with each frame.
    for (let frame = 0; frame < 20; frame += 1) await afterFrame();
    answerCount += 1;
    answer = { id: `answer-${answerCount}`, text };
    const { rowRenders } = { ...renderCounters() };
    const times: number[] = [];
    let gap = 0;
    for (let at = 0; at < text.length; at += PIECE_LENGTH) {
      const start = performance.now();
      session.write(answer.id, text.slice(at, at + PIECE_LENGTH));
      times.push(await untilPainted(start));
      gap = Math.max(gap, endGap());
    }
    return {
      times,
      gap,
      rowRenders: renderCounters().rowRenders - rowRenders,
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
