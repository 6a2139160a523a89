/*
 * Runs `createUpdates` under fake timers against a hand-made updater, feed and version policy.
 * `startUpdates` builds one such world for a test, and the test then changes fields of `world` to
 * make the feed, the downloads or the settings behave differently. Two recordings carry the
 * results: the statuses emitted, and the names of the calls made to the outside. `take` empties
 * both, so an expectation covers just what has happened since the last one. The later tests add a
 * system that must accept a package, and give its answers by hand.
 */
import type { UpdateStatus } from '@qd/core/ipc/records.ts';
import { createEmitter } from '@qd/shell/emitter.ts';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { setMainLang } from '../i18n.ts';
import { type BackoffStore, memoryBackoffStore } from './update-backoff.ts';
import type { FoundUpdate, UpdaterEvents } from './updater.ts';
import { createUpdates, type UpdatesOptions } from './updates.ts';

const MINUTE_MS = 60_000;

// The fake timers replace `Date` too, so the default clock of `createUpdates` moves along with
// `advanceTimersByTimeAsync`.
beforeEach(() => {
  vi.useFakeTimers();
  setMainLang('en');
});
afterEach(() => setMainLang('zh'));

/**
 * Mostly read at the moment of a call, so a changed field counts from the next call on. `backoff`
 * is the exception: it is handed over once, so change its content and not the field.
 */
interface World {
  /** What the feed offers. An error: it can't be read. */
  feed: string | null | Error;
  /** Of the package that the feed has. */
  sha512: string;
  download: () => Promise<void>;
  auto: { check: boolean; download: boolean };
  minimum: string | Error;
  mayInstall: boolean;
  backoff: BackoffStore;
}

function startUpdates(own: Partial<World> = {}, native?: UpdatesOptions['native']) {
  const world: World = {
    feed: '1.3.0',
    sha512: 'a',
    download: async () => {},
    auto: { check: true, download: false },
    minimum: '1.0.0',
    mayInstall: true,
    backoff: memoryBackoffStore(),
    ...own,
  };
  const events = createEmitter<UpdaterEvents>();
  const statuses: UpdateStatus[] = [];
  const calls: string[] = [];
  // `world` itself serves as the one file, because it has a `sha512`. A new value there offers
  // another package under the same version.
  const found = (): FoundUpdate | null =>
    typeof world.feed === 'string' ? { version: world.feed, files: [world] } : null;
  const updates = createUpdates({
    updater: {
      on: events.on,
      async check() {
        calls.push('check');
        events.emit('checking');
        await Promise.resolve();
        if (world.feed instanceof Error) throw world.feed;
        const update = found();
        if (update) events.emit('found', update);
        else events.emit('nothing-newer');
      },
      async download() {
        calls.push('download');
        // Read before the wait, so a feed changed during the download doesn't change which version
        // arrives.
        const version = found()?.version ?? '';
        await world.download();
        // Shows up as 60 percent without a speed: the percentage gets rounded, and a speed of 0 is
        // left out of the status.
        events.emit('progress', { percent: 59.6, bytesPerSecond: 0 });
        events.emit('downloaded', { version });
      },
      quitAndInstall: () => calls.push('quit'),
      cancelRestart: () => calls.push('stay'),
    },
    currentVersion: '1.2.0',
    emit: (status) => statuses.push(status),
    log: () => {},
    auto: () => world.auto,
    beforeInstall: () => world.mayInstall,
    onInstallFailed: () => calls.push('show window'),
    async versionPolicy() {
      calls.push('policy');
      if (world.minimum instanceof Error) throw world.minimum;
      return { min_version: world.minimum };
    },
    backoff: world.backoff,
    native,
  });
  const take = (): [UpdateStatus[], string[]] => [statuses.splice(0), calls.splice(0)];
  return { updates, world, events, take };
}

/**
 * Lets pending promise callbacks run without moving the clock. An automatic download starts in a
 * microtask after the check, so it needs this before its outcome can be expected.
 */
const settle = () => vi.advanceTimersByTimeAsync(0);
const downloadError = {
  state: 'error',
  during: 'download',
  message: 'Couldn’t download the update. Try again later.',
};

it('finds, downloads and installs by itself what the user allows', async () => {
  const { updates, take } = startUpdates({ auto: { check: true, download: true } });
  await updates.scheduledCheck();
  await settle();
  const version = '1.3.0';
  expect(take()).toEqual([
    [
      { state: 'checking' },
      { state: 'available', version },
      { state: 'downloading', version, percent: 0 },
      { state: 'downloading', version, percent: 60 },
      { state: 'downloaded', version },
    ],
    ['policy', 'check', 'download'],
  ]);
  // With the package here, even the user's check just returns the status. The next `take` would
  // otherwise show a second `check`.
  expect(await updates.check()).toEqual({ state: 'downloaded', version });

  updates.install();
  expect(take()).toEqual([[{ state: 'downloaded', version, restart: 'restarting' }], ['quit']]);
});

it('asks the feed no oftener than once a minute, unless the user does', async () => {
  const { updates, take, world } = startUpdates({ feed: null });
  await updates.scheduledCheck();
  await vi.advanceTimersByTimeAsync(MINUTE_MS / 2);
  expect(await updates.scheduledCheck()).toEqual({ state: 'not-available' });
  expect(take()[1]).toEqual(['policy', 'check']);
  // Half a minute after the first check, the scheduled one gets the old status. The user's first
  // check starts a run and the second joins it, hence one `policy` and one `check` for three
  // calls.
  await Promise.all([updates.scheduledCheck(), updates.check(), updates.check()]);
  expect(take()[1]).toEqual(['policy', 'check']);
  await expect(updates.download()).rejects.toThrow('No update to download.');

  // The user has set the clock right.
  vi.setSystemTime(Date.now() - 60 * MINUTE_MS);
  // The last check now lies in the future. It must not count as recent, or the scheduled checks
  // would stop until the clock had caught up.
  await updates.scheduledCheck();
  expect(take()[1]).toEqual(['policy', 'check']);

  world.auto = { check: false, download: false };
  // Ten minutes are well past the one-minute limit, so only the setting can be what holds this
  // check back.
  await vi.advanceTimersByTimeAsync(10 * MINUTE_MS);
  await updates.scheduledCheck();
  expect(take()[1]).toEqual([]);
});

it.each([
  { feed: '1.3.0', state: 'required', why: 'it reaches the minimum' },
  { feed: '1.2.5', state: 'available', why: 'it would still be too old' },
])('shows $feed as $state: $why', async ({ feed, state }) => {
  // The running 1.2.0 is below the minimum 1.3.0 in both cases. What differs is whether the offer
  // gets there.
  const { updates, world } = startUpdates({ feed, minimum: '1.3.0' });
  expect(await updates.check()).toEqual({ state, version: feed });
  // A policy that can't be read leaves the last minimum in force, so the second check ends in the
  // same state.
  world.minimum = new Error('offline');
  expect(await updates.check()).toEqual({ state, version: feed });
});

it('tells of a feed that can’t be read, and reads it again at the next check', async () => {
  const { updates, world } = startUpdates({ feed: new Error('offline') });
  expect(await updates.scheduledCheck()).toMatchObject({ state: 'error', during: 'check' });
  world.feed = '1.3.0';
  // No time has passed since the first check: a failure lifts the one-minute limit.
  expect(await updates.scheduledCheck()).toEqual({ state: 'available', version: '1.3.0' });
});

it('rests longer after each failure of a package, but not for the user or for another one', async () => {
  const { updates, world, take } = startUpdates({
    auto: { check: true, download: true },
    download: () => Promise.reject(new Error('cut off')),
  });
  /** The minutes after which the clock's checks have tried to download. */
  const tries: number[] = [];
  // Checks come every five minutes, so the rests are only known to that grain: the first ends
  // after minute 5 and by minute 10, the second lasts more than 25 minutes and at most 30, and the
  // third is still on at minute 60.
  for (let minute = 0; minute <= 60; minute += 5) {
    await updates.scheduledCheck();
    await settle();
    if (take()[1].includes('download')) tries.push(minute);
    await vi.advanceTimersByTimeAsync(5 * MINUTE_MS);
  }
  expect(tries).toEqual([0, 10, 40]);
  expect(updates.status()).toEqual(downloadError);

  await expect(updates.download()).rejects.toThrow(downloadError.message);
  // The user's retry ignores the rest. It starts from an error, so it reads the feed again before
  // it fetches.
  expect(take()[1]).toEqual(['check', 'download']);
  // Another hash makes it another package: the failures of the old one are dropped, and the
  // scheduled check may download at once.
  world.sha512 = 'b';
  world.download = async () => {};
  await updates.scheduledCheck();
  await settle();
  expect(updates.status()).toEqual({ state: 'downloaded', version: '1.3.0' });
  expect(world.backoff.get()).toBeNull();
});

it('retries a download whose update the feed has taken back by showing that', async () => {
  const { updates, world } = startUpdates({ download: () => Promise.reject(new Error('404')) });
  await updates.check();
  await expect(updates.download()).rejects.toThrow(downloadError.message);
  world.feed = null;
  // Resolves, unlike the attempt before it: nothing is left to fetch, and the status says so.
  await updates.download();
  expect(updates.status()).toEqual({ state: 'not-available' });
});

it('waits with the restart for the tasks on this computer, until the user calls it off', async () => {
  const { updates, world, take } = startUpdates({ mayInstall: false });
  await updates.check();
  expect(() => updates.install()).toThrow('The update hasn’t finished downloading.');
  await updates.download();
  take();
  const version = '1.3.0';
  updates.waitingForTasks(['s1']);
  updates.install();
  updates.waitingForTasks(['s1', 's2']);
  expect(updates.installPending()).toBe(true);
  updates.cancelPendingInstall();
  expect(updates.installPending()).toBe(false);
  // One waiting status comes out, with the tasks reported after `install`. The list reported
  // before it causes none, and calling the restart off leads back to plain `downloaded` without
  // any `quit`.
  const waiting = { state: 'downloaded', version, restart: 'waiting', waitingFor: ['s1', 's2'] };
  expect(take()).toEqual([[waiting, { state: 'downloaded', version }], []]);

  world.mayInstall = true;
  updates.install();
  expect(take()[1]).toEqual(['quit']);
});

it('comes back when the app hasn’t ended half a minute later, and lets the user retry', async () => {
  const { updates, take } = startUpdates();
  await updates.check();
  await updates.download();
  updates.install();
  take();
  await vi.advanceTimersByTimeAsync(30_000);
  const failed = { state: 'error', during: 'install' };
  // `stay` comes before the window: the updater first learns that the restart is off.
  expect(take()).toEqual([[expect.objectContaining(failed)], ['stay', 'show window']]);
  // A check must not cover up the failed restart, since the package is still there to be
  // installed.
  expect(await updates.check()).toMatchObject(failed);
  // Goes straight from the error to another quit, with no new download.
  updates.install();
  expect(take()[1]).toEqual(['quit']);
});

/** The system's part, as macOS has it. */
function startWithNative(own: Partial<World> = {}) {
  // Empty until the listeners are registered, which replaces these properties. Call them through
  // `system`, so that the current ones are reached.
  const system = { ready: () => {}, notAvailable: () => {} };
  const started = startUpdates(own, {
    onReady: (listener) => void (system.ready = listener),
    onNotAvailable: (listener) => void (system.notAvailable = listener),
    abandon() {},
    manualDownloadUrl: (version) => `https://u.test/${version}.dmg`,
  });
  return { ...started, system };
}

const prepareError = {
  state: 'error',
  during: 'prepare',
  message: 'Couldn’t prepare the update',
  downloadUrl: 'https://u.test/1.3.0.dmg',
};

it('has an update ready only once the system has taken it', async () => {
  const { updates, system } = startWithNative();
  await updates.check();
  const download = updates.download();
  // Left over from an earlier one.
  system.ready();
  await download;
  // The download is done, but the state stays at 100 percent until the system answers. The early
  // `ready` hasn't counted.
  expect(updates.status()).toEqual({ state: 'downloading', version: '1.3.0', percent: 100 });
  system.ready();
  expect(updates.status()).toEqual({ state: 'downloaded', version: '1.3.0' });
});

it('gives up on a system that says nothing, and hears of the old download no more', async () => {
  const { updates, events, world } = startWithNative();
  await updates.check();
  // The updater hands the package over and waits for an answer.
  const handOver = Promise.withResolvers<void>();
  // Reports the package but doesn't resolve, so the download is still open when the wait for the
  // system runs out.
  world.download = () => {
    events.emit('downloaded', { version: '1.3.0' });
    return handOver.promise;
  };
  const download = updates.download();
  await vi.advanceTimersByTimeAsync(3 * MINUTE_MS);
  expect(updates.status()).toEqual(prepareError);
  // The abandoned download now fails. That must neither reject `download` nor replace the error
  // already shown.
  handOver.reject(new Error('abandoned'));
  await download;
  expect(updates.status()).toEqual(prepareError);
  // Counted once: the late rejection adds no second failure.
  expect(world.backoff.get()).toMatchObject({ failures: 1, prepare: true });
});

it('shows the system’s refusal after a restart too, until the feed has another package', async () => {
  const first = startWithNative();
  await first.updates.check();
  await first.updates.download();
  first.system.notAvailable();
  expect(first.updates.status()).toEqual(prepareError);

  const auto = { check: true, download: true };
  const { backoff } = first.world;
  // A second instance with the same `backoff` plays the restarted app. Nothing else is carried
  // over from the first.
  const { updates, world, take } = startWithNative({ backoff, auto });
  await updates.scheduledCheck();
  await settle();
  expect(updates.status()).toEqual(prepareError);
  // The feed is read, but `download` is absent although the settings allow it: the stored refusal
  // still holds for this package.
  expect(take()[1]).toEqual(['policy', 'check']);

  // Half an hour later the package may be tried again, and fails again: now it rests longer.
  await vi.advanceTimersByTimeAsync(30 * MINUTE_MS);
  await updates.scheduledCheck();
  await vi.advanceTimersByTimeAsync(3 * MINUTE_MS);
  expect(updates.status()).toEqual(prepareError);
  expect(backoff.get()).toMatchObject({ failures: 2 });
  take();

  await vi.advanceTimersByTimeAsync(29 * MINUTE_MS);
  await updates.scheduledCheck();
  // One minute short of the half hour, so not even the feed is read.
  expect(take()[1]).toEqual([]);
  backoff.set({ ...backoff.get()!, failures: 4 });
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  await updates.scheduledCheck();
  // After four failures the half hour alone no longer brings a new attempt. The feed is read
  // quietly, without any status, and still has the same package.
  expect(take()).toEqual([[], ['check']]);
  world.sha512 = 'b';
  await updates.scheduledCheck();
  await settle();
  // The first `check` is the quiet look that discovers the new package, the second belongs to the
  // retry that follows, which reads the feed again before fetching.
  expect(take()[1]).toEqual(['check', 'check', 'download']);
});
