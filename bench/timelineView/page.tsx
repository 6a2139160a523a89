import '@qd/web-user/kit/ui/theme/base.css';
import { splitAnswerChunks } from '@qd/core/domain/answerChunks.ts';
import { AppServicesProvider } from '@qd/web-user/app/AppServicesProvider.tsx';
import { createAppServices } from '@qd/web-user/app/createAppServices.ts';
import { definePlatform } from '@qd/web-user/app/platform/definePlatform.ts';
import { createServices } from '@qd/web-user/app/services/createServices.ts';
import { renderCounters } from '@qd/web-user/session/timeline/renderCounters.ts';
import { Timeline } from '@qd/web-user/session/timeline/index.ts';
import { createRoot, type Root } from 'react-dom/client';
import { hostileLine } from '../markdown/texts.ts';
import { createSession } from './session.ts';
import { answerText } from './sessionEvents.ts';
import { afterFrame, endGap, isCovered, layout, movedBy, scroller, textLines } from './view.ts';

const SESSION = 's1';
const PIECE_LENGTH = 64;

const app = createAppServices(createServices(), definePlatform());
let session = createSession(app.stores, SESSION);
let root: Root | undefined;
let frames = { all: 0, empty: 0 };
let isWatching = false;
/** What the browser has called long since it was last asked: more than 50 ms. */
let longest = 0;
let answer = { id: '', text: '' };
let answerCount = 0;

/** What the benchmark asks of the page. Times are in milliseconds. */
const api = {
  load(rowCount: number): number {
    session = createSession(app.stores, SESSION);
    session.load(rowCount);
    return session.rows().length;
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
    visited.load(1000);
    await api.open(sessionId);
    api.close();
    visited.drop();
  },

  watchFrames(): void {
    isWatching = true;
    frames = { all: 0, empty: 0 };
    const check = async (): Promise<void> => {
      await afterFrame();
      frames.all += 1;
      frames.empty += isCovered() ? 0 : 1;
      if (isWatching) await check();
    };
    void check();
  },

  /** Gives the share of frames with a part of the view empty, in percent. */
  stopWatching(): number {
    isWatching = false;
    return (100 * frames.empty) / frames.all;
  },

  /** The longest time since the last call for which the page kept a frame waiting; 0 under 50 ms. */
  takeLongest(): number {
    const taken = longest;
    longest = 0;
    return taken;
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
      // React draws in a microtask of its own.
      await Promise.resolve();
      const scriptMs = performance.now() - start;
      times.push(scriptMs + (await afterFrame()));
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

  openFind: () => app.registries.commands.get('timeline.find')?.run(),
};

new PerformanceObserver((list) => {
  for (const { duration } of list.getEntries()) longest = Math.max(longest, duration);
}).observe({ type: 'long-animation-frame' });

declare global {
  var bench: typeof api;
}
globalThis.bench = api;
