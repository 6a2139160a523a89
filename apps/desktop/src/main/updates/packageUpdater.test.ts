/*
 * Runs the package updater against real folders and tar archives, with a signed feed held in
 * memory. Each test calls installApp for its own folder, key pair and fake shell, fills the feed
 * through offer, then calls check and, where it matters, download. Switching versions happens only
 * when the fake app quits, so tests that quit it look at the current link and the folders
 * afterwards.
 */
import { execFileSync } from 'node:child_process';
import { createHash, generateKeyPairSync, sign } from 'node:crypto';
import { existsSync } from 'node:fs';
import { mkdir, mkdtemp, readdir, readFile, readlink, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { createFakeShell } from '@qd/shell/testing/fakeShell.ts';
import { expect, it, onTestFinished, vi } from 'vitest';
import { findInstalledApp, makeCurrent, versionFolder } from './installedApp.ts';
import { createPackageUpdater } from './packageUpdater.ts';
import { UntrustedReleaseError } from './release.ts';

/** Version 1.0.0 in a folder, and a feed that offers what the test puts into an archive. */
async function installApp() {
  const folder = await mkdtemp(path.join(tmpdir(), 'qd-package-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const root = path.join(folder, 'app');
  const distDir = path.join(root, 'versions/1.0.0/app');
  await mkdir(distDir, { recursive: true });
  // An older version left behind, for the download to clear away.
  await mkdir(path.join(root, 'versions/0.9.0'));
  const installed = findInstalledApp(distDir)!;
  makeCurrent(installed, '1.0.0');

  const { publicKey, privateKey } = generateKeyPairSync('ed25519');
  const files = new Map<string, string | Buffer>();
  const { app } = createFakeShell();
  const updater = createPackageUpdater({
    installed,
    feed: 'https://u.test/latest',
    publicKey: publicKey.export({ type: 'spki', format: 'der' }).toString('base64'),
    async fetch(url) {
      // A name that was never put into the feed gives undefined and so a 404, which the updater
      // turns into an error.
      const file = files.get(String(url).slice('https://u.test/latest/'.length));
      return new Response(file as string, { status: file === undefined ? 404 : 200 });
    },
    app,
    log: () => {},
  });

  /** `version`: of the archive's content. */
  async function offer(version: string, own: object = {}, tarOptions: string[] = []) {
    const content = path.join(folder, 'Made/versions', version);
    await mkdir(content, { recursive: true });
    await writeFile(path.join(content, 'file'), version);
    // With -P the names go into the archive as they stand, even those with "..". The outer folder
    // Made is the one part that the updater strips, so versions/1.1.0 lands right in its incoming
    // folder.
    const archive = execFileSync('tar', ['-czP', ...tarOptions, '-C', folder, 'Made']);
    const sha512 = createHash('sha512').update(archive).digest('base64');
    // Values in own replace the true ones before the record is signed, so a false size or checksum
    // still carries a valid signature and gets as far as the later checks.
    const release = { version, file: 'p.tar.gz', size: archive.length, sha512, ...own };
    const record = JSON.stringify(release);
    files.set('p.tar.gz', archive);
    files.set('latest.json', record);
    files.set('latest.json.sig', sign(null, Buffer.from(record), privateKey).toString('base64'));
  }
  const current = () => readlink(path.join(root, 'current'));
  return { folder, installed, updater, app, files, offer, current };
}

it('puts the new version in place when the user quits, and keeps the running one', async () => {
  const { installed, updater, app, offer, current } = await installApp();
  await offer('1.1.0');
  // As on a computer that is backed up to tapes: `tar` takes them for its archive unless told otherwise.
  vi.stubEnv('TAPE', '/dev/null');
  await updater.check();
  await updater.download();
  // Downloading unpacks the new version but leaves the link alone.
  expect(await current()).toBe('versions/1.0.0');
  // 0.9.0 is gone: before the new folder moves in, all but the running version is removed.
  expect(await readdir(path.join(installed.root, 'versions'))).toEqual(['1.0.0', '1.1.0']);
  app.quit();
  expect(await current()).toBe('versions/1.1.0');
  const file = path.join(versionFolder(installed, '1.1.0'), 'file');
  expect(await readFile(file, 'utf8')).toBe('1.1.0');
  expect(await readdir(installed.root)).toEqual(['current', 'previous', 'versions']);
  expect(await readlink(path.join(installed.root, 'previous'))).toBe('versions/1.0.0');
});

it('takes no version again that has never come up', async () => {
  const { installed, updater, offer } = await installApp();
  const found: string[] = [];
  updater.on('found', ({ version }) => found.push(version));
  await writeFile(path.join(installed.root, 'refused'), '1.1.0\n');
  // Both are newer than 1.0.0, so only the refused file can hold back 1.1.0.
  for (const version of ['1.1.0', '1.1.1']) {
    await offer(version);
    await updater.check();
  }
  expect(found).toEqual(['1.1.1']);
});

// Each case fails at another step: the archive has no versions/1.2.0 to move, the digest differs
// at the end, the stream breaks off past 10 bytes, or the feed answers 404.
it.each([
  { why: 'another version than promised', own: { version: '1.2.0' } },
  { why: 'another content than promised', own: { sha512: 'x' } },
  { why: 'more than promised', own: { size: 10 } },
  { why: 'no package at all', own: { file: 'gone.tar.gz' } },
])('refuses $why, and stays what it is', async ({ own }) => {
  const { installed, updater, app, offer, current } = await installApp();
  await offer('1.1.0', own);
  await updater.check();
  await expect(updater.download()).rejects.toThrow();
  // A failed download leaves no version ready, so quitting switches nothing and creates no
  // previous link.
  app.quit();
  expect(await current()).toBe('versions/1.0.0');
  expect(await readdir(installed.root)).toEqual(['current', 'versions']);
});

it('unpacks nothing outside its folder', async () => {
  const { folder, updater, offer } = await installApp();
  // Without its first part the entry's name is ../../../evil, which leads out of the incoming
  // folder.
  await offer('1.1.0', {}, ['--transform=s,^Made/versions/1.1.0/file,Made/../../../evil,']);
  await updater.check();
  // Whether the download fails doesn't matter here, only where files end up.
  await updater.download().catch(() => {});
  expect(existsSync(path.join(folder, 'evil'))).toBe(false);
  expect(existsSync(path.join(folder, '../evil'))).toBe(false);
});

it('looks at nothing that its maker hasn’t signed', async () => {
  const { updater, files, offer } = await installApp();
  await offer('1.1.0');
  // One more space leaves the JSON's meaning as it was, but the signature covers the exact bytes.
  files.set('latest.json', `${String(files.get('latest.json'))} `);
  await expect(updater.check()).rejects.toThrow(UntrustedReleaseError);
  // Correctly signed this time, so it is the check of the content that refuses a path as file name
  // or version.
  await offer('1.1.0', { file: '../p.tar.gz' });
  await expect(updater.check()).rejects.toThrow('内容无效');
  await offer('1.1.0', { version: '1.1.0/../../..' });
  await expect(updater.check()).rejects.toThrow('内容无效');
});
