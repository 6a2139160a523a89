import { mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { beforeEach, expect, it, onTestFinished } from 'vitest';
import { createRepository } from '../agent/seeds/repository.ts';
import type { Params } from '../operation.ts';
import { SAMPLE_USER } from '../people.ts';
import { createAgentBench, heard } from '../testing/agentBench.ts';
import { fileHandlers } from './files.ts';

const NOT_FOUND = { code: 'NOT_FOUND' };
let folder = '';
let bench: ReturnType<typeof createAgentBench>;

beforeEach(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'files-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  bench = createAgentBench();
  const [workspace] = bench.state.workspaces.values();
  bench.state.projects.set('p1', {
    project_id: 'p1',
    workspace_id: workspace!.workspace_id,
    name: 'Tea',
    dir: 'tea',
    localDir: folder,
    state: 'ready',
    run_location: 'cloud',
    env_status: 'published',
  });
  const files = { 'README.md': '# Tea\n', 'src/茶.js': 'export {};\n' };
  await createRepository(folder, [{ message: 'Begin', files }], bench.state.now());
});

async function ask(id: keyof typeof fileHandlers, params: Params): Promise<any> {
  const { state } = bench;
  const context = { state, user: SAMPLE_USER, language: 'en' as const, origin: '' };
  return fileHandlers[id]({ project_id: 'p1', ...params }, context);
}

/** Lets a session of the project take a whole turn. */
async function work(session_id: string, text: string): Promise<void> {
  const log =
    bench.state.sessions.get(session_id) ??
    bench.addSession({ session_id, project_id: 'p1', standalone: false, harness: 'codex' });
  const done = heard(
    log,
    ({ stream }) => stream === 'session_state' && log.session.state === 'idle',
  );
  bench.call('session.SendMessage', { session_id, clientMsgId: `${session_id} ${text}`, text });
  await done;
  expect(bench.logged).toEqual([]);
}

const diffOf = async (session_id: string, range = 'all') =>
  (await ask('project.SessionDiff', { session_id, range })).files;

const addedTitles = (patch: string) =>
  [...patch.matchAll(/^\+## (.+)$/gm)].map(([, title]) => title);

it('tells a session’s own changes apart from those that others made in the same file', async () => {
  await work('s1', 'First');
  await work('s1', 'Second');
  await work('s2', 'Elsewhere');
  await work('s1', 'Third');

  const [notes, ...others] = await diffOf('s1');
  expect(others).toEqual([]);
  expect(notes).toMatchObject({ path: 'NOTES.md', status: 'added' });
  expect(addedTitles(notes.patch)).toEqual(['First', 'Second', 'Third']);
  expect(notes.patch.match(/^diff /gm)).toHaveLength(1);

  const [latest] = await diffOf('s1', 'last_turn');
  expect(latest.status).toBe('modified');
  expect(addedTitles(latest.patch)).toEqual(['Third']);
  expect(bench.state.sessions.get('s1')?.session.git_branch).toBe('main');
});

it('shows every kind of change that #changes plays', async () => {
  await work('s1', '#changes');
  const files = await diffOf('s1');
  const byPath = new Map<string, any>(files.map((file: any) => [file.path, file]));
  const statuses = ['old prices.txt', 'welcome.js', '文档/营业时间.md', '文档/送货说明.md'].map(
    (name) => byPath.get(`samples/${name}`)?.status,
  );
  expect(statuses).toEqual(['deleted', 'renamed', 'modified', 'added']);
  expect(byPath.get('samples/prices.png')).toMatchObject({ status: 'added', patch: '' });
  expect(byPath.get('samples/no line feed.txt').patch).toContain('\n\\ No newline at end of file');
  expect(byPath.get('samples/generated/list.csv').patch.split('\n').length).toBeGreaterThan(60_000);
  expect(byPath.get('samples/generated/list.min.js').patch.length).toBeGreaterThan(1_000_000);
  expect(files.length).toBeGreaterThan(300);

  const { commits } = await ask('project.ListCommits', { limit: 3 });
  expect(commits[0].changed_files).toBe(300);
  const many = await ask('project.GetCommit', { sha: commits[0].sha });
  expect(many).toMatchObject({ more_files: 200 });
  expect(many.files[0]).toEqual({
    path: 'samples/teas/tea-001.js',
    status: 'added',
    additions: 1,
    deletions: 0,
  });
  const tidied = await ask('project.GetCommit', { sha: commits[2].sha });
  expect(tidied.files.find(({ status }: any) => status === 'renamed')).toMatchObject({
    path: 'samples/welcome.js',
    additions: 1,
  });
  expect(
    tidied.files.find(({ path: name }: any) => name.endsWith('.png')).additions,
  ).toBeUndefined();
});

it('pages through the commits from where the first page began', async () => {
  await work('s1', 'First');
  await work('s1', 'Second');
  const page = await ask('project.ListCommits', { limit: '2' });
  expect(page.commits).toMatchObject([
    { title: 'Note: Second', author_name: SAMPLE_USER.display_name, agent: { harness: 'codex' } },
    { title: 'Note: First', changed_files: 1 },
  ]);
  await work('s1', 'Meanwhile');
  const rest = await ask('project.ListCommits', { limit: '2', cursor: page.page.next_cursor });
  expect(rest.commits).toMatchObject([
    { title: 'Begin', author_name: 'Lin Mei', changed_files: 2 },
  ]);
  expect(rest.commits[0]).not.toHaveProperty('agent');
  expect(rest.page.next_cursor).toBeUndefined();

  const ofFile = await ask('project.ListCommits', { path: 'src/茶.js' });
  expect(ofFile.commits).toMatchObject([{ title: 'Begin', changed_files: 2 }]);
  await expect(ask('project.ListCommits', { cursor: '--output=x' })).rejects.toMatchObject({
    code: 'INVALID_ARGUMENT',
  });
  await expect(ask('project.GetCommit', { sha: '--help' })).rejects.toMatchObject(NOT_FOUND);
});

it('lists folders, and reads the first MiB of a file', async () => {
  await writeFile(path.join(folder, 'large.log'), '中'.repeat(400_000));
  expect(await ask('project.ListFiles', {})).toEqual({
    entries: [
      { path: 'src', name: 'src', type: 'dir' },
      { path: 'large.log', name: 'large.log', type: 'file' },
      { path: 'README.md', name: 'README.md', type: 'file' },
    ],
    truncated: false,
  });
  expect((await ask('project.ListFiles', { path: 'src' })).entries).toMatchObject([
    { path: 'src/茶.js' },
  ]);
  const { content_base64, ...large } = await ask('project.ReadFile', { path: 'large.log' });
  expect(large).toMatchObject({ mime: 'text/plain', size: 1_200_000, truncated: true });
  expect(Buffer.from(content_base64, 'base64')).toHaveLength(1024 * 1024);
});

// Only some users of Windows may make such links.
it.skipIf(process.platform === 'win32')(
  'keeps secrets, and everything outside the project, to itself',
  async () => {
    await writeFile(path.join(folder, '.env'), 'KEY=1');
    await writeFile(path.join(folder, '.env.example'), 'KEY=');
    await symlink('/etc', path.join(folder, 'up'));
    for (const file of [
      '.env',
      '.env/.',
      '.git/config',
      'deploy/id_rsa',
      '../x',
      '/etc/hosts',
      'up/hosts',
      '',
    ]) {
      await expect(ask('project.ReadFile', { path: file }), file).rejects.toMatchObject(NOT_FOUND);
    }
    for (const place of ['..', 'up', 'README.md', 'missing']) {
      await expect(ask('project.ListFiles', { path: place }), place).rejects.toMatchObject(
        NOT_FOUND,
      );
    }
    expect(await ask('project.ReadFile', { path: '.env.example' })).toMatchObject({ size: 4 });
  },
);

it('has no files, commits or changes of a folder that is on the user’s computer', async () => {
  Object.assign(bench.state.projects.get('p1')!, { run_location: 'local' });
  bench.addSession({ session_id: 's1', project_id: 'p1', standalone: false });
  const asked = {
    'project.SessionDiff': { session_id: 's1' },
    'project.ListFiles': {},
    'project.ReadFile': { path: 'README.md' },
    'project.ListCommits': {},
    'project.GetCommit': { sha: 'HEAD' },
  };
  for (const [id, params] of Object.entries(asked)) {
    await expect(ask(id as keyof typeof asked, params)).rejects.toMatchObject({
      details: { reason: 'project_not_on_cloud' },
    });
  }
});
