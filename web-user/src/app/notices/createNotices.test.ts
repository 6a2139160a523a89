import { expect, it } from 'vitest';
import { createNotices } from './createNotices.ts';

it('leaves a failure resolved that ended while its retry was still failing', async () => {
  const notices = createNotices();
  const answer = Promise.withResolvers<void>();
  const retry = () => answer.promise;
  const id = notices.push('a', { code: 'offline', message: '' }, { retry });
  const retried = notices.retry('a', id);
  notices.dispatch('a', { type: 'retryOk', id });
  answer.reject(new Error('still gone'));
  await retried;
  expect(notices.find('a', id)).toMatchObject({ state: 'ok', count: 1 });
});
