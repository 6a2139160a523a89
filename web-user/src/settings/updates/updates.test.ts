/*
 * Checks the version comparison, the update controller and the sentence for a waiting restart.
 * Most controller tests go through `start`, which builds a controller on fake updates, a fake
 * platform and a fake scheduler, and collects notices in `said`. A test then pushes statuses as
 * the updater would, or replaces `check`, `install` or `localTasks` on the fake, and compares
 * state and notices. The running version in these tests is 0.1.12, so 0.1.13 stands for a newer
 * one.
 */
import type { UpdateStatus } from '@qd/core/ipc/records.ts';
import { createFakeScheduler, settlePromises } from '@qd/core/testing/fakeScheduler.ts';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { initI18n, translate } from '#kit/text/language.ts';
import { fakeUpdates } from '#testing/fakeUpdates.ts';
import { createUpdateController, LAST_RUN_VERSION_KEY } from './createUpdateController.ts';
import { waitingTasksText } from './updateWords.ts';
import { isNewerVersion } from './versions.ts';

// The notices are compared as English sentences, so the language is set before each test.
beforeEach(() => void initI18n({ initial: 'en' }));

describe('isNewerVersion', () => {
  it.each([
    ['1.2.10', '1.2.9'],
    ['1.2.0', '1.2.0-beta.3'],
    ['1.2.0-beta.10', '1.2.0-beta.9'],
    ['1.2.0-rc.1', '1.2.0-beta.2'],
    ['v2', '1.9.9'],
  ])('%s comes after %s', (newer, older) => {
    // Asks in both directions, since a comparison that says true to everything would pass the
    // first half.
    expect([isNewerVersion(newer, older), isNewerVersion(older, newer)]).toEqual([true, false]);
  });
  it('takes no notice of a missing zero', () => {
    expect([isNewerVersion('v1.2', '1.2.0'), isNewerVersion('1.2.0', 'v1.2')]).toEqual([
      false,
      false,
    ]);
  });
});

interface Start {
  status?: UpdateStatus;
  lastRun?: string;
}

/**
 * The last run version has to be stored before the controller is created, because the controller
 * compares it while starting; `settlePromises` lets that work finish before the test looks.
 */
async function start({ status, lastRun }: Start = {}) {
  const { platform, updates, push } = fakeUpdates(status);
  const { storage } = platform;
  if (lastRun) await storage.set('prefs', LAST_RUN_VERSION_KEY, lastRun);
  const scheduler = createFakeScheduler();
  const ctl = createUpdateController(updates, platform, scheduler);
  await settlePromises();
  const said: string[] = [];
  // Errors get a "! " in front, so one list shows both the text and the kind. Returns what
  // `onNotice` returns, which ends the listening when called.
  const listen = () => ctl.onNotice(({ msg, error }) => said.push(error ? `! ${msg}` : msg));
  const lastRunNow = () => storage.get('prefs', LAST_RUN_VERSION_KEY);
  return { ctl, updates, push, said, listen, scheduler, lastRunNow };
}

it('tells once of a new version that runs, also to who listens later', async () => {
  const { ctl, said, listen, lastRunNow } = await start({ lastRun: '0.1.11' });
  expect(ctl.get().checked).toBe(true);
  // Listens and stops at once, then listens again: the first listener gets the notice that was
  // waiting, and the second must not get it once more.
  listen()();
  listen();
  expect(said).toEqual(['Updated to 0.1.12']);
  expect(await lastRunNow()).toBe('0.1.12');
  // An older version than last time is no update, so nothing counts as checked.
  expect((await start({ lastRun: '0.1.13' })).ctl.get().checked).toBe(false);
});

it('stays silent about checks that nobody asked for', async () => {
  const { ctl, updates, push, said, listen } = await start();
  listen();
  push({ state: 'checking' });
  push({ state: 'not-available' });
  expect(said).toEqual([]);

  // The same two statuses as above, but now within a check that `go` asked for, which is why the
  // result is told.
  updates.check = async () => {
    push({ state: 'checking' });
    push({ state: 'not-available' });
    return { state: 'not-available' };
  };
  await ctl.go();
  expect(said).toEqual(['Up to date · v0.1.12']);

  updates.check = async () => {
    push({ state: 'checking' });
    return { state: 'available', version: '0.1.13' };
  };
  await ctl.go();
  ctl.setAutoDownload(false);
  // A check that nobody asked for is already under way when the user asks; the result must still
  // be told. With automatic download off, the notice no longer speaks of the background.
  push({ state: 'checking' });
  await ctl.check();
  expect(said.slice(1)).toEqual([
    'Found v0.1.13 — downloading in the background',
    'Found new version v0.1.13',
  ]);
});

it('asks before it restarts, and waits for the tasks of this computer', async () => {
  const { ctl, updates, push, said, listen } = await start();
  listen();
  push({ state: 'downloaded', version: '0.1.13' });
  updates.localTasks = async () => ['s1'];
  await ctl.go();
  expect(ctl.get()).toMatchObject({ prompt: true, localBusy: true });
  // Imitates an updater that accepts the restart but holds it until the task `s1` ends.
  updates.install = async () => {
    push({ state: 'downloaded', version: '0.1.13', restart: 'waiting', waitingFor: ['s1'] });
  };
  await ctl.restart();
  expect(ctl.get()).toMatchObject({ prompt: false, restarting: false });
  // With the restart already waiting, `go` must not open the prompt a second time.
  await ctl.go();
  expect(ctl.get().prompt).toBe(false);
  push({ state: 'downloaded', version: '0.1.13', restart: 'restarting' });
  expect(ctl.get().restarting).toBe(true);
  expect(said).toEqual([
    'v0.1.13 downloaded. Restart to finish updating',
    'Will restart automatically after local tasks finish',
  ]);
});

it('asks all the same when nobody knows of the tasks, but not once the user has turned away', async () => {
  const { ctl, updates, scheduler } = await start({
    status: { state: 'downloaded', version: '0.1.13' },
  });
  // Never settles, so only the 1500 ms on the fake scheduler can bring the prompt up. `openPrompt`
  // is therefore not awaited: the clock has to be moved first.
  updates.localTasks = () => new Promise(() => {});
  void ctl.openPrompt();
  // Closed before the time is up, so the late answer must not open the prompt again.
  ctl.closePrompt();
  await scheduler.advance(1500);
  expect(ctl.get().prompt).toBe(false);
  void ctl.openPrompt();
  await scheduler.advance(1500);
  expect(ctl.get()).toMatchObject({ prompt: true, localBusy: false });
});

it('can be asked for the restart again after it has failed', async () => {
  const { ctl, updates, said, listen } = await start({
    status: { state: 'downloaded', version: '0.1.13' },
  });
  listen();
  updates.install = vi.fn().mockRejectedValue(new Error('busy'));
  await ctl.go();
  await ctl.restart();
  expect(said).toEqual([
    'Restarting Tolvenar Cloud…',
    '! Restart failed. Try again or quit and reopen the app',
  ]);
  // The failure must not leave the controller stuck in restarting, or this would not prompt.
  await ctl.go();
  expect(ctl.get().prompt).toBe(true);
});

// In the third case later titles are known but the first is not, so the count is used.
it.each([
  [['Search', 'Tests'], 'Waiting for “Search” and 1 other local task to finish'],
  [['Search'], 'Waiting for “Search” to finish'],
  [[undefined, 'Tests', 'Docs'], 'Waiting for 3 local tasks to finish'],
  [[], 'Waiting for local tasks to finish'],
])('names what a restart waits for: %j', (names, text) => {
  expect(waitingTasksText(names, translate)).toBe(text);
});
