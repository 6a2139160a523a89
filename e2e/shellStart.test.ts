import { execFileSync } from 'node:child_process';
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { KEEP, KEPT } from './shell-app/draft.ts';
import { refusingBrowser } from './shell-app/refusingBrowser.ts';
import { startShellApp } from './shell-app/start.ts';

// How the desktop runtime starts, ends and comes back. Each test has a folder of its own.

let folder: string;
beforeAll(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'qd-shell-'));
});
afterAll(() => rm(folder, { recursive: true, force: true }));

/** The browser's processes that use this folder. */
function browsersOf(userData: string): string[] {
  const processes = execFileSync('ps', ['-eo', 'pid=,args='], { encoding: 'utf8' });
  return processes.split('\n').filter((line) => line.includes(`${userData}/browser`));
}

it('opens again when it is started while it still ends, and ends when its user quits the browser', async () => {
  const userData = path.join(folder, 'reopened');
  const first = await startShellApp({ userData });
  await first.evaluate(KEEP);
  await first.run(
    ({ shell }) =>
      new Promise<void>((resolve) => {
        shell.app.on('will-quit', ({ prevent }) => {
          prevent();
          resolve();
          setTimeout(() => shell.app.exit(0), 2_000);
        });
        shell.app.quit();
      }),
  );

  const second = await startShellApp({ userData });
  expect(await second.evaluate(KEPT)).toBe('kept');
  await second.run(({ browser }) => browser.tell('Browser.close'));
  expect(await second.exited).toBe(0);
  expect(browsersOf(userData)).toEqual([]);
});

it('quits with nothing left behind, whoever ends it, and opens again with its storage', async () => {
  const userData = path.join(folder, 'quits');
  const first = await startShellApp({ userData });
  await first.evaluate(KEEP);
  await first.evaluate(`{
    addEventListener('pagehide', () => (localStorage.words = 'the last ones'));
  }`);
  await first.run(({ shell }) => shell.app.quit());
  expect(await first.exited).toBe(0);
  expect(browsersOf(userData)).toEqual([]);

  const second = await startShellApp({ userData });
  expect(await second.evaluate(KEPT)).toBe('kept');
  expect(await second.evaluate('localStorage.words')).toBe('the last ones');

  // The system ends the host without a word.
  second.process.kill('SIGKILL');
  await second.exited;
  await vi.waitFor(() => expect(browsersOf(userData)).toEqual([]));

  const third = await startShellApp({ userData });
  expect(await third.evaluate(KEPT)).toBe('kept');

  // The system ends the user's session, with two signals at once.
  await third.run(({ shell }) => {
    shell.app.on('will-quit', ({ prevent }) => {
      prevent();
      setTimeout(() => shell.app.exit(7), 500);
    });
  });
  for (const signal of ['SIGTERM', 'SIGHUP'] as const) third.process.kill(signal);
  expect(await third.exited).toBe(7);
});

it.each([
  { what: 'the browser', command: 'Browser.crash' },
  { what: 'the page that shows all others', command: 'Page.crash' },
] as const)('brings its window back when $what has died', async ({ command }) => {
  const userData = path.join(folder, command);
  const survivor = await startShellApp({ userData });
  const back = survivor.run(async ({ shell, window, browser, control }, crash) => {
    const told = new Promise((resolve) => shell.app.on('child-gone', resolve));
    const loaded = new Promise<void>((resolve) => window.page.on('load-finished', resolve));
    const dying = crash === 'Page.crash' ? await control('isolated-app://') : browser;
    dying.send(crash).catch(() => {});
    await Promise.all([told, loaded]);
    return [window.destroyed, window.page.url];
  }, command);
  expect(await back).toEqual([false, 'app://bundle/index.html']);
  await survivor.stop();
  expect(browsersOf(userData)).toEqual([]);
});

it('brings a window back as it was when the browser has died: put away, and maximised', async () => {
  const hidden = await startShellApp({ userData: path.join(folder, 'hidden') });
  const wasLoaded = () => hidden.run(({ notes }) => notes.loaded as Promise<void>);
  await hidden.run(async ({ window, browser, notes }) => {
    const until = (type: 'maximize' | 'hide') => new Promise<void>((done) => window.on(type, done));
    const maximized = until('maximize');
    window.maximize();
    await maximized;
    const away = until('hide');
    window.hide();
    await away;
    notes.loaded = new Promise<void>((done) => window.page.on('load-finished', done));
    browser.tell('Browser.crash');
  });
  await wasLoaded();
  const look = () =>
    hidden.evaluate('[document.visibilityState, outerWidth === screen.availWidth]');
  await vi.waitFor(async () => expect(await look()).toEqual(['hidden', expect.anything()]));
  await hidden.run(({ window }) => window.show());
  await vi.waitFor(async () => expect(await look()).toEqual(['visible', true]));
  await hidden.stop();
});

it('leaves nothing waiting when a window ends while it opens', async () => {
  const opener = await startShellApp({ userData: path.join(folder, 'opening') });
  for (const end of [
    { what: 'its user closes it', at: 'other', heard: 'closed' },
    { what: 'a quick user closes it', at: 'page', heard: 'closed' },
    { what: 'the browser dies', at: 'other', heard: 'show' },
  ] as const) {
    const answer = opener.run(async ({ shell, browser }, { at, heard }) => {
      let targetId = '';
      const stop = browser.on('Target.targetCreated', ({ targetInfo }) => {
        if (targetInfo.url.startsWith('isolated-app:')) targetId = targetInfo.targetId;
        // First comes the window's own document, and last the frame ("other") for its page.
        if (targetInfo.type !== at) return;
        stop();
        if (heard === 'show') browser.tell('Browser.crash');
        else browser.tell('Target.closeTarget', { targetId });
        const busyUntilMs = performance.now() + (at === 'page' ? 2_000 : 0);
        while (performance.now() < busyUntilMs);
      });
      const window = shell.openWindow({ partition: 'persist:main', width: 800, height: 600 });
      const done = new Promise<void>((resolve) => window.on(heard, resolve));
      window.show();
      const asked = window.ask({
        ...{ kind: 'question', message: 'Still there?', buttons: ['Yes', 'No'] },
        ...{ defaultButton: 0, cancelButton: 1 },
      });
      await done;
      window.close();
      return asked;
    }, end);
    expect(await answer, end.what).toBe(1);
  }
  await opener.stop();
});

it('starts when a killed browser has left its lock and the computer has another name since', async () => {
  const userData = path.join(folder, 'renamed');
  const profile = path.join(userData, 'browser');
  await mkdir(profile, { recursive: true });
  await symlink('former-name-1', path.join(profile, 'SingletonLock'));
  await symlink(path.join(folder, 'gone/SingletonSocket'), path.join(profile, 'SingletonSocket'));
  const renamed = await startShellApp({ userData });
  expect(await renamed.evaluate('document.title')).toBe('Interface');
  await renamed.stop();
});

it('installs its page anew when the user has uninstalled it, with what it had stored', async () => {
  const userData = path.join(folder, 'uninstalled');
  const before = await startShellApp({ userData });
  await before.evaluate(KEEP);
  await before.evaluate(`localStorage.theme = 'kept there too'`);
  await vi.waitFor(() => execFileSync('grep', ['-rq', 'kept there too', userData]), 20_000);
  await before.run(({ shell }) => shell.app.quit());
  await before.exited;

  const first = await startShellApp({ userData });
  await first.run(async ({ browser }) => {
    const { targetInfos } = await browser.send('Target.getTargets');
    const [manifestId] = targetInfos.flatMap(
      ({ url }) => /^isolated-app:\/\/\w+\//.exec(url) ?? [],
    );
    // As the window's menu does.
    await browser.send('PWA.uninstall', { manifestId: manifestId! });
  });
  await first.stop();

  const second = await startShellApp({ userData });
  expect(await second.evaluate('location.protocol', 'isolated-app://')).toBe('isolated-app:');
  expect(await second.evaluate(KEPT)).toBe('kept');
  expect(await second.evaluate('localStorage.theme')).toBe('kept there too');
  await second.stop();
});

it('goes on with its installed page when a first start was cut short after installing it', async () => {
  const userData = path.join(folder, 'cut-short');
  const first = await startShellApp({ userData });
  await first.evaluate(KEEP);
  await first.run(({ shell }) => shell.app.quit());
  await first.exited;
  await rm(path.join(userData, 'browser', 'app-mode'));

  const next = await startShellApp({ userData });
  expect(await next.run(({ shell }) => shell.features.previewViews)).toBe(true);
  expect(await next.evaluate(KEPT)).toBe('kept');
  await next.stop();
});

it('comes back to its own page when the browser has refused that only once', async () => {
  const userData = path.join(folder, 'refused-once');
  await mkdir(path.join(userData, 'browser'), { recursive: true });
  await writeFile(path.join(userData, 'browser', 'app-mode'), 'isolated');
  const refused = await startShellApp({ userData, env: await refusingBrowser(folder) });
  expect(await refused.run(({ shell }) => shell.features.previewViews)).toBe(false);
  await refused.stop();

  const next = await startShellApp({ userData });
  expect(await next.run(({ shell }) => shell.features.previewViews)).toBe(true);
  await next.stop();
});
