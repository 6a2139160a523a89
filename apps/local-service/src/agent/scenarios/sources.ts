import type { Session } from '@qd/contracts/session.ts';
import { fromNow, say, status, turn } from '../scenario.ts';

const MINUTE_MS = 60_000;

/** A session on the sample user's own subscription. */
const ON_SUBSCRIPTION: Partial<Session> = {
  model: 'claude-opus-5-5',
  credential_source: 'user_subscription',
  subscription_provider: 'claude',
  source_ref: 'sa_personal',
};

/** The subscription's hours are used up: the task waits for them, or for another source. */
export const limit = turn(
  say({ zh: '测试改到一半了。', en: 'Half of the tests are changed.' }),
  status(
    { status: 'run_failed' },
    {
      session: {
        ...ON_SUBSCRIPTION,
        state: 'paused',
        pause_reason: 'quota_exhausted',
        pause_detail: {
          subscription_account_id: 'sa_personal',
          subscription_provider: 'claude',
          window: 'five_hour',
          resets_at: fromNow(134 * MINUTE_MS),
        },
      },
    },
  ),
);

/** The user disconnects the subscription that the task runs on. */
export const disconnected = turn(
  say({ zh: '正在检查依赖。', en: 'Checking the dependencies.' }),
  status(
    { status: 'run_failed' },
    {
      session: {
        ...ON_SUBSCRIPTION,
        source_ref: 'sa_former',
        state: 'paused',
        pause_reason: 'subscription_account_removed',
        pause_detail: undefined,
      },
    },
  ),
);

/** One source after the other runs out, and none is left. */
export const exhausted = turn(
  say({ zh: '正在整理变更说明。', en: 'Writing up the changes.' }),
  status(
    { status: 'run_failed' },
    {
      session: {
        source_fallback: {
          exhausted: true,
          tried: [
            { src: 'user_subscription', gid: 'sa_personal' },
            { src: 'user_subscription', gid: 'sa_studio' },
            { src: 'gateway_issued' },
          ],
        },
      },
    },
  ),
);
