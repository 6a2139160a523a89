/*
 * Runs the connection against a fake scheduler and fake sockets: a test moves scheduled time with
 * `advance` and plays the service's part with calls such as `accept`, `send` and `close`. `setUp`
 * builds a separate connection for each test case and fixes the random draw at 0.5, which turns
 * random delays into exact numbers. A typical test opens the connection, lets promises settle so
 * that a socket exists, causes a loss or a wake-up, and then checks the published info, the close
 * code, the sent frames or the metrics.
 */
import { describe, expect, it, vi } from 'vitest';
import { createFakeScheduler, settlePromises } from '../../testing/fakeScheduler.ts';
import { createFakeSockets } from '../../testing/fakeSocket.ts';
import { createConnection, type ConnectionOptions } from './connection.ts';
import type { RealtimeMetric } from './connectionInfo.ts';

const WALL_START_MS = Date.parse('2026-01-01T00:00:00.000Z');

/**
 * Options from the test are spread last, so they replace the defaults whole; a given `runtime`
 * must bring both its socket and its scheduler.
 */
function setUp(options: Partial<ConnectionOptions> = {}) {
  const scheduler = createFakeScheduler();
  const sockets = createFakeSockets();
  const metrics: RealtimeMetric[] = [];
  const onConnected = vi.fn();
  const connection = createConnection(
    {
      runtime: { socket: sockets.factory, scheduler },
      url: 'wss://example.test/v1/ws',
      token: () => 'token',
      deviceId: 'd1',
      clientVersion: 'test/1',
      // The middle of every random range: the wait after a first loss becomes 250 × 0.5 = 125 ms.
      random: () => 0.5,
      computerNow: () => WALL_START_MS + scheduler.now(),
      onMetric: (metric) => metrics.push(metric),
      ...options,
    },
    { onConnected, onFrame: vi.fn() },
  );

  /** Milliseconds until the next attempt. */
  function retryIn(): number | null {
    const { retryAt } = connection.info;
    return retryAt && retryAt - WALL_START_MS - scheduler.now();
  }

  // Even a token that is a plain string is awaited, so the socket exists only once the promises
  // have settled. Without a period from the service the default of 25,000 ms holds.
  async function connect(heartbeatMs?: number): Promise<void> {
    connection.open();
    await settlePromises();
    sockets.latest.accept({ heartbeat_interval_ms: heartbeatMs });
  }

  return { scheduler, sockets, metrics, connection, onConnected, retryIn, connect };
}

describe('connecting', () => {
  it('introduces itself, then reports the handshake once', async () => {
    const { connection, sockets, onConnected, connect } = setUp();
    const statuses: string[] = [];
    connection.onStatusChange((status) => statuses.push(status));

    // Nothing is queued: the refused ping is missing from the sent frames below.
    expect(connection.send({ type: 'ping', data: { t: 0 } })).toBe(false);
    await connect();

    expect(sockets.latest.url).toBe('wss://example.test/v1/ws');
    expect(sockets.latest.sent).toEqual([
      {
        type: 'connect',
        id: 'c1',
        data: { token: 'token', device_id: 'd1', client_version: 'test/1' },
      },
    ]);
    // Fetching the token and shaking hands are one status to the listener.
    expect(statuses).toEqual(['connecting', 'open']);
    expect(onConnected).toHaveBeenCalledOnce();
  });

  it('gives up on a token or a handshake that takes longer than ten seconds', async () => {
    const slow = Promise.withResolvers<string>();
    const token = vi.fn<() => string | Promise<string>>(() => slow.promise);
    const { connection, sockets, scheduler } = setUp({ token });
    connection.open();
    await scheduler.advance(10_000);
    expect(connection.info).toMatchObject({ status: 'reconnecting', lastDrop: 'token' });
    // The wait for this token has already been given up, so its value must not open a socket.
    slow.resolve('late');
    await settlePromises();
    expect(sockets.all).toHaveLength(0);

    token.mockReturnValue('token');
    // No live connection was lost, so the first full step of 1000 applies and not the short wait
    // after a first loss.
    await scheduler.advance(1000);
    // The socket opens but the service never answers the `connect` frame, so the handshake runs
    // out. That is the second failure, hence attempt 2.
    sockets.latest.open();
    await scheduler.advance(10_000);
    expect(sockets.latest.closed).toEqual({ code: 4001, reason: 'handshake timeout' });
    expect(connection.info).toMatchObject({ attempt: 2, lastDrop: 'handshake' });
  });

  it('never uses a token that was asked for before the client was closed', async () => {
    const tokens = [Promise.withResolvers<string>(), Promise.withResolvers<string>()];
    let asked = 0;
    const { connection, sockets } = setUp({ token: () => tokens[asked++]!.promise });
    connection.open();
    connection.close();
    connection.open();
    // The first attempt's token fails while the second attempt is waiting for its own. The phase
    // has moved on, so the failure leaves neither a drop reason nor a retry.
    tokens[0]!.reject(new Error('signed out'));
    await settlePromises();
    expect(connection.info).toMatchObject({ status: 'connecting', lastDrop: null });

    tokens[1]!.resolve('next user');
    await settlePromises();
    sockets.latest.open();
    expect(sockets.all).toHaveLength(1);
    expect(sockets.latest.sent).toMatchObject([{ data: { token: 'next user' } }]);
  });

  it('counts a missing socket facility as a failed attempt', async () => {
    const socket = vi.fn(() => {
      throw new Error('No WebSocket here');
    });
    const scheduler = createFakeScheduler();
    setUp({ runtime: { socket, scheduler } }).connection.open();
    // One call at 0 and one after the step of 1000; a third would come only 2000 ms later.
    await scheduler.advance(1000);
    expect(socket).toHaveBeenCalledTimes(2);
  });
});

describe('reconnecting', () => {
  it.each([
    { visible: true, waits: [1000, 2000, 5000, 10_000, 30_000, 30_000] },
    { visible: false, waits: [1000, 2000, 5000, 10_000, 30_000, 45_000] },
  ])('backs off while attempts fail; visible: $visible', async ({ visible, waits }) => {
    const { connection, sockets, scheduler, retryIn } = setUp();
    connection.setActivity({ visible });
    connection.open();
    await settlePromises();
    for (const waitMs of waits) {
      // Closed before `accept`, so each loss is a failed handshake and the waits start at the
      // first step. At the sixth loss `attempt` is 5 and the steps are used up: the visible client
      // stays at 30,000, the hidden one changes to the slow retry of 45,000.
      sockets.latest.close();
      expect(retryIn()).toBe(waitMs);
      await scheduler.advance(waitMs);
    }
  });

  it('returns at once after one loss, but not to a service that keeps hanging up', async () => {
    const { sockets, scheduler, connection, connect, retryIn, metrics } = setUp();
    await connect();
    // The first loss of a live connection waits 125 but still counts. The next two find `attempt`
    // at 1 and 2 and take the second and third steps, because 2000 ms of connection is too short
    // to clear the count.
    for (const waitMs of [125, 2000, 5000]) {
      await scheduler.advance(2000);
      sockets.latest.close();
      expect(retryIn()).toBe(waitMs);
      await scheduler.advance(waitMs);
      sockets.latest.accept();
    }
    expect(metrics.slice(0, 3)).toEqual([
      { type: 'connected', attempt: 1, elapsedMs: 0 },
      { type: 'dropped', reason: 'closed', connectedMs: 2000 },
      { type: 'connected', attempt: 2, elapsedMs: 125 },
    ]);

    // The last connection now counts as stable, which takes the count from 3 back to 0.
    await scheduler.advance(30_000);
    expect(connection.info.attempt).toBe(0);
  });

  it('waits as long as a restarting service asks, then retries fast without backing off', async () => {
    const { sockets, scheduler, connection, connect, retryIn } = setUp();
    await connect();
    // The close reason sets the wait, and a restart window begins in which failed handshakes are
    // retried fast.
    sockets.latest.close(1012, '{"retry_after_ms":5000}');
    expect([retryIn(), connection.info.attempt]).toEqual([5000, 0]);

    await scheduler.advance(5000);
    sockets.latest.close();
    expect([retryIn(), connection.info.attempt]).toEqual([2500, 0]);

    await scheduler.advance(2500);
    // A second restart inside the window is an ordinary failure: the 5000 it asks for is ignored,
    // and the first step of 1000 applies and is counted.
    sockets.latest.close(1012, '{"retry_after_ms":5000}');
    expect([retryIn(), connection.info.attempt]).toEqual([1000, 1]);

    // Outlasts the restart window, so the next restart gets its own delay again. It gives no
    // reason text, and the draw alone leads to 1500.
    await scheduler.advance(180_000);
    sockets.latest.close(1001);
    expect(retryIn()).toBe(1500);
  });

  it('slows down while offline and takes those failures back when the network returns', async () => {
    const { sockets, scheduler, connection, retryIn } = setUp();
    connection.open();
    await settlePromises();
    sockets.latest.close();
    // Replaces the pending 1000 ms with the offline wait. This is no failure, so the count stays
    // at 1.
    connection.setNetwork('offline');
    expect(connection.info).toMatchObject({ paused: true, attempt: 1 });
    expect(retryIn()).toBe(45_000);

    await scheduler.advance(45_000);
    sockets.latest.close();
    expect(connection.info).toMatchObject({ paused: true, attempt: 2 });

    // One of the two failures was counted offline, so 2 − 1 = 1 is left. The next attempt is
    // spread out over `kickSpreadMs`, half of which is 750, and does not start at once.
    connection.setNetwork('online');
    expect(connection.info).toMatchObject({ paused: false, attempt: 1 });
    expect(retryIn()).toBe(750);
  });

  it('closes itself at the fifth refusal in a row, and at the next one after a retry', async () => {
    const onConnectionError = vi.fn();
    const { sockets, scheduler, connection, connect } = setUp({ onConnectionError });
    const refuse = () => sockets.latest.send({ type: 'error', data: { code: 'STALE_EPOCH' } });
    await connect();
    for (let count = 1; count < 5; count += 1) {
      refuse();
      expect(sockets.latest.closed).toEqual({ code: 4002, reason: 'stale epoch' });
      // Long enough for the longest wait, the fourth one of 10,000, yet short enough for the
      // first: a handshake begun after 125 is 9875 ms old and has not timed out.
      await scheduler.advance(10_000);
      sockets.latest.accept();
    }
    refuse();
    expect(connection.info.status).toBe('closed');
    expect(onConnectionError).toHaveBeenCalledTimes(5);

    // Closing kept the streak at 5, and no connection has been up long enough to clear it. One
    // more refusal makes it 6 and closes the client again.
    connection.retryNow();
    await settlePromises();
    sockets.latest.accept();
    expect(connection.info.status).toBe('open');
    refuse();
    expect(connection.info.status).toBe('closed');
    // Neither a retry nor a timer of the link may outlive the closing.
    expect(scheduler.pendingCount()).toBe(0);
  });
});

describe('heartbeat', () => {
  it('drops a connection that stays silent for a whole period after a ping', async () => {
    const { sockets, scheduler, connect } = setUp();
    await connect(10_000);
    const [socket] = sockets.all;
    await scheduler.advance(10_000);
    // Text that can't be parsed still breaks the silence, which then counts from 10,000: a ping at
    // 20,000 and the drop at 30,000.
    socket!.send('not JSON, but a sign of life');
    await scheduler.advance(19_999);
    expect(socket!.closed).toBeUndefined();
    await scheduler.advance(1);
    expect(socket!.closed).toEqual({ code: 4000, reason: 'heartbeat timeout' });
  });

  it('keeps the period that the service named for later connections', async () => {
    const { sockets, scheduler, connect } = setUp();
    await connect(10_000);
    sockets.latest.close();
    await scheduler.advance(125);
    // A period of 0 is not adopted. The 10,000 from the earlier connection stays in force, so the
    // ping comes then and not after the default 25,000.
    sockets.latest.accept({ heartbeat_interval_ms: 0 });
    await scheduler.advance(10_000);
    expect(sockets.latest.sent.at(-1)).toMatchObject({ type: 'ping' });
  });

  it('answers the service’s ping under its id', async () => {
    const { sockets, connect } = setUp();
    await connect();
    sockets.latest.send({ type: 'ping', id: 's-7' });
    expect(sockets.latest.sent.at(-1)).toEqual({ type: 'pong', id: 's-7', data: { t: 0 } });
  });
});

describe('waking up', () => {
  it.each([
    { reason: 'foreground', network: 'online', waitMs: 0, attempt: 0 },
    { reason: 'network-changed', network: 'online', waitMs: 750, attempt: 3 },
    { reason: 'network-changed', network: 'offline', waitMs: 45_000, attempt: 3 },
    { reason: 'resume', network: 'offline', waitMs: 0, attempt: 0 },
  ] as const)(
    '$reason while waiting and $network',
    async ({ reason, network, waitMs, attempt }) => {
      const { sockets, scheduler, connection, retryIn } = setUp();
      connection.open();
      await settlePromises();
      // Two failed tries and the loss after them leave a wait of 5000 with `attempt` at 3.
      for (const delayMs of [1000, 2000]) {
        sockets.latest.close();
        await scheduler.advance(delayMs);
      }
      sockets.latest.close();
      connection.setNetwork(network);

      // `foreground` resets the count and connects at once, while a changed network keeps the step
      // and waits 750. Offline, the paused wait of 45,000 yields only to a strong reason such as
      // `resume`.
      connection.checkAlive(reason);

      expect(retryIn() ?? 0).toBe(waitMs);
      expect(connection.info.attempt).toBe(attempt);
    },
  );

  it('abandons a handshake that hung through a sleep in which only the wall clock ran', async () => {
    let sleptMs = 0;
    const { sockets, connection } = setUp({ computerNow: () => WALL_START_MS + sleptMs });
    connection.open();
    await settlePromises();
    sleptMs = 2500;
    // Coming to the foreground is no ground for abandoning a handshake, whatever its age.
    connection.checkAlive('foreground');
    expect(sockets.latest.closed).toBeUndefined();

    connection.checkAlive('resume');
    await settlePromises();
    expect(sockets.all).toHaveLength(2);
    expect(sockets.all[0]!.closed).toEqual({ code: 4003, reason: 'wake resume' });
    expect(connection.info).toMatchObject({ status: 'reconnecting', lastDrop: 'handshake' });
  });

  it.each([
    { host: 'down', reason: 'probe timeout' },
    { host: 'up', reason: 'silent socket' },
  ])('replaces a connection that does not answer, the host being $host', async (row) => {
    // The answer decides which close reason is given; the code is 4000 either way.
    const checkHost = async () => row.host === 'up';
    const { sockets, scheduler, connection, connect, metrics } = setUp({ checkHost });
    await connect();
    connection.checkAlive('resume');
    await scheduler.advance(2000);
    expect(sockets.all[0]!.closed).toEqual({ code: 4000, reason: row.reason });

    // The failed probe reset the count, so this is a first loss with its 125 ms, and the return is
    // attempt 2. The reason for the probe is remembered until then and reported as `wake`.
    await scheduler.advance(125);
    sockets.latest.accept();
    expect(metrics.at(-1)).toMatchObject({ type: 'connected', attempt: 2, wake: 'resume' });
  });

  it('gives a connection five seconds when nobody says what woke it', async () => {
    const { sockets, scheduler, connection, connect } = setUp();
    await connect();
    // Without a reason the connection gets a plain deadline, `probeTimeoutMs`, in place of a
    // probe. It strikes long before the heartbeat period of 25,000 would.
    connection.checkAlive();
    await scheduler.advance(5000);
    expect(sockets.latest.closed).toEqual({ code: 4000, reason: 'heartbeat timeout' });
  });
});
