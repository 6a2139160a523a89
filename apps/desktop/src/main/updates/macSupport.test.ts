/*
 * Tests the macOS update support on a made-up app in a temporary folder, with a fake command
 * runner in place of `codesign`. `installApp` writes the bundle and the caches folder and returns
 * the support built on them; the cases then check the installer's address, the clearing of the
 * cache, the diagnosis and the redaction. Each call gets a folder of its own, removed when its
 * test ends.
 */
import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { createMacUpdateSupport, parseUpdateConfig, redact } from './macSupport.ts';

async function installApp(config: string) {
  const root = await mkdtemp(path.join(tmpdir(), 'qd-mac-'));
  onTestFinished(() => rm(root, { recursive: true }));
  const resources = path.join(root, 'App.app/Contents/Resources');
  const cacheRoot = path.join(root, 'Caches');
  await mkdir(resources, { recursive: true });
  await mkdir(path.join(cacheRoot, 'app-updates'), { recursive: true });
  await writeFile(path.join(resources, 'updates.conf'), config);
  await writeFile(
    path.join(resources, '../Info.plist'),
    '<key>CFBundleIdentifier</key>\n<string>example.app</string>',
  );
  const support = await createMacUpdateSupport({
    resources,
    cacheRoot,
    arch: 'arm64',
    isBeta: true,
    async runCommand(_file, args) {
      // Tells the apps apart by path: `App.app` passes as team T1, while `New.app` fails with code
      // 3 as team T2.
      const isOwn = args.at(-1)!.endsWith('App.app');
      if (args[0] === '-dvv') {
        return { code: 0, output: `Authority=Maker\nTeamIdentifier=${isOwn ? 'T1' : 'T2'}` };
      }
      // Three lines, because the diagnosis keeps only the last two as the reason.
      return { code: isOwn ? 0 : 3, output: 'one\ntwo\nthree\n' };
    },
  });
  return { support, root, cacheRoot };
}

it('offers the installer by hand, and clears nothing but its own cache', async () => {
  const { support, cacheRoot } = await installApp(
    `feed: "https://u.test/beta/"\ncacheFolder: 'app-updates'\n`,
  );
  expect(support.manualDownloadUrl('1.3.0')).toBe(
    'https://u.test/beta/Tolvenar-Cloud-Beta-1.3.0-arm64.dmg',
  );
  // A slash isn't allowed in a version, so there is no address at all.
  expect(support.manualDownloadUrl('../1.3.0')).toBeUndefined();
  await mkdir(path.join(cacheRoot, 'other'));
  await support.clearCache();
  // The configured folder is gone and its neighbour is still there.
  expect(await readdir(cacheRoot)).toEqual(['other']);

  // Neither value passes: the feed isn't http or https, and the folder name starts with a dot.
  // Clearing then rejects before it removes anything.
  const { support: unsure } = await installApp('feed: file:///etc\ncacheFolder: ../Documents');
  expect(unsure.manualDownloadUrl('1.3.0')).toBeUndefined();
  await expect(unsure.clearCache()).rejects.toThrow('缓存目录名');
  expect(parseUpdateConfig('cacheFolder: ..')).toEqual({});
});

it('says for the log why the system may have refused an update', async () => {
  const { support, root, cacheRoot } = await installApp('');
  expect(await support.diagnose()).toEqual([
    `当前应用 ${root}/App.app：校验通过，签名 Maker（Team T1）`,
    expect.stringContaining(`${cacheRoot}/example.app`),
  ]);

  const staging = path.join(cacheRoot, 'example.app');
  await mkdir(path.join(staging, 'update.x1/New.app'), { recursive: true });
  // The empty first line isn't counted, which is why the log is reported with one line.
  await writeFile(path.join(staging, 'errors.log'), `\nAuthorization: Basic abc=\n`);
  expect((await support.diagnose()).slice(1)).toEqual([
    `待安装 ${staging}/update.x1/New.app：校验不通过：two / three，签名 Maker（Team T2）；与当前应用签名不一致`,
    expect.stringContaining('1 行'),
    '  Authorization: ***',
  ]);
});

// In the first case the closing quote and the next field have to survive; in the second, the words
// around the token.
it.each([
  [`{"authorization": "Basic abc", "a": 1}`, `{"authorization": "***", "a": 1}`],
  ['sent Bearer a.b-c_d twice', 'sent Bearer *** twice'],
])('hides what signs in: %s', (line, shown) => {
  expect(redact(line)).toBe(shown);
});
