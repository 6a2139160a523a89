import type { Project } from '@qd/contracts/project.ts';
import { createFakeScheduler } from '@qd/core/testing/fakeScheduler.ts';
import { expect, it, vi } from 'vitest';
import type { Services } from '#app/services/services.ts';
import { createEnvSetup, needsAttention } from './envSetup.ts';

const DRAFT = {
  ...{ env_definition_id: 'd1', project_id: 'p1', setup: 'npm ci', start: 'npm start' },
  required_env: [{ name: 'KEY' }],
};

/** A page for project `p1`, whose record the test changes as the service would. */
function openPage(fields: Partial<Project> = {}) {
  const project: Project = { project_id: 'p1', workspace_id: 'w1', ...fields };
  const answers: Record<string, (body: any) => unknown> = {
    'project.GetProject': () => ({ ...project }),
    'secrets.ListSecrets': () => ({ secrets: [] }),
    'project.RecommendEnvDefinition': () => {
      project.missing_env = ['KEY'];
      return DRAFT;
    },
    'project.ListEnvDefinitions': () => ({ definitions: [DRAFT] }),
    'secrets.PutSecret': ({ name }) => ({ secret_id: `id of ${name}` }),
    'project.RunSetup': () => {
      Object.assign(project, { env_status: 'running', missing_env: [] });
      return { env_definition_id: 'd2' };
    },
    'project.GetSetupLog': () => ({ execution_id: 'e1' }),
  };
  const call = vi.fn(async (operation: string, body: unknown) => answers[operation]!(body));
  const scheduler = createFakeScheduler();
  const onProjectChange = vi.fn();
  const setup = createEnvSetup({
    ...{ projectId: 'p1', call: call as Services['call'], scheduler, onProjectChange },
    nowMs: scheduler.now,
  });
  const bodiesOf = (id: string) => call.mock.calls.filter(([op]) => op === id).map(([, b]) => b);
  return { project, answers, setup, scheduler, bodiesOf, state: setup.store.getState };
}

const SECRET = { id: 'KEY', key: ' KEY ', value: 's3cret', saved: false };
const FORM = { setup: 'npm ci', start: 'npm start', secrets: [SECRET], vars: [] };

it('asks for one recommendation, however often the page is drawn', async () => {
  const { setup, scheduler, bodiesOf, state } = openPage();
  setup.open()();
  const close = setup.open();
  await scheduler.advance(0);
  close();
  setup.open();
  await scheduler.advance(10_000);
  expect(bodiesOf('project.RecommendEnvDefinition')).toHaveLength(1);
  expect(needsAttention(state())).toBe(true);
  expect(state().form?.secrets).toMatchObject([{ key: 'KEY', needs: true }]);
});

it('brings the review back after a failure, and runs the definition that it knows', async () => {
  const { setup, scheduler, answers, bodiesOf, state } = openPage();
  setup.open();
  await scheduler.advance(0);
  const { 'project.RunSetup': run } = answers;
  answers['project.RunSetup'] = () => Promise.reject(new Error('cut off'));
  await setup.finish(FORM, [false, false, false]);
  expect(state()).toMatchObject({ review: 'open', isFinishing: false });
  expect(state().error).toEqual(new Error('cut off'));
  expect(state().summary).toBeUndefined();

  answers['project.RunSetup'] = run!;
  await setup.finish(FORM, [false, false, false]);
  expect(bodiesOf('project.RunSetup').at(-1)).toEqual({
    project_id: 'p1',
    env_definition_id: 'd1',
  });
  const scope = { scope: 'project', scope_id: 'p1' };
  expect(bodiesOf('secrets.PutSecret').at(-1)).toEqual({
    ...{ ...scope, name: 'KEY', value: 's3cret', sensitive: true },
  });
  expect(state()).toMatchObject({
    ...{ error: undefined, review: undefined },
    summary: { setupChanged: false, secrets: ['KEY'], vars: 0 },
  });
  expect(JSON.stringify(state())).not.toContain('s3cret');
});

it('sends both scripts when one has changed by a blank', async () => {
  const { setup, scheduler, bodiesOf } = openPage({ env_status: 'failed' });
  setup.open();
  await scheduler.advance(0);
  await setup.finish({ ...FORM, start: 'npm start ' }, [false, false, false]);
  expect(bodiesOf('project.RunSetup')).toEqual([
    { project_id: 'p1', setup: 'npm ci', start: 'npm start ' },
  ]);
});

it('follows a setup to its end, and asks for nothing once the page has closed', async () => {
  const { setup, scheduler, project, bodiesOf, state } = openPage({ env_status: 'running' });
  const close = setup.open();
  await scheduler.advance(3_000);
  project.env_status = 'ready';
  await scheduler.advance(3_000);
  expect(state().project?.env_status).toBe('ready');
  const { length } = bodiesOf('project.GetProject');
  await scheduler.advance(60_000);
  expect(bodiesOf('project.GetProject')).toHaveLength(length);

  project.env_status = 'running';
  await setup.retry();
  close();
  await scheduler.advance(60_000);
  expect(scheduler.pendingCount()).toBe(0);
});

it('follows a setup that has begun, also when the project can’t be read right then', async () => {
  const { setup, scheduler, project, answers, state } = openPage({ env_status: 'failed' });
  setup.open();
  await scheduler.advance(0);
  const { 'project.GetProject': read } = answers;
  answers['project.GetProject'] = () => Promise.reject(new Error('cut off'));
  await setup.retry();
  answers['project.GetProject'] = read!;
  await scheduler.advance(3_000);
  expect(state().project?.env_status).toBe('running');
  project.env_status = 'ready';
  await scheduler.advance(3_000);
  expect(state().project?.env_status).toBe('ready');
  expect(scheduler.pendingCount()).toBe(0);
});
