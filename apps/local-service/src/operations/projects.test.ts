/*
 * Drives the project operations from outside, through a client that calls a running local service.
 * All tests share that service, its projects and its clock, which runs ahead of real time by
 * aheadMs and isn't set back between tests. A test that changes a switch therefore has to reset it
 * for the ones after it.
 */
import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import path from 'node:path';
import { afterAll, beforeAll, describe, expect, it } from 'vitest';
import { startLocalService, type LocalService } from '../index.ts';
import { createTestClient, type TestClient } from '../testing/client.ts';
import { ownSitePort } from '../testing/ownSitePort.ts';

let service: LocalService;
let client: TestClient;
let aheadMs = 0;
beforeAll(async () => {
  // Reads aheadMs at each call, so a test moves the service's time by adding to it, without
  // waiting.
  const now = () => Date.now() + aheadMs;
  service = await startLocalService({ pace: 0, now, firstSitePort: ownSitePort() });
  client = await createTestClient(service);
});
afterAll(() => service.close());

const create = (fields: object = {}) =>
  client.call('project.CreateProject', { name: 'Garden', ...fields });
const folderOf = (project_id: string) => service.state.projects.get(project_id)!.localDir;

describe('a new project', () => {
  it('gets ready step by step, and holds the files of its template', async () => {
    const { project_id, state } = await create({ template: 'node_ts' });
    const states = [state];
    // The ages are about 0, 2 and 5 seconds. The states change at 1.5 and 4 seconds, which leaves
    // a slow machine at least a second before a step would show the wrong state.
    for (const stepMs of [2_000, 3_000]) {
      aheadMs += stepMs;
      states.push((await client.call('project.GetProject', { project_id })).state);
    }
    expect(states).toEqual(['creating', 'initializing', 'ready']);
    const { entries } = await client.call('project.ListFiles', { project_id, path: 'src' });
    expect(entries.map(({ name }: { name: string }) => name)).toContain('server.ts');
    const readme = await readFile(path.join(folderOf(project_id), 'README.md'), 'utf8');
    expect(readme).toContain('# Garden');
  });

  it('on the user’s computer is ready at once and needs no plan', async () => {
    // One switch serves both halves: the local project must come through without a plan, while the
    // cloud project must be refused for the lack of it.
    service.switches.set({ planMissing: true });
    const local = { run_location: 'local', local_origin: 'folder', local_path_hash: 'ab12' };
    expect(await create(local)).toMatchObject({ ...local, state: 'ready' });
    await expect(create()).rejects.toMatchObject({ body: { code: 'PLAN_REQUIRED' } });
    service.switches.reset();
  });

  // The blank name passes as text but is empty once trimmed; the other value matches no known
  // template.
  it.each([{ name: ' ' }, { template: 'none' }])('is not made from %o', async (fields) => {
    await expect(create(fields)).rejects.toMatchObject({ body: { code: 'INVALID_ARGUMENT' } });
  });
});

it('keeps the settings that a change doesn’t name', async () => {
  const { project_id } = await create();
  await client.call('project.UpdateProject', { project_id, description: 'Beds', base_branch: 'x' });
  // The empty branch is a given value and must replace 'x', while the description is absent here
  // and must stay 'Beds'.
  const changes = { commit_mode: 'custom', ship_prompt: 'Ask me', base_branch: '' };
  await client.call('project.UpdateProject', { project_id, ...changes });
  const project = await client.call('project.GetProject', { project_id });
  expect(project).toMatchObject({ name: 'Garden', description: 'Beds', ...changes });
  await expect(
    client.call('project.UpdateProject', { project_id, commit_mode: 'none' }),
  ).rejects.toMatchObject({ body: { code: 'INVALID_ARGUMENT' } });
});

it('takes its folder and running sites along when it is deleted, and archives its chats', async () => {
  const { project_id } = await create({ template: 'node_ts' });
  const folder = folderOf(project_id);
  const { session_id } = await client.call('session.CreateSession', { project_id });
  const socket = await client.connect();
  // Subscribed before the message is sent, so that the frame with the site's port can't be missed.
  socket.subscribe(session_id);
  await client.call('session.SendMessage', { session_id, clientMsgId: 'c1', text: '#serve' });
  const { data } = await socket.frame(({ data }) => data?.payload?.ports?.length);
  const site = `http://localhost:${data.payload.ports[0].port}`;
  expect((await fetch(site)).ok).toBe(true);

  await client.call('project.DeleteProject', { project_id });
  // The request itself must fail, since nothing listens on the port any more. An error page from a
  // live server would not be enough.
  await expect(fetch(site)).rejects.toThrow();
  expect(existsSync(folder)).toBe(false);
  const session = await client.call('session.GetSession', { session_id });
  expect(session.state).toBe('archived');
  await expect(client.call('project.GetProject', { project_id })).rejects.toMatchObject({
    status: 404,
  });
  socket.close();
});
