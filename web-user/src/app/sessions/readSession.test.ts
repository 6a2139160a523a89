import type { Session } from '@qd/contracts/session.ts';
import { createApiClient } from '@qd/core/api/client.ts';
import { createSessionsStore } from '@qd/core/stores/sessions.ts';
import { createFakeScheduler } from '@qd/core/testing/fakeScheduler.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { expect, it } from 'vitest';
import { readSession } from './readSession.ts';

it('keeps what was told after an older question that is still under way', async () => {
  const answers: ((record: Session) => void)[] = [];
  const api = createApiClient({
    runtime: {
      scheduler: createFakeScheduler(),
      randomId: () => 'id',
      http: {
        send: () =>
          new Promise((resolve) => {
            answers.push((record) =>
              resolve({ status: 200, headers: {}, text: async () => JSON.stringify(record) }),
            );
          }),
      },
    },
    auth: {
      mode: 'cookie',
      getToken: async () => null,
      refresh: async () => false,
      onUnauthenticated: () => {},
    },
  });
  const sessions = createSessionsStore();
  const queued = fakeSession({ state: 'queued', revision: 1 });
  const { session_id } = queued;
  const shownState = () => sessions.getState().byId.get(session_id)?.state;
  const read = () => readSession({ api, stores: { sessions } }, session_id);
  sessions.upsertSessions([queued]);
  const early = read();
  await expect.poll(() => answers.length).toBe(1);
  sessions.receiveNews(session_id, { state: 'running' });
  const late = read();
  answers[0]!(queued);
  await early;
  expect(shownState()).toBe('running');
  await expect.poll(() => answers.length).toBe(2);
  answers[1]!({ ...queued, state: 'idle', revision: 2 });
  await late;
  expect(shownState()).toBe('idle');
});
