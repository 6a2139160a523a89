import { describe, expect, it } from 'vitest';
import { drawFrames, startFakeDesktop } from './fakeDesktopService.ts';
import { parseDesktopMessage, safeDeskUrl } from './frameMessages.ts';

const trouble = (state: string, status?: number) => ({ qd: 'desktop', state, status });

async function openDesk({ connects = true, isDirect = false } = {}) {
  const fake = startFakeDesktop();
  if (isDirect) fake.memory.routes.markDirect('w1');
  const desk = fake.open({ viewOnly: true });
  await fake.scheduler.advance(0);
  const frames = drawFrames(desk);
  if (connects) frames.connect();
  else frames.load();
  return { ...fake, desk, frames, conn: () => desk.store.getState().conn };
}

describe('a frame in trouble', () => {
  it('is loaded again behind the one in view, at growing intervals, and given up after 30 s', async () => {
    const { frames, scheduler, conn } = await openDesk();
    const reloadsAt: number[] = [];
    let count = 1;
    while (conn() !== 'failed') {
      frames.post(trouble('unavailable'));
      await scheduler.advance(500);
      frames.draw();
      const { tickets, live } = frames.view();
      expect(live).toBe(1);
      if (tickets.length > 1 && frames.number() > count) {
        count = frames.number();
        reloadsAt.push(scheduler.now() / 1_000);
      }
    }
    expect(reloadsAt).toEqual([1, 3, 7, 12, 17, 22, 27]);
    expect(scheduler.now()).toBe(30_000);
  });

  it('goes once the new one has connected and been quiet for 3 s', async () => {
    const { frames, scheduler, conn } = await openDesk();
    frames.post(trouble('reauth'));
    await scheduler.advance(0);
    frames.connect();
    await scheduler.advance(2_000);
    expect(frames.view()).toEqual({ tickets: [1, 2], live: 1 });
    frames.post(trouble('unavailable'));
    await scheduler.advance(2_000);
    frames.connect();
    await scheduler.advance(2_999);
    expect([conn(), frames.view().live]).toEqual(['reconnecting', 1]);
    await scheduler.advance(1);
    expect([conn(), frames.view().live]).toEqual(['ok', 2]);
  });

  it('isn’t replaced by the error pages that load while the service is away', async () => {
    const { frames, scheduler, conn } = await openDesk({ isDirect: true });
    frames.post(trouble('unavailable'));
    const reloadsAt: number[] = [];
    while (scheduler.now() < 22_000) {
      const number = frames.number();
      await scheduler.advance(500);
      expect([conn(), frames.view().live]).toEqual(['reconnecting', 1]);
      if (frames.number() === number) continue;
      reloadsAt.push(scheduler.now() / 1_000);
      frames.load();
    }
    expect(reloadsAt).toEqual([1, 6, 13, 21]);
    frames.connect();
    await scheduler.advance(3_000);
    expect(conn()).toBe('ok');
  });

  it('is over even when the new one connects after all hope was given up', async () => {
    const { frames, scheduler, conn } = await openDesk({ isDirect: true });
    frames.post(trouble('unavailable'));
    await scheduler.advance(1_000);
    // A line so slow that the page hasn't even loaded.
    frames.draw();
    await scheduler.advance(29_000);
    expect(conn()).toBe('failed');
    frames.connect();
    await scheduler.advance(3_000);
    expect([conn(), frames.view().tickets]).toEqual(['ok', [1, 1]]);
  });

  it('only loads again when there is no new link', async () => {
    const { frames, scheduler, failures, takeCalls } = await openDesk();
    failures['preview.OpenDesktop'] = [new Error('offline')];
    frames.post(trouble('reauth'));
    await scheduler.advance(1_999);
    expect(frames.view().tickets).toEqual([1]);
    takeCalls();
    await scheduler.advance(1);
    expect(frames.view().tickets).toEqual([1, 1]);
    expect(takeCalls()).toEqual([]);
  });

  it('that never connects gets another link, and is then given up with the likely reason', async () => {
    const { desk, frames, scheduler, conn } = await openDesk({ connects: false });
    // The relay gets 15 s, and its fallback a new frame.
    await scheduler.advance(15_000);
    frames.load();
    await scheduler.advance(10_000);
    expect(conn()).toBe('reconnecting');
    frames.load();
    await scheduler.advance(13_000);
    expect(desk.store.getState()).toMatchObject({ conn: 'limited', isCrowded: true });

    desk.retry();
    await scheduler.advance(0);
    frames.connect();
    expect(desk.store.getState()).toMatchObject({ conn: 'ok', isCrowded: false });
  });

  it('is left alone when there are too many', async () => {
    const { desk, frames, scheduler, conn } = await openDesk();
    frames.post(trouble('limited', 429));
    await scheduler.advance(60_000);
    expect([conn(), frames.view().tickets]).toEqual(['limited', [1]]);
    desk.retry();
    await scheduler.advance(0);
    expect([conn(), frames.view().tickets]).toEqual(['reconnecting', [1, 1]]);
  });

  it('makes room for the new one where there may be no more', async () => {
    const { desk, frames, scheduler } = await openDesk();
    void desk.take();
    await scheduler.advance(0);
    frames.post(trouble('limited', 429));
    await scheduler.advance(0);
    expect(frames.view().tickets).toEqual([2, 3]);
  });
});

describe('messages', () => {
  it('count only from the desk’s own frames and their origin', async () => {
    const { desk, frames, conn } = await openDesk();
    frames.post(trouble('limited'), 1, 'https://elsewhere.example');
    frames.post(trouble('limited'), 99);
    frames.post({ ...trouble('limited'), qd: 'other' });
    expect(conn()).toBe('ok');
    desk.stop();
    frames.post(trouble('limited'), 1);
    expect(conn()).toBe('ok');
  });

  it.each([
    [
      { status: 429, reason: 'too_many' },
      { status: 429, reason: 'too_many' },
    ],
    [{ status: '429', reason: 'Too many' }, {}],
    [{ status: 4.5, reason: 'a'.repeat(65) }, {}],
  ])('are read field by field: %j', (fields, expected) => {
    expect(parseDesktopMessage({ qd: 'desktop', state: 'limited', ...fields })).toEqual({
      state: 'limited',
      ...expected,
    });
  });

  it('never make a frame run a script', () => {
    expect(['javascript:alert(1)', 'data:text/html,x', '/desktop'].map(safeDeskUrl)).toEqual(
      Array(3).fill('about:blank'),
    );
  });
});

it('gets a new link for the next view of the same desk', async () => {
  const { desk, frames } = await openDesk();
  expect(desk.frames.linkUsed()).toBe(true);
  await Promise.all([desk.frames.renew(), desk.frames.renew()]);
  expect(frames.view()).toEqual({ tickets: [2], live: 2 });
  expect(desk.frames.linkUsed()).toBe(false);
});
