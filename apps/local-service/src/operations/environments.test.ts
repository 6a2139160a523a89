import { existsSync } from 'node:fs';
import path from 'node:path';
import { afterAll, beforeAll, expect, it, vi } from 'vitest';
import { startLocalService, type LocalService } from '../index.ts';
import { createTestClient, type TestClient } from '../testing/client.ts';

let service: LocalService;
let client: TestClient;
const project_id = 'p_newsletter';

beforeAll(async () => {
  service = await startLocalService({ withSamples: true, pace: 0 });
  client = await createTestClient(service);
});
afterAll(() => service.close());

const readProject = () => client.call('project.GetProject', { project_id });

it('drafts a project’s environment from its files, and tells which values are missing', async () => {
  expect(await client.call('project.RecommendEnvDefinition', { project_id })).toMatchObject({
    runtime: 'Node',
    setup: '#!/bin/bash\nset -e\nnpm install\nnpm test\n',
    start: 'npm start',
    required_env: [
      { name: 'MAIL_API_KEY', sensitive: true, scope_hint: 'project' },
      { name: 'SENDER_NAME', sensitive: false, suggested_value: 'Leaf & Kettle' },
    ],
  });
  const names = ['MAIL_API_KEY', 'SENDER_NAME', 'UNSUBSCRIBE_SECRET'];
  expect((await readProject()).missing_env.toSorted()).toEqual(names);

  const scope = { scope: 'project', scope_id: project_id };
  await client.call('secrets.PutSecret', { ...scope, name: 'MAIL_API_KEY', value: 'k' });
  expect((await readProject()).missing_env).not.toContain('MAIL_API_KEY');
});

it('checks a script without running it, and publishes what has passed', async () => {
  const { localDir } = service.state.projects.get(project_id)!;
  const trace = path.join(localDir, 'trace');
  const broken = { project_id, setup: `touch '${trace}'\nif true; then\n`, start: 'npm start' };
  await client.call('project.RunSetup', broken);
  const failed = await readProject();
  expect(failed).toMatchObject({ env_status: 'failed' });
  expect(failed.env_error).toMatch(/line 3: syntax error/);
  await expect(client.call('project.PublishEnvDefinition', { project_id })).rejects.toMatchObject({
    status: 409,
  });

  const whole = { ...broken, setup: `touch '${trace}'\n` };
  const { env_definition_id } = await client.call('project.RunSetup', whole);
  expect(await readProject()).toMatchObject({ env_status: 'ready' });
  expect(existsSync(trace)).toBe(false);
  const log = await client.call('project.GetSetupLog', { project_id });
  expect(log).toMatchObject({
    finished_at: expect.any(String),
    usage: { output_tokens: expect.any(Number) },
  });

  await client.call('project.PublishEnvDefinition', { project_id });
  expect(await readProject()).toMatchObject({ env_status: 'published' });
  const { definitions } = await client.call('project.ListEnvDefinitions', { project_id });
  expect(definitions[0]).toMatchObject({ env_definition_id, setup: whole.setup });
});

it('runs one setup at a time, which takes a while', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const slow = await startLocalService({ withSamples: true });
  const user = await createTestClient(slow);
  const project = { project_id: 'p_tasting_cards' };
  await user.call('project.RunSetup', project);
  expect(await user.call('project.GetProject', project)).toMatchObject({ env_status: 'running' });
  await expect(user.call('project.RunSetup', project)).rejects.toMatchObject({ status: 409 });
  expect(await user.call('project.GetSetupLog', project)).not.toHaveProperty('finished_at');

  vi.setSystemTime(Date.now() + 60_000);
  expect(await user.call('project.GetProject', project)).toMatchObject({ env_status: 'ready' });
  await slow.close();
});
