import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { describe, expect, it } from 'vitest';
import type { ModelChoice } from './choice.ts';
import { switchCredentialFields, switchModelRequest } from './switchRequests.ts';

describe('a model switch', () => {
  const session = fakeSession({
    credential_source: 'user_subscription',
    subscription_provider: 'chatgpt',
    source_ref: 'sa_1',
  });

  it.each<{ why: string; choice: ModelChoice; fields: object }>([
    {
      why: 'keeps the session’s account when only the model changes',
      choice: {},
      fields: { subscription_provider: 'chatgpt', subscription_account_id: 'sa_1' },
    },
    {
      why: 'names another account in its full form',
      choice: { source: 'user_subscription', provider: 'chatgpt', ref: '2' },
      fields: { subscription_provider: 'chatgpt', subscription_account_id: 'sa_2' },
    },
    {
      why: 'takes no account along to another provider',
      choice: { source: 'user_subscription', provider: 'claude' },
      fields: { subscription_provider: 'claude' },
    },
    {
      why: 'takes no account along to a key',
      choice: { source: 'user_api_key', ref: 'own' },
      fields: { credential_source: 'user_api_key', byok_key_id: 'own' },
    },
    {
      why: 'names nothing besides the platform',
      choice: { source: 'gateway_issued', ref: 'own' },
      fields: { credential_source: 'gateway_issued' },
    },
  ])('$why', ({ choice, fields }) => {
    const expected = { credential_source: 'user_subscription', ...fields };
    expect(switchCredentialFields(choice, session)).toEqual(expected);
  });

  it('goes on with a session that waits for another source, and with no other', () => {
    const request = (fields: object) =>
      switchModelRequest(fakeSession(fields), { model: 'a', effort: 'high' }, { compact: false });
    expect(request({ state: 'paused', pause_reason: 'quota_exhausted' })).toEqual({
      session_id: 's1',
      model: 'a',
      credential_source: 'gateway_issued',
      reasoning_effort: 'high',
      confirm_compact: false,
      resume_paused: true,
    });
    expect(request({ state: 'paused', pause_reason: 'helper_offline' })).not.toHaveProperty(
      'resume_paused',
    );
  });
});
