import { act, fireEvent, render, screen } from '@testing-library/react';
import { useEffect } from 'react';
import { beforeEach, expect, it, vi } from 'vitest';
import { initI18n } from '#kit/text/language.ts';
import type { ErrorNotice } from './errorNotice.ts';
import {
  NoticeProvider,
  usePushNotice,
  type NoticeProviderProps,
  type PushNotice,
} from './NoticeProvider.tsx';
import { NoticeRegion } from './NoticeRegion.tsx';
import { useErrorNotice } from './useErrorNotice.ts';

const BUSY: ErrorNotice = { source: 'send', status: 429, message: 'slow' };
const DOWN: ErrorNotice = { source: 'send', status: 503, message: 'down' };
const OFFLINE: ErrorNotice = { source: 'realtime', code: 'offline', message: 'gone' };

let push: PushNotice = () => undefined;
function Pusher() {
  const pushNotice = usePushNotice();
  useEffect(() => {
    push = pushNotice;
  }, [pushNotice]);
  return null;
}

interface PageProps {
  scope?: string;
  failure?: ErrorNotice | null;
}

function Page({ scope = 'a', failure = null }: PageProps) {
  useErrorNotice(scope, failure, { recover: true });
  return <NoticeRegion scope={scope} />;
}

function open(onAct?: NoticeProviderProps['act']) {
  const page = (props: PageProps = {}) => (
    <NoticeProvider act={onAct}>
      <Pusher />
      <div className="page">
        <Page {...props} />
        <textarea data-kb="composer" />
      </div>
    </NoticeProvider>
  );
  const { rerender } = render(page());
  return { change: (props: PageProps) => rerender(page(props)) };
}

/** Each card by its classes and first words. */
const cards = () =>
  Array.from(document.querySelectorAll('.ce'), (card) => [
    card.className,
    card.querySelector('.ce-t')?.textContent,
    card.querySelector('.ce-h')?.textContent,
  ]);
const click = (name: string) => fireEvent.click(screen.getByRole('button', { name }));
const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

beforeEach(() => {
  initI18n({ initial: 'en' });
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});

it('counts a repeated failure on its card, and runs the latest handler', async () => {
  open();
  const [first, second] = [vi.fn(async () => {}), vi.fn(async () => {})];
  act(() => {
    push('a', DOWN, { retry: first });
    push('a', DOWN, { retry: second });
    push('a', { ...DOWN, rid: 'r3' });
  });
  expect(cards()).toEqual([['ce bump', 'Service unavailable×3', expect.stringContaining('503')]]);
  expect(screen.getByText('×3').title).toBe('Seen 3 times, last just now');
  await wait(120_000);
  expect(screen.getByText('×3').title).toBe('Seen 3 times, last 2 min ago');

  click('Retry');
  expect([first.mock.calls.length, second.mock.calls.length]).toEqual([0, 1]);
});

it('counts a rate limit down and tries again by itself, also under another notice', async () => {
  open();
  const retry = vi.fn(async () => {}).mockRejectedValueOnce(new Error('slow'));
  act(() => {
    push('a', { ...BUSY, retryAfter: 2 }, { retry });
    push('a', DOWN);
  });
  await wait(840);
  click('Dismiss');
  await wait(160);
  expect(cards()).toEqual([['ce warn in', 'Too many requests', 'Retrying in 1s — or retry now.']]);
  await wait(1000);
  expect(cards()).toEqual([
    ['ce warn shake', 'Too many requests×2', 'Retrying in 2s — or retry now.'],
  ]);
  await wait(2000);
  expect(cards()).toEqual([['ce ok', 'Resolved', 'Done — this will close in a moment.']]);
  await wait(1100);
  expect(cards()[0]?.[0]).toBe('ce ok out');
  await wait(160);
  expect(cards()).toEqual([]);
  expect(retry).toHaveBeenCalledTimes(2);
});

it('offers only what somebody can do, and promises no retry without one', () => {
  open();
  const act401 = vi.fn();
  act(() => push('a', BUSY));
  expect(cards()).toEqual([['ce warn in', 'Too many requests', undefined]]);
  expect(screen.queryByRole('button', { name: 'Retry' })).toBeNull();

  act(() => push('a', { status: 401, message: '' }));
  expect(screen.queryByRole('button', { name: 'Sign in' })).toBeNull();
  act(() => push('a', { status: 401, message: '' }, { act: act401 }));
  click('Sign in');
  expect(act401.mock.calls).toEqual([['login']]);
});

it('leads from what money or a sign-in mends to the app’s own place for it', () => {
  const onAct = vi.fn();
  open(onAct);
  act(() => push('a', { status: 402, message: '' }, { retry: vi.fn() }));
  click('Top up');
  act(() => push('a', { status: 402, code: 'PLAN_REQUIRED', message: '' }));
  click('Upgrade');
  expect(onAct.mock.calls).toEqual([['topup'], ['upgrade']]);
});

it('offers the caller’s retry where the app has no such place', () => {
  open();
  const retry = vi.fn(async () => {});
  act(() => push('a', { status: 402, message: '' }, { retry }));
  click('Retry');
  expect(retry).toHaveBeenCalledOnce();
});

it('tries again as soon as the connection is back', async () => {
  open();
  const retry = vi.fn(() => new Promise(() => {}));
  act(() => push('a', OFFLINE, { retry }));
  fireEvent(window, new Event('online'));
  fireEvent(window, new Event('online'));
  expect(retry).toHaveBeenCalledOnce();
  expect(screen.getByRole('button', { name: 'Retrying…', busy: true })).toHaveProperty(
    'disabled',
    true,
  );
});

it('folds several notices into a deck that opens into a list', async () => {
  open();
  act(() => {
    for (const status of [403, 413, 500, 503]) push('a', { status, message: '' });
  });
  expect(cards()).toHaveLength(1);
  expect(document.querySelectorAll('.ce-g')).toHaveLength(2);

  click('3 more, expand');
  expect(screen.getByRole('region', { name: 'Errors' }).textContent).toContain('4 issues');
  expect(cards().map(([, title]) => title)).toEqual([
    'You don’t have access',
    'File too large',
    'Service unavailable',
    'Service unavailable',
  ]);
  expect(document.activeElement?.textContent).toBe('Collapse');
  click('Collapse');
  expect(document.activeElement?.textContent).toBe('+3 more');

  click('3 more, expand');
  for (const count of [3, 2, 1]) {
    const dismiss = screen.getAllByRole('button', { name: 'Dismiss' })[0]!;
    dismiss.focus();
    fireEvent.click(dismiss);
    await wait(160);
    expect(cards()).toHaveLength(count);
    expect(document.activeElement).toBe(screen.getAllByRole('button', { name: 'Dismiss' }).at(-1));
  }
  expect(screen.queryByRole('button', { name: 'Collapse' })).toBeNull();
  click('Dismiss');
  await wait(160);
  expect(document.activeElement).toBe(screen.getByRole('textbox'));
});

it('shows the details that can be copied', () => {
  vi.setSystemTime('2026-03-14T06:02:11.408Z');
  open();
  act(() => push('a', { source: 'send', status: 504, code: '', message: 'late', rid: 'r1' }));
  const toggle = screen.getByRole('button', { name: 'Details', expanded: false });
  fireEvent.click(toggle);
  expect(document.querySelector('pre')?.textContent).toBe(
    'source: send\nstatus: 504\nmessage: late\nrequest_id: r1\ntime: 2026-03-14T06:02:11.408Z',
  );
  screen.getByRole('button', { name: 'Copy details' });
  fireEvent.click(toggle);
  expect(document.querySelector('pre')).toBeNull();
});

it('follows a failure that comes, changes, ends and stays on its page', async () => {
  const { change } = open();
  const titles = () => cards().map(([, title]) => title);
  change({ failure: OFFLINE });
  change({ failure: { ...OFFLINE, rid: 'r2' } });
  expect(titles()).toEqual(['You’re offline']);
  change({ failure: DOWN });
  expect(titles()).toEqual(['Service unavailable']);
  change({ failure: null });
  expect(titles()).toEqual(['Resolved']);
  await wait(1260);
  expect(titles()).toEqual([]);

  change({ failure: DOWN });
  change({ failure: DOWN, scope: 'b' });
  expect(titles()).toEqual(['Service unavailable']);
  change({ scope: 'a' });
  expect(titles()).toEqual([]);
});
