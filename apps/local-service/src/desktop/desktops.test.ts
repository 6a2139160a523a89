/*
 * Runs the desktop against a real local service, with real screens and WebSocket streams, and
 * checks links, pictures, control and limits through the same calls a client makes. Tests that
 * need the desktop programs are skipped where these are missing. The tests in the first block
 * share one service, so each undoes what it changes. The last two set up their own parts, for the
 * end of an unwatched screen and for a machine without the programs.
 */
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { afterAll, beforeAll, describe, expect, it, onTestFinished, vi } from 'vitest';
import { WebSocket } from 'ws';
import { startLocalService, type LocalService } from '../index.ts';
import { SAMPLE_USER, workspaceOf } from '../people.ts';
import { createTestClient, type TestClient } from '../testing/client.ts';
import { findPrograms } from './screen.ts';

const programs = findPrograms(process.env);
/**
 * Becomes part of the block's title, so a skipped run names what has to be installed.
 */
const needs = 'missing' in programs ? `: skipped, install ${programs.missing.join(', ')}` : '';

describe.skipIf(needs !== '')(`the live desktop${needs}`, () => {
  let service: LocalService;
  let client: TestClient;
  let workspace_id = '';

  beforeAll(async () => {
    service = await startLocalService({ withSamples: true, pace: 0 });
    client = await createTestClient(service);
    workspace_id = workspaceOf(service.state, SAMPLE_USER)!.workspace_id;
  });
  afterAll(() => service.close());

  const status = () => client.call('preview.GetDesktopStatus', { workspace_id });

  /** The stream that a link's page opens. */
  async function look(mode: 'view' | 'control', options: { route?: 'direct' } = {}) {
    const link = await client.call('preview.OpenDesktop', { workspace_id, mode, ...options });
    return { link, ...stream(link.url) };
  }

  // Opens the stream directly with the link's ticket, without loading the page. Replacing the
  // first 'http' turns http into ws and https into wss.
  function stream(url: string) {
    const { origin, searchParams } = new URL(url);
    const address = `${origin.replace('http', 'ws')}/dev/v1/desktop/stream`;
    const socket = new WebSocket(`${address}?ticket=${searchParams.get('ticket')}`);
    onTestFinished(() => socket.terminate());
    // Both listeners are attached right away, before the socket can deliver anything, so a test
    // may await them late and still get the first message and the close reason. A close without a
    // reason gives null.
    return {
      socket,
      greeting: once(socket, 'message').then(([data]) => String(data)),
      /** What the page says to the window around it when the stream ends. */
      farewell: once(socket, 'close').then(([, reason]) => JSON.parse(String(reason) || 'null')),
    };
  }

  it('streams the screen, once for each link', async () => {
    const { link, greeting } = await look('view');
    expect(await greeting).toMatch(/^RFB 003/);
    // The first stream has used the ticket up, so a second one with the same link is turned away.
    expect(await stream(link.url).farewell).toEqual({ qd: 'desktop', state: 'reauth' });
    expect(await status()).toMatchObject({ state: 'ready', running_tasks: 0 });
  });

  it('pictures the browser on the screen as soon as it has drawn', async () => {
    // Until there is a picture the call fails with UPSTREAM_UNAVAILABLE, so it is repeated every
    // 200 ms.
    const picture = await vi.waitFor(
      () => client.call('preview.GetDesktopSnapshot', { workspace_id, w: 480 }),
      { interval: 200 },
    );
    // A PNG file starts with one byte that isn't text, followed by the letters PNG, hence the
    // range from 1 to 4.
    expect(Buffer.from(picture.image_base64, 'base64').toString('latin1', 1, 4)).toBe('PNG');
  });

  it('lets one page at a time have control, and ends the other’s stream at once', async () => {
    // Connected before control is taken, so that the change notice asked for below reaches it.
    const socket = await client.connect();
    onTestFinished(() => socket.close());
    const first = await look('control');
    await first.greeting;
    const second = await look('control');
    expect(await first.farewell).toEqual({ qd: 'desktop', state: 'limited', status: 409 });
    await second.greeting;
    expect(second.link.control_epoch).toBeGreaterThan(first.link.control_epoch);
    expect(await status()).toMatchObject({
      controller: { self: true },
      control_epoch: second.link.control_epoch,
    });
    const told = await socket.frame(({ data }) => data?.type === 'desktop.control_changed');
    // The notice names only the workspace. Who has control comes from the status call.
    expect(told.data.payload).toEqual({ workspace_id });
  });

  it('ends control when it is handed back', async () => {
    const [working] = [...service.state.sessions.values()].filter(
      ({ session }) => session.run_location === 'cloud' && session.state === 'idle',
    );
    // Gives the workspace a running task. It is put back to idle afterwards, because later tests
    // use the same sessions.
    working!.update({ state: 'running' });
    onTestFinished(() => working!.update({ state: 'idle' }));
    const { greeting, farewell } = await look('control');
    await greeting;
    expect((await status()).running_task_list).toEqual([
      { session_id: working!.session.session_id, title: working!.session.title },
    ]);

    await client.call('preview.ReleaseDesktopControl', { workspace_id });
    expect(await farewell).toEqual({ qd: 'desktop', state: 'reauth' });
    expect((await status()).controller).toBeUndefined();
  });

  it('shows three views at most', async () => {
    const views = [await look('view'), await look('view'), await look('view')];
    // All three have to be streaming before the fourth asks, otherwise they might not count yet.
    await Promise.all(views.map(({ greeting }) => greeting));
    const { farewell } = await look('view');
    expect(await farewell).toEqual({ qd: 'desktop', state: 'limited', status: 429 });
  });

  it('loses the relay on demand, but not the direct way', async () => {
    // A link goes through the relay unless it asks for the direct route, so only the first of the
    // two streams below is refused.
    service.switches.set({ brokenRelay: true });
    onTestFinished(() => service.switches.reset());
    expect(await (await look('view')).farewell).toMatchObject({ reason: 'relay_lost' });
    expect(await (await look('view', { route: 'direct' })).greeting).toMatch(/^RFB/);
  });
});

it.skipIf(needs !== '')('ends a screen that nobody has looked at for a minute', async () => {
  // Only intervals are simulated. Starting the screen's programs takes real time, so other timers
  // keep running.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const { createScreens } = await import('./screens.ts');
  let now = 0;
  let isWatched = true;
  const screens = createScreens({
    findPage: () => Promise.resolve('about:blank'),
    isWatched: () => isWatched,
    now: () => now,
    log: (line) => expect.fail(line),
    env: process.env,
  });
  onTestFinished(() => screens.close());
  const { streamFile } = await screens.open('w');

  // Two minutes pass with somebody watching, and the screen stays. Advancing the interval lets the
  // check run with the new time.
  now = 120_000;
  vi.advanceTimersByTime(5_000);
  expect(existsSync(streamFile)).toBe(true);
  isWatched = false;
  // This is 61 seconds after the last check that found a viewer at 120, just over the minute.
  now = 181_000;
  vi.advanceTimersByTime(5_000);
  expect(existsSync(streamFile)).toBe(false);
  expect(screens.find('w')).toBeUndefined();
});

it('says that there is no desktop where its packages are missing', async () => {
  // With an empty PATH none of the desktop's programs can be found.
  vi.stubEnv('PATH', '');
  const lines: string[] = [];
  const service = await startLocalService({ log: (line) => lines.push(line) });
  onTestFinished(() => service.close());
  const client = await createTestClient(service);
  const { workspace_id } = workspaceOf(service.state, SAMPLE_USER)!;

  // Both calls need a desktop and are refused, while the status call further down still answers.
  for (const id of ['preview.OpenDesktop', 'preview.GetDesktopSnapshot'] as const) {
    await expect(client.call(id, { workspace_id, mode: 'view' })).rejects.toMatchObject({
      body: { code: 'ENV_NOT_READY', details: { reason: 'runtime_outdated' } },
    });
  }
  expect(await client.call('preview.GetDesktopStatus', { workspace_id })).toMatchObject({
    state: 'unknown',
  });
  // Exactly one line is logged, however many calls have asked for the desktop.
  expect(lines).toEqual([expect.stringContaining('tigervnc-standalone-server')]);
});
