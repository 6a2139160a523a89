import { writeFile } from 'node:fs/promises';
import path from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { createProjectFiles } from '../agent/projectFiles.ts';
import { git } from '../agent/git.ts';
import { startLocalService, type LocalService } from '../index.ts';
import { createTestClient, type TestClient } from '../testing/client.ts';

let service: LocalService;
let client: TestClient;
beforeAll(async () => {
  service = await startLocalService({ withSamples: true });
  client = await createTestClient(service);
});
afterAll(() => service.close());

const connector_ref = 'con_github';
const source = (repo_full_name: string) => ({ kind: 'github', repo_full_name, connector_ref });
const create = async (...names: string[]) => {
  const sources = names.map(source);
  const project = await client.call('project.CreateProject', { name: 'Shop', sources });
  return { ...project, localDir: service.state.projects.get(project.project_id)!.localDir };
};
const commit = (folder: string, file: string) =>
  createProjectFiles(folder).replace({ [file]: 'x' }, `Add ${file}`);

describe('the repositories on GitHub', () => {
  it('come in pages, by owner and by what the user looks for', async () => {
    const list = (params: object) =>
      client.call('connector.ListGithubRepos', { connector_ref, limit: 30, ...params });
    const names = new Set<string>();
    const sizes: number[] = [];
    for (let cursor: string | undefined = '0'; cursor !== undefined;) {
      const page: any = await list({ cursor });
      sizes.push(page.repos.length);
      for (const { full_name } of page.repos) names.add(full_name);
      cursor = page.next_cursor;
    }
    expect(sizes).toEqual([30, 30, 30, 5]);
    expect(names.size).toBe(95);
    expect(await list({ owner: 'lakeside-tea', q: 'BIRD-si' })).toMatchObject({
      ...{ total: 1, repos: [{ full_name: 'lakeside-tea/bird-site' }] },
    });
  });

  it.each([
    { owner: 'lin-mei', name: 'Tea-Shop', code: 'CONFLICT' },
    { owner: 'somebody', name: 'new', code: 'FORBIDDEN' },
    { owner: 'lin-mei', name: '../new', code: 'INVALID_ARGUMENT' },
  ])('get no new one called $owner/$name', async ({ code, ...repo }) => {
    const created = client.call('connector.CreateGithubRepo', { connector_ref, ...repo });
    await expect(created).rejects.toMatchObject({ body: { code } });
  });
});

it('puts the template into a repository made for the project', async () => {
  const repo = { connector_ref, owner: 'lin-mei', name: 'fresh', private: true };
  const { full_name } = await client.call('connector.CreateGithubRepo', repo);
  const fields = { name: 'Fresh', template: 'python', sources: [source(full_name)] };
  const { project_id } = await client.call('project.CreateProject', fields);
  const { entries } = await client.call('project.ListFiles', { project_id, path: '' });
  expect(entries).toContainEqual(expect.objectContaining({ name: 'main.py' }));
  const { repos } = await client.call('project.GetUnpushedChanges', { project_id });
  expect(repos[0].unpushed_commits).toHaveLength(1);
});

it('tells what was never pushed, in every repository of a project', async () => {
  const { project_id, localDir, sources } = await create('lin-mei/tea-api', 'lin-mei/tea-site');
  const check = () => client.call('project.GetUnpushedChanges', { project_id });
  expect(await check()).toMatchObject({ has_changes: false });

  await commit(path.join(localDir, 'tea-site'), 'page.html');
  await writeFile(path.join(localDir, '草稿.md'), '');
  expect(await check()).toMatchObject({
    has_changes: true,
    repos: [
      { repo_dir: '.', uncommitted: [{ path: '草稿.md', status: '??' }], unpushed_commits: [] },
      { repo_dir: 'tea-api', uncommitted: [], unpushed_commits: [] },
      {
        ...{ repo_dir: 'tea-site', source_id: sources[1].source_id, uncommitted: [] },
        unpushed_commits: [{ subject: 'Add page.html' }],
      },
    ],
  });
  await expect(
    client.call('project.GetUnpushedChanges', { project_id: 'p_recipes' }),
  ).rejects.toMatchObject({ body: { details: { reason: 'project_not_on_cloud' } } });
});

it('pulls what others have pushed, but never over the user’s own work', async () => {
  const [mine, theirs] = [await create('lin-mei/order-api'), await create('lin-mei/order-api')];
  const { project_id, localDir } = mine;
  const push = async (file: string) => {
    await commit(theirs.localDir, file);
    await git(theirs.localDir, 'push', '--quiet', 'origin', 'main');
  };
  const pull = () =>
    client.call('project.PullSource', { project_id, source_id: mine.sources[0].source_id });

  await push('one.txt');
  await pull();
  expect(await createProjectFiles(localDir).read('one.txt')).toBe('x');

  await writeFile(path.join(localDir, 'one.txt'), 'changed');
  await expect(pull()).rejects.toMatchObject({ body: { details: { reason: 'dirty_worktree' } } });
  await git(localDir, 'checkout', '--quiet', '.');
  await commit(localDir, 'mine.txt');
  await pull();
  await push('two.txt');
  await expect(pull()).rejects.toMatchObject({ body: { details: { reason: 'not_fast_forward' } } });
});

it('ends the failure of a project whose source can be reached again', async () => {
  const project_id = 'p_old_shop';
  const read = () => client.call('project.GetProject', { project_id });
  expect(await read()).toMatchObject({ state: 'failed' });
  await client.call('project.PullSource', { project_id, source_id: 'src_old_shop' });
  expect(await read()).toMatchObject({ state: 'ready' });
});

it('adds a repository to a sample project, pulls its first one, and leaves the files when one goes', async () => {
  const project_id = 'p_tea_shop';
  await client.call('project.PullSource', { project_id, source_id: 'src_tea_shop' });
  const added = { project_id, source: source('lin-mei/map-api') };
  const { source_id } = await client.call('project.AttachSource', added);
  expect(await client.call('project.AttachSource', added)).toEqual({ source_id });
  await client.call('project.DetachSource', { project_id, source_id });
  const { sources } = await client.call('project.GetProject', { project_id });
  expect(sources).toMatchObject([{ source_id: 'src_tea_shop' }]);
  const { entries } = await client.call('project.ListFiles', { project_id, path: 'map-api' });
  expect(entries).toMatchObject([{ name: 'README.md' }]);
});
