/*
 * Runs the folder code on real folders under a temporary root, with fakes for the window, the
 * service and the helper. `start` feeds the picker a list of answers and serves projects from a
 * plain object, which the tests change to play a change at the service. The tests then look at
 * results, error prefixes and the requests that reach the helper. Building the folder functions a
 * second time from the same deps plays a restart, as only what was written to disk carries over.
 */
import { mkdir, mkdtemp, realpath, rename, rm, symlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import type { Project } from '@qd/contracts/project.ts';
import { createFakeShell } from '@qd/shell/testing/fakeShell.ts';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { createGrants } from '../files/grants.ts';
import { HelperError } from '../helper/error.ts';
import { setMainLang } from '../i18n.ts';
import type { HelperUserDeps } from '../localServices.ts';
import { createFolderAuthorizer } from './folderAuthorizer.ts';
import { localPathHash } from './pathHash.ts';
import { createLocalProjectFolders } from './localProjectFolders.ts';

let root: string;
const at = (name: string) => path.join(root, name);

beforeEach(async () => {
  // The error texts below are matched in English.
  setMainLang('en');
  // The system's temporary folder can itself lie behind a link. The code under test works with
  // real paths, so without `realpath` the expected paths and digests would differ from its own.
  root = await realpath(await mkdtemp(path.join(tmpdir(), 'qd-folders-')));
  await mkdir(at('home/app'), { recursive: true });
  await mkdir(at('home/notes'));
});

afterEach(async () => {
  setMainLang('zh');
  await rm(root, { recursive: true });
});

/** A user who picks these folders, one after another, for the projects of the service. */
async function start(picks: (string | null)[] = []) {
  // Home lies inside the temporary root, so the check for folders that are too broad can be tried
  // without touching the real home folder.
  const shell = createFakeShell({ paths: { home: at('home'), userData: at('data') } });
  await shell.app.whenReady();
  const window = shell.openWindow({ partition: 'main', width: 800, height: 600 });
  const questions: unknown[] = [];
  // Takes the answers in order. Once the list is used up, it answers null, as a cancelled dialog
  // does.
  vi.spyOn(window, 'pickFolder').mockImplementation(async (question) => {
    questions.push(question);
    return picks.shift() ?? null;
  });
  const projects: Record<string, Partial<Project>> = {};
  // One answer serves both helper methods: `folder` is read after `sync.authorize_folder`,
  // `source_id` after `local_exec.add_dir`.
  const helperRequest = vi.fn<HelperUserDeps['helperRequest']>(async () => ({
    folder: { folder_id: 'f1' },
    source_id: 'src1',
  }));
  const grants = createGrants();
  const deps = {
    shell,
    platform: process.platform,
    log: () => {},
    kelvaneGet: async (url: string) => {
      // The last part of the URL is the project's ID. An ID that a test hasn't set fails as a
      // project that can't be fetched.
      const project = projects[url.split('/').at(-1)!];
      if (!project) throw new Error('HTTP 404');
      return project;
    },
    grants,
    dialogParent: async () => window,
    helperRequest,
  } as unknown as HelperUserDeps;
  const folders = createLocalProjectFolders(deps);
  return { deps, shell, questions, projects, helperRequest, grants, folders };
}

/**
 * A project that the service takes to live in this folder. Both fields have to fit before a folder
 * counts as the project's own.
 */
const local = (folder: string): Partial<Project> => ({
  run_location: 'local',
  local_path_hash: localPathHash(folder),
});

it('makes a project of a picked folder, and shows that folder later, also after a restart', async () => {
  // The user picks a link, yet the name, the digest and the later requests are those of the folder
  // behind it. Node heeds the type 'junction' on Windows alone and ignores it elsewhere.
  await symlink(at('home/app'), at('link'), 'junction');
  const { deps, shell, projects, folders, helperRequest } = await start([at('link')]);
  const pick = await folders.pick();
  expect(pick).toMatchObject({ name: 'app', pathHash: localPathHash(at('home/app')) });
  expect(JSON.stringify(pick)).not.toContain(root);

  const { token } = pick!;
  // Here p1 has the right digest but runs in the cloud, while p2 is local with another folder's
  // digest. Either mismatch alone must be enough to refuse the token.
  projects.p1 = { ...local(at('home/app')), run_location: 'cloud' };
  projects.p2 = local(at('home/notes'));
  for (const projectId of ['p1', 'p2']) {
    await expect(folders.bind({ token, projectId })).rejects.toThrow(/^INVALID_ARGUMENT: /);
  }
  projects.p1 = local(at('home/app'));
  // A helper that fails must not use up the token: the same one works on the next try. After that
  // success it is gone, so a further bind gives NOT_FOUND.
  helperRequest.mockRejectedValueOnce(new HelperError('HELPER_TIMEOUT', ''));
  await expect(folders.bind({ token, projectId: 'p1' })).rejects.toThrow(/^HELPER_TIMEOUT/);
  await folders.bind({ token, projectId: 'p1' });
  const request = { project_id: 'p1', path: at('home/app'), origin: 'local_run' };
  expect(helperRequest).toHaveBeenLastCalledWith('sync.authorize_folder', request);
  await expect(folders.bind({ token, projectId: 'p1' })).rejects.toThrow(/^NOT_FOUND: /);

  // This second instance knows nothing of the pick, so the path can only come from the file under
  // `userData`.
  const { reveal } = createLocalProjectFolders(deps);
  await reveal('p1');
  expect(shell.calls.at(-1)).toContain(at('home/app'));
  await expect(reveal('p2')).rejects.toThrow(/^NOT_FOUND: /);
  // The record on disk is unchanged, but the service now has another digest for p1, which is
  // enough to refuse.
  projects.p1 = local(at('home/notes'));
  await expect(reveal('p1')).rejects.toThrow(/^INVALID_ARGUMENT: This folder no longer/);
  // The digest still doesn't match either, but the missing folder is reported because the path is
  // resolved before the project is fetched.
  await rename(at('home/app'), at('home/moved'));
  await expect(reveal('p1')).rejects.toThrow(/^FOLDER_UNREADABLE: /);
});

it('forgets the oldest of many picked folders', async () => {
  // With room for 16 waiting picks, the 17th pushes out the first token. The second one, at index
  // 1, must still work.
  const { folders, projects } = await start(Array(17).fill(at('home/app')));
  projects.p1 = local(at('home/app'));
  const tokens: string[] = [];
  // The picks run one after another, since a second picker is refused while one is open.
  for (let count = 0; count < 17; count += 1) tokens.push((await folders.pick())!.token);
  const bind = (index: number) => folders.bind({ token: tokens[index]!, projectId: 'p1' });
  await expect(bind(0)).rejects.toThrow(/^NOT_FOUND: /);
  await bind(1);
});

describe('one more folder for a project', () => {
  it('goes to the local program', async () => {
    const { folders, projects, helperRequest } = await start([at('home/notes'), null]);
    projects.p1 = local(at('home/app'));
    // The fake answer has no `name`, so 'notes' is the last part of the picked path.
    expect(await folders.addExtra('p1')).toEqual({ sourceId: 'src1', name: 'notes' });
    const request = { project_id: 'p1', path: at('home/notes') };
    expect(helperRequest.mock.calls).toEqual([['local_exec.add_dir', request]]);
    expect(await folders.addExtra('p1')).toBeNull();
  });

  it.each([
    {
      why: 'of the cloud',
      project: {},
      error: /^INVALID_ARGUMENT: .* \[reason=not_local_project]$/,
    },
    { why: 'with that folder', folder: 'home/app', error: /^CONFLICT: .*folder_is_project_root]$/ },
    { why: 'with the home folder', folder: 'home', error: /^INVALID_ARGUMENT: .*=too_broad]$/ },
    { why: 'with nothing', folder: 'missing', error: /^FOLDER_UNREADABLE: Can’t read/ },
    {
      why: 'by an old program',
      code: 'METHOD_NOT_FOUND',
      error: /^ENV_NOT_READY: helper_outdated/,
    },
    { why: 'against its will', code: 'UNSUPPORTED', error: /^UNSUPPORTED/ },
  ])('is refused to a project $why', async ({ project, folder = 'home/notes', code, error }) => {
    // Each row changes one thing in a request that would otherwise pass: a local project in
    // `home/app` to which the user adds `home/notes`.
    const { folders, projects, helperRequest } = await start([at(folder)]);
    projects.p1 = project ?? local(at('home/app'));
    if (code) helperRequest.mockRejectedValueOnce(new HelperError(code, ''));
    await expect(folders.addExtra('p1')).rejects.toThrow(error);
  });
});

it('has the user choose the folder of a cloud project, by the name that the service knows', async () => {
  // The first pick is too broad and the second is fine; the third call finds the list empty, which
  // counts as cancelled.
  const { deps, projects, questions, grants, helperRequest } = await start([
    at('home'),
    at('home/app'),
  ]);
  const authorize = createFolderAuthorizer(deps);
  // A project that can't be fetched leaves no picker behind that would block the next one.
  await expect(authorize({ projectId: 'p1' })).rejects.toThrow('HTTP 404');
  expect(questions).toEqual([]);

  // U+202E is an invisible character that turns the direction of the text after it. The title
  // expected below shows that it is taken out before the user reads the question.
  projects.p1 = { name: 'Harvest\u202E map' };
  // Not awaited, so that this call still holds the picker when the next one comes.
  const first = authorize({ projectId: 'p1' });
  await expect(authorize({ projectId: 'p1' })).rejects.toThrow('Another folder picker');
  await expect(first).rejects.toThrow(/^INVALID_ARGUMENT: This folder is too broad/);
  // The folder is checked before it is granted, so a refused pick leaves no grant behind.
  expect(await grants.granted(at('home'))).toBeNull();

  const request = { projectId: 'p1', origin: 'settings' };
  expect(await authorize(request)).toEqual({ folder_id: 'f1' });
  expect(questions.at(-1)).toMatchObject({ title: 'Allow access to “Harvest map”' });
  expect(helperRequest.mock.lastCall?.[1]).toMatchObject({ path: at('home/app') });
  expect(await grants.granted(at('home/app'))).toBe(at('home/app'));
  expect(await authorize(request)).toBeNull();
});

it('tells folders by their digest alone', async () => {
  const { folders } = await start();
  // A relative path and a missing folder each give null in their own place, so the answers line up
  // with the questions.
  const hashes = await folders.pathHashes(['home/app', at('missing'), at('home/app')]);
  expect(hashes).toEqual([null, null, localPathHash(at('home/app'))]);
});

it.each([
  { platform: 'darwin', one: '/Users/me/Cafe\u0301', other: '/Users/me/Café/' },
  { platform: 'win32', one: '\\\\?\\C:\\Work\\', other: 'c:/Work' },
  { platform: 'win32', one: '\\\\?\\UNC\\server\\share', other: '//server/share' },
  { platform: 'win32', one: 'C:\\', other: 'c:/' },
  { platform: 'linux', one: '/srv/app//', other: '/srv/app' },
] as const)('takes $one for $other on $platform', ({ platform, one, other }) => {
  // The platform is passed in, so all rows run on any system. On win32 the second row goes from
  // `\\?\C:\Work\` to `C:\Work\`, then `C:/Work/`, then `c:/Work`, the same as the other spelling.
  // The root `C:\` becomes `c:/` and keeps its slash.
  expect(localPathHash(one, platform)).toBe(localPathHash(other, platform));
});
