import { createAccountStore } from '@qd/core/stores/account.ts';
import { expect, it, vi } from 'vitest';
import { onUserGone } from './appReset.ts';

it.each([
  { who: ['u1', 'unknown', 'u1'], times: 0, why: 'nobody has gone' },
  { who: ['u1', 'unknown', 'u2'], times: 1, why: 'another one has come unseen' },
  { who: ['unknown', 'u1'], times: 0, why: 'the first one was there all along' },
  { who: ['u1', 'signedOut', 'u1'], times: 1, why: 'a sign-out counts, whoever comes next' },
])('forgets the user $times times in $who: $why', ({ who, times }) => {
  const account = createAccountStore();
  const forget = vi.fn();
  onUserGone({ stores: { account } }, forget);
  for (const name of who) {
    const isNobody = name === 'unknown' || name === 'signedOut';
    account.setAccount(isNobody ? { status: name } : { status: 'signedIn', userId: name });
  }
  expect(forget).toHaveBeenCalledTimes(times);
});
