import { createStore } from '@qd/core/stores/store.ts';
import { fakeEvent, fakeSession } from '@qd/core/testing/fixtures.ts';
import { INITIAL_CONVERSATION } from '@qd/core/domain/conversation/conversation.ts';
import { act, fireEvent, render, screen } from '@testing-library/react';
import { Profiler, useRef, useState } from 'react';
import { MemoryRouter, useLocation } from 'react-router';
import { beforeEach, expect, it, vi } from 'vitest';
import { page } from 'vitest/browser';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { initI18n } from '#kit/text/language.ts';
import '#kit/ui/theme/base.css';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import type { TimelineHandle } from '../timeline/index.ts';
import type { ConversationFacts } from '../conversation/board.ts';
import { ChatMapHost } from './ChatMapHost.tsx';

const TURNS = 12;
const TURN_PX = 200;
const onRender = vi.fn();
/** The seqs that the transcript was asked to show. */
const jumps: string[] = [];

/** Each turn has 200 pixels. The first two aren't loaded. */
function Page({ width }: { width: number }) {
  const [scroller, setScroller] = useState<HTMLElement | null>(null);
  const { search } = useLocation();
  const timeline = useRef({
    get scrollElement() {
      return document.querySelector('section');
    },
    offsetAtSeq: (seq: number) => seq * TURN_PX,
    keyAtSeq: (seq: number) => (seq > 2 ? `row-${seq}` : undefined),
    scrollToKey(key: string) {
      jumps.push(key);
      return true;
    },
  } as unknown as TimelineHandle);
  return (
    <div style={{ position: 'relative', height: 700 }}>
      <output>{search}</output>
      <section ref={setScroller} style={{ width, height: 600, overflow: 'auto' }}>
        <div style={{ height: TURNS * TURN_PX }} />
      </section>
      <Profiler id="map" onRender={onRender}>
        <ChatMapHost
          session={fakeSession()}
          live={live}
          timeline={timeline}
          scrollElement={scroller}
        />
      </Profiler>
    </div>
  );
}

const conv = {
  ...INITIAL_CONVERSATION,
  persisted: Array.from({ length: TURNS }, (_, index) =>
    fakeEvent(index + 1, 'message', { role: 'user', text: `Question ${index + 1}` }),
  ),
};
const live = createStore({ conv } as Partial<ConversationFacts> as ConversationFacts);

function open(width = 1000) {
  const { app } = startFakeSessionApp();
  return render(
    <MemoryRouter>
      <AppServicesProvider value={app}>
        <Page width={width} />
      </AppServicesProvider>
    </MemoryRouter>,
  );
}
const map = () => screen.queryByRole('navigation', { name: 'Chat map' });
const nextFrame = () => act(async () => new Promise((done) => requestAnimationFrame(() => done())));
const ticks = () => document.querySelector('.cm-ticks')!;
async function pointAt(turn: number): Promise<void> {
  const clientY = ticks().getBoundingClientRect().top + (turn - 0.5) * 10;
  fireEvent.pointerMove(ticks(), { clientY });
  await nextFrame();
}

beforeEach(async () => {
  initI18n({ initial: 'en' });
  localStorage.clear();
  jumps.length = 0;
  await page.viewport(1200, 800);
});

it('shows what a turn was about, and draws nothing but ticks while the pointer stays on it', async () => {
  open();
  await pointAt(5);
  screen.getByText('Question 5');
  onRender.mockClear();
  await pointAt(5.3);
  fireEvent.scroll(document.querySelector('section')!);
  await nextFrame();
  expect(onRender).not.toHaveBeenCalled();
  fireEvent.click(screen.getByText('Question 5'));
  expect(jumps).toEqual(['row-5']);
  expect(screen.queryByText('Question 5')).toBeNull();
});

it('asks the page for a turn that isn’t loaded', async () => {
  open();
  const clientY = ticks().getBoundingClientRect().top + 5;
  fireEvent.click(ticks(), { clientY });
  expect(jumps).toEqual([]);
  screen.getByText('?seq=1');
});

it('leads through the turns by keyboard, from those in view, and keeps bookmarks', async () => {
  const { unmount } = open();
  await nextFrame();
  const button = screen.getByRole('button', { name: /^Chat map, 12 turns/ });
  button.focus();
  fireEvent.click(button);
  const focused = () => document.activeElement?.textContent;
  expect(focused()).toBe('Turn 1: Question 1');
  const seen = ['ArrowDown', 'End', 'ArrowDown', 'Home'].map((key) => {
    fireEvent.keyDown(document.activeElement!, { key });
    return focused();
  });
  expect(seen).toEqual([2, 12, 12, 1].map((n) => `Turn ${n}: Question ${n}`));
  fireEvent.click(screen.getByRole('button', { name: 'Bookmark' }));
  fireEvent.keyDown(document.activeElement!, { key: 'Escape' });
  expect(document.activeElement).toBe(button);

  unmount();
  open();
  fireEvent.click(screen.getByRole('button', { name: /^Chat map/ }));
  screen.getByRole('button', { name: 'Turn 1: Question 1 (bookmarked)' });
});

it('keeps the bookmarks of another window beside its own', async () => {
  open();
  await nextFrame();
  fireEvent.click(screen.getByRole('button', { name: /^Chat map/ }));
  const key = `qd.navmap.marks:${fakeSession().session_id}`;
  fireEvent.click(screen.getByRole('button', { name: 'Bookmark' }));
  const marked = localStorage.getItem(key)!;
  fireEvent.click(screen.getByRole('button', { name: 'Remove bookmark' }));

  localStorage.setItem(key, marked);
  act(() => void window.dispatchEvent(new StorageEvent('storage', { key })));
  screen.getByRole('button', { name: 'Turn 1: Question 1 (bookmarked)' });
  fireEvent.keyDown(document.activeElement!, { key: 'ArrowDown' });
  fireEvent.click(screen.getByRole('button', { name: 'Bookmark' }));
  expect(JSON.parse(localStorage.getItem(key)!)).toHaveLength(2);
});

it('leaves narrow transcripts alone', () => {
  open(800);
  expect(map()).toBeNull();
});
