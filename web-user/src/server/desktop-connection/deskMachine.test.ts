import { ApiError } from '@qd/core/api/errors.ts';
import { describe, expect, it } from 'vitest';
import { serverTexts as texts } from '../serverTexts.ts';
import { afterOpenFailure } from './deskDecisions.ts';
import type { DeskMachine } from './deskMachine.ts';
import { createDeskMemory } from './deskMemory.ts';
import { drawFrames, startFakeDesktop } from './fakeDesktopService.ts';

const notReady = (reason: string) =>
  new ApiError('ENV_NOT_READY', '', 409, { code: 'ENV_NOT_READY', details: { reason } });
const connectionOf = (desk: DeskMachine) => desk.store.getState().connection;
const hasControl = (desk: DeskMachine) => {
  const connection = connectionOf(desk);
  return connection.phase === 'on' && connection.ctl !== undefined;
};

async function openDesk(options = {}) {
  const fake = startFakeDesktop();
  const desk = fake.open(options);
  await fake.scheduler.advance(0);
  const frames = drawFrames(desk);
  frames.connect();
  fake.takeCalls();
  return { ...fake, desk, frames };
}

/** Lets the answers of an operation wait until the returned function is called. */
function hold(gates: Record<string, Promise<void>>, operation: string): () => void {
  const { promise, resolve } = Promise.withResolvers<void>();
  gates[operation] = promise;
  return resolve;
}

describe('opening', () => {
  it.each([
    { why: 'takes control when nobody has it', asks: ['Status', 'OpenDesktop control'] },
    {
      why: 'watches while somebody else has control',
      taken: true,
      asks: ['Status', 'OpenDesktop view'],
    },
    {
      why: 'takes up the control that this page has',
      taken: true,
      ownEpoch: 1,
      asks: ['Status', 'OpenDesktop control'],
    },
    { why: 'only watches on a phone', isWide: () => false, asks: ['OpenDesktop view'] },
    { why: 'only watches when it is to', viewOnly: true, asks: ['OpenDesktop view'] },
    {
      why: 'keeps watching when this page had control that is over',
      viewOnly: true,
      ownEpoch: 1,
      asks: ['Status', 'OpenDesktop view'],
    },
  ])('$why', async ({ taken, ownEpoch, asks, why: _why, ...options }) => {
    const fake = startFakeDesktop();
    if (taken) fake.takeOver();
    if (ownEpoch) fake.memory.epochs.set('w1', ownEpoch);
    const desk = fake.open(options);
    await fake.scheduler.advance(0);
    expect(fake.takeCalls().slice(0, asks.length)).toEqual(asks);
    expect(hasControl(desk)).toBe(asks.includes('OpenDesktop control'));
  });

  const upstream = (retryAfter?: number) =>
    new ApiError('UPSTREAM_UNAVAILABLE', '', 503, undefined, retryAfter);
  const refused = (code: string) => new ApiError(code, '', 402);
  it.each([
    { why: 'a long pause', error: upstream(120), retryMs: 30_000, starting: true },
    { why: 'no pause', error: upstream(), retryMs: 3_000, starting: true },
    { why: 'too many tries', error: upstream(), tries: { attempt: 20 }, phase: 'error' },
    { why: 'not ready', error: notReady('desktop_not_ready'), retryMs: 4_000, notReady: true },
    {
      why: 'not ready for two minutes',
      error: notReady('desktop_not_ready'),
      tries: { attempt: 30, notReady: 30 },
      timedOut: true,
    },
    { why: 'failed', error: notReady('desktop_failed'), failed: true },
    { why: 'an old server', error: notReady('runtime_outdated'), phase: 'unsupported' },
    { why: 'no traffic left', error: refused('LIMIT_EXCEEDED'), text: texts.trafficUsedUp },
    { why: 'no plan', error: refused('PLAN_REQUIRED'), text: texts.noPlan },
    { why: 'a stopped server', error: notReady('stopped'), text: texts.serverNotReady },
  ])('tells what $why means', ({ why: _why, error, tries, retryMs, text, ...expected }) => {
    const after = afterOpenFailure(error, { attempt: 0, notReady: 0, ...tries });
    expect(after.retryMs).toBe(retryMs);
    expect(after.connection).toMatchObject({ ...expected, ...(text && { error: text }) });
  });

  it('connects as soon as the desktop is there', async () => {
    const fake = startFakeDesktop();
    fake.failures['preview.OpenDesktop'] = [
      notReady('desktop_not_ready'),
      new ApiError('UPSTREAM_UNAVAILABLE', '', 503, undefined, 10),
    ];
    const desk = fake.open({ viewOnly: true });
    await fake.scheduler.advance(0);
    expect(connectionOf(desk)).toMatchObject({ notReady: true });
    await fake.scheduler.advance(13_999);
    expect(connectionOf(desk)).toMatchObject({ phase: 'connecting', starting: true });
    await fake.scheduler.advance(1);
    expect(connectionOf(desk).phase).toBe('on');
  });
});

describe('control', () => {
  it('is free for the next window once the page has gone, and comes back with a reload', async () => {
    const { desk, takeCalls, scheduler, memory, open } = await openDesk({ viewOnly: true });
    void desk.take();
    await scheduler.advance(0);
    takeCalls();
    desk.leavePage();
    expect(takeCalls()).toEqual(['ReleaseDesktopControl']);

    const loadedAgain = { ...memory, epochs: new Map(memory.epochs) };
    const again = open({ viewOnly: true, memory: loadedAgain });
    await scheduler.advance(0);
    expect(hasControl(again)).toBe(true);
    again.leavePage();
    const other = open({ memory: createDeskMemory() });
    await scheduler.advance(0);
    expect(hasControl(other)).toBe(true);
  });

  it('changes hands without a blank moment', async () => {
    const { desk, frames, scheduler } = await openDesk({ viewOnly: true });
    void desk.take();
    await scheduler.advance(0);
    expect(hasControl(desk)).toBe(true);
    expect(frames.view()).toEqual({ tickets: [1, 2], live: 1 });
    frames.connect();
    expect(frames.view()).toEqual({ tickets: [1, 2], live: 2 });
    await scheduler.advance(300);
    expect(frames.view()).toEqual({ tickets: [2], live: 2 });

    void desk.release();
    // The service ends the stream of what was given back. Nobody needs to hear of it.
    frames.post({ qd: 'desktop', state: 'unavailable' });
    expect(desk.store.getState().conn).toBe('ok');
    await scheduler.advance(0);
    expect(hasControl(desk)).toBe(false);
    expect(frames.view()).toEqual({ tickets: [2, 3], live: 2 });
  });

  it('shows at once, before the service tells of it', async () => {
    const { desk, scheduler, gates } = await openDesk({ viewOnly: true });
    hold(gates, 'preview.GetDesktopStatus');
    void desk.take();
    await scheduler.advance(0);
    const status = { control_epoch: 1, controller: { self: true } };
    expect(connectionOf(desk)).toMatchObject({ ctl: { epoch: 1 }, status });
  });

  it('that another window takes ends here, with a word on it', async () => {
    const { desk, frames, scheduler, takeOver, tellControl, takeCalls } = await openDesk();
    takeOver();
    tellControl();
    await scheduler.advance(0);
    expect(hasControl(desk)).toBe(false);
    expect(desk.store.getState().notice).toBe(texts.takenElsewhere);
    expect(frames.view()).toEqual({ tickets: [1, 2], live: 1 });
    await scheduler.advance(8_000);
    expect(desk.store.getState().notice).toBeUndefined();

    takeCalls();
    desk.stop();
    await scheduler.advance(0);
    expect(takeCalls()).not.toContain('ReleaseDesktopControl');
  });

  it.each(['before', 'after'])(
    'is not lost to the renewal of its own link when the status was asked for %s it',
    async (when) => {
      const { desk, frames, scheduler, gates, tellControl } = await openDesk();
      const answerStatus = hold(gates, 'preview.GetDesktopStatus');
      if (when === 'before') tellControl();
      await scheduler.advance(0);
      delete gates['preview.GetDesktopStatus'];
      const answerLink = hold(gates, 'preview.OpenDesktop');
      frames.post({ qd: 'desktop', state: 'reauth' });
      await scheduler.advance(0);
      // The service shows the new grant already.
      if (when === 'after') tellControl();
      answerStatus();
      await scheduler.advance(100);
      answerLink();
      await scheduler.advance(0);
      expect(hasControl(desk)).toBe(true);
      expect(desk.store.getState().notice).toBeUndefined();
    },
  );

  it('goes back when the view closes, unless another window has it by now', async () => {
    const own = await openDesk();
    own.desk.stop();
    await own.scheduler.advance(0);
    expect(own.status.controller).toBeUndefined();

    const taken = await openDesk();
    taken.takeOver();
    taken.desk.stop();
    await taken.scheduler.advance(0);
    expect(taken.status.controller).toEqual({ self: true });
  });

  it('that arrives after the view has closed goes back, and the next view gets it', async () => {
    const fake = startFakeDesktop();
    const answer = hold(fake.gates, 'preview.OpenDesktop');
    const closed = fake.open();
    await fake.scheduler.advance(0);
    closed.stop();
    const next = fake.open();
    await fake.scheduler.advance(0);
    answer();
    await fake.scheduler.advance(0);
    expect(hasControl(next)).toBe(true);
    expect(fake.status).toMatchObject({ control_epoch: 2, controller: { self: true } });
  });

  it('of another window is forgotten once that one is done', async () => {
    const fake = startFakeDesktop();
    fake.takeOver();
    const desk = fake.open();
    await fake.scheduler.advance(0);
    expect(connectionOf(desk)).toMatchObject({ otherControl: true });
    delete fake.status.controller;
    fake.tellControl();
    await fake.scheduler.advance(0);
    expect(connectionOf(desk)).toMatchObject({ otherControl: false });
  });

  it('stays when it can’t be handed back', async () => {
    const { desk, scheduler, failures } = await openDesk();
    failures['preview.ReleaseDesktopControl'] = [new Error('offline')];
    void desk.release();
    await scheduler.advance(0);
    expect(hasControl(desk)).toBe(true);
    expect(desk.store.getState().notice?.en).toBe('Couldn’t hand back: offline');
  });

  it('comes by itself once the desktop is ready', async () => {
    const { desk, scheduler, failures } = await openDesk({ viewOnly: true });
    failures['preview.OpenDesktop'] = [notReady('desktop_not_ready')];
    void desk.take();
    await scheduler.advance(3_999);
    expect(desk.store.getState().notice).toBe(texts.takingWhenReady);
    await scheduler.advance(1);
    expect(hasControl(desk)).toBe(true);
  });
});

describe('a live desktop', () => {
  it('may be down for a moment', async () => {
    const { desk, scheduler, status } = await openDesk({ viewOnly: true });
    status.state = 'stopped';
    await scheduler.advance(35_000);
    status.state = 'ready';
    await scheduler.advance(60_000);
    expect(connectionOf(desk)).toMatchObject({ phase: 'on', preparing: false });
  });

  it('that failed can be connected to again once it is back', async () => {
    const { desk, scheduler, status } = await openDesk({ viewOnly: true });
    status.state = 'failed';
    await scheduler.advance(40_000);
    expect(connectionOf(desk)).toMatchObject({ phase: 'error', failed: true });
    status.state = 'ready';
    await scheduler.advance(5_000);
    expect(connectionOf(desk)).toEqual({ phase: 'error', error: texts.desktopBack });
  });

  it('is reached directly after the relay has failed', async () => {
    const { desk, frames, scheduler, takeCalls } = await openDesk();
    frames.post({ qd: 'desktop', state: 'unavailable', reason: 'relay_lost' });
    await scheduler.advance(0);
    expect(takeCalls()).toContain('OpenDesktop control');
    expect(connectionOf(desk)).toMatchObject({ phase: 'on', link: { route: 'direct' } });
    expect(hasControl(desk)).toBe(true);
  });

  it('leaves no timer behind', async () => {
    const { desk, scheduler } = await openDesk();
    desk.stop();
    await scheduler.advance(0);
    expect(scheduler.pendingCount()).toBe(0);
  });
});
