import { afterAll, beforeAll, beforeEach, describe, expect, it } from 'vitest';
import { startLocalService, type LocalService } from '../index.ts';
import { createTestClient, type TestClient } from '../testing/client.ts';

let service: LocalService;
let client: TestClient;
let aheadMs = 0;
beforeAll(async () => {
  service = await startLocalService({ appScheme: 'tea', now: () => Date.now() + aheadMs });
});
beforeEach(async () => {
  // Nobody's sign-in outlasts the tests of what expires.
  client = await createTestClient(service, { email: 'ann@example.com' });
});
afterAll(() => service.close());

interface Wanted {
  provider?: string;
  from?: 'desktop' | 'web';
  decision?: string;
  account?: string;
  [field: string]: unknown;
}

/** Begins a connection, decides on its page, and returns the page and its link to the app. */
async function decide({ provider = 'github', from = 'desktop', ...wanted }: Wanted) {
  const { decision = 'allow', account = '', headers, ...fields } = wanted;
  const started = await client.call('connector.StartConnect', {
    provider,
    client: from,
    ...fields,
  });
  const address = new URL(started.authorize_url);
  address.searchParams.set('decision', decision);
  address.searchParams.set('account', account);
  const answer = await fetch(address, { headers: headers as HeadersInit });
  const text = await answer.text();
  const link = /<a href="([^"]+)"/.exec(text)?.[1]?.replaceAll('&#38;', '&');
  return { address, text, link: link ? new URL(link) : undefined };
}

const finishOf = (link?: URL) => ({ finish: link?.searchParams.get('finish') });
const grants = async (of = client) => (await of.call('connector.ListGrants')).grants;
const forbidden = { body: { code: 'FORBIDDEN' } };

describe('an account is connected', () => {
  it('by the app that its user’s consent leads back to, once', async () => {
    const { link } = await decide({ account: 'ann' });
    expect(link?.href).toMatch(/^tea:\/\/oauth\/github\/callback\?status=pending&finish=.{32}$/);
    expect(await grants()).toEqual([]);

    const finish = finishOf(link);
    expect(await client.call('connector.FinishConnect', finish)).toEqual({
      ...{ provider: 'github', status: 'connected' },
    });
    const [grant] = await grants();
    expect(grant).toMatchObject({ provider: 'github', status: 'active', account_login: 'ann' });
    const { connector_ref } = grant;
    const { repos } = await client.call('connector.ListGithubRepos', { connector_ref });
    expect(repos).not.toEqual([]);
    await expect(client.call('connector.FinishConnect', finish)).rejects.toMatchObject(forbidden);
  });

  it('at once from a browser, as far as the user allows it', async () => {
    const fields = { provider: 'gmail', from: 'web', scope_tier: 'read_send' } as const;
    const { text, link } = await decide({ ...fields, decision: 'sending' });
    expect(text).toContain('Connected Gmail');
    expect(link).toBeUndefined();
    expect(await grants()).toContainEqual(
      expect.objectContaining({
        account_email: 'ann@example.com',
        scope_tier: 'read_send',
        granted_scopes: ['https://www.googleapis.com/auth/gmail.send'],
      }),
    );
  });
});

it('takes the place of an account whose access has ended', async () => {
  const user = await createTestClient(service, { email: 'expired@example.com' });
  const row = {
    connector_ref: 'old',
    user_id: user.userId,
    provider: 'figma',
    account_label: 'old',
  };
  const put = { table: 'connector-grants', id: 'old', row: { ...row, status: 'needs_reauth' } };
  service.switches.put(put);
  client = user;
  await decide({ provider: 'figma', from: 'web', account: 'new' });
  expect(await grants()).toMatchObject([
    { account_label: 'old', status: 'revoked' },
    { account_label: 'new', status: 'active' },
  ]);
});

describe('nothing is connected', () => {
  it('by another user, or too late', async () => {
    const stranger = await createTestClient(service, { email: 'eve@example.com' });
    const finish = finishOf((await decide({ provider: 'notion' })).link);
    await expect(stranger.call('connector.FinishConnect', finish)).rejects.toMatchObject(forbidden);
    expect(await grants(stranger)).toEqual([]);

    const late = finishOf((await decide({ provider: 'notion' })).link);
    aheadMs += 5 * 60_000;
    await expect(client.call('connector.FinishConnect', late)).rejects.toMatchObject(forbidden);
  });

  it('when the user declines, or the page is asked a second time', async () => {
    const { link, address } = await decide({ provider: 'slack', decision: 'decline' });
    expect(link?.href).toBe(
      'tea://oauth/connector/callback?connector=slack&status=error&reason=access_denied',
    );
    address.searchParams.set('decision', 'allow');
    expect((await fetch(address)).status).toBe(400);
  });

  it('by a link on another site', async () => {
    const headers = { 'sec-fetch-site': 'cross-site' };
    const { text } = await decide({ provider: 'figma', from: 'web', headers });
    expect(text).toContain('<form>');
    expect(await grants()).not.toContainEqual(expect.objectContaining({ provider: 'figma' }));
  });

  it('in place of another account', async () => {
    await decide({ provider: 'linear', from: 'web', account: 'first' });
    const { link } = await decide({ provider: 'linear', account: 'second' });
    expect(await client.call('connector.FinishConnect', finishOf(link))).toMatchObject({
      ...{ status: 'error', reason: 'account_mismatch' },
    });
  });
});
