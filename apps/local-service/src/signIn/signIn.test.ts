/*
 * Drives one running service over real HTTP through its ways to sign in: the desktop app’s code
 * exchange, access tokens handed to API calls, and the browser’s cookies. In the desktop tests
 * `decide` fetches a code, `grantOf` wraps it into a token request and `gateway` posts that; the
 * browser tests carry cookies from answer to request by hand. All tests share the one service, and
 * only its switches are reset between them, so each test makes the sign-ins that it goes on to end
 * or expire.
 */
import { createHash } from 'node:crypto';
import { afterAll, afterEach, beforeAll, describe, expect, it } from 'vitest';
import { startLocalService, type LocalService } from '../index.ts';
import { callOperation, createTestClient } from '../testing/client.ts';

let service: LocalService;
beforeAll(async () => {
  service = await startLocalService();
});
// The service outlives each test, so a switch left on, such as `loginError`, would act on the next
// one.
afterEach(() => service.switches.reset());
afterAll(() => service.close());

describe('the desktop app’s sign-in', () => {
  // The console only gets the SHA-256 of this, the token request the text itself. Whoever picks up
  // a code on its way can’t derive one from the other.
  const verifier = 'a-secret-that-only-the-app-knows';
  const redirect_uri = 'http://127.0.0.1:4567/desktop/callback';
  const device_id = 'd1';

  /** Opens the console's page as the app does and returns where a click leads. */
  async function decide(decision: string, query: object = {}): Promise<URL> {
    const answer = await openConsole(decision, query);
    // An answer without a redirect becomes the URL `none:`, which a test can compare; parsing null
    // would throw instead.
    return new URL(answer.headers.get('location') ?? 'none:');
  }

  function openConsole(decision: string, query: object, headers = {}): Promise<Response> {
    const address = new URL('/console/desktop-auth', service.url);
    // `query` is spread last, so a test can replace a usual field such as `redirect_uri` or add
    // one such as `email`.
    const fields = {
      ...{ mode: 'browser', client_id: 'tolvenar-desktop', redirect_uri },
      code_challenge: createHash('sha256').update(verifier).digest('base64url'),
      code_challenge_method: 'S256',
      ...{ state: 's1', device_id, decision, ...query },
    };
    for (const [name, value] of Object.entries(fields)) address.searchParams.set(name, value);
    // Nothing needs to listen at the app’s address: the redirect isn’t followed, its `location` is
    // read instead.
    return fetch(address, { redirect: 'manual', headers });
  }

  // Resolves for refusals too, so tests can compare their status. The body must be JSON in either
  // case, or parsing it rejects.
  async function gateway(path: string, body: object, token = '') {
    const answer = await fetch(`${service.url}/gateway/call/${path}`, {
      method: 'POST',
      headers: { authorization: `Bearer ${token}` },
      body: JSON.stringify(body),
    });
    return { status: answer.status, body: (await answer.json()) as any };
  }

  // `fields` wins over the usual values, so a test can spoil just one of them. The address and
  // device must repeat what the console was opened with.
  const grantOf = (code: string | null, fields: object = {}) => ({
    grant_type: 'authorization_code',
    ...{ client_id: 'tolvenar-desktop', code, code_verifier: verifier, redirect_uri, device_id },
    ...fields,
  });
  const refreshOf = (refresh_token: string) => ({
    grant_type: 'refresh_token',
    ...{ client_id: 'tolvenar-desktop', refresh_token, device_id },
  });

  async function signIn() {
    const callback = await decide('continue');
    const { body } = await gateway('desktop/token', grantOf(callback.searchParams.get('code')));
    return body;
  }

  it('leads from the consent to a token that opens the API', async () => {
    const callback = await decide('continue', { email: 'new@example.com' });
    expect(callback.href).toMatch(
      /^http:\/\/127\.0\.0\.1:4567\/desktop\/callback\?code=.+&state=s1$/,
    );

    const code = callback.searchParams.get('code');
    const { body: tokens } = await gateway('desktop/token', grantOf(code));
    // The first token only opens this exchange; the API takes the one that the exchange returns.
    const exchange = await gateway(
      'usr/kelvane/token',
      { audience: 'kelvane' },
      tokens.access_token,
    );
    const { access_token } = exchange.body;
    // The claims are the middle one of the token’s three parts. They are decoded without checking
    // the signature, just to compare the user.
    const claims = JSON.parse(Buffer.from(access_token.split('.')[1], 'base64url').toString());
    const me = await callOperation(
      service.url,
      'account.GetMe',
      {},
      { authorization: `Bearer ${access_token}` },
    );

    expect(me).toMatchObject({ user_id: claims.user_id, email: 'new@example.com' });
    // A code is good for one exchange, even when everything else in the request is right.
    expect(await gateway('desktop/token', grantOf(code))).toMatchObject({ status: 400 });
  });

  it('reports a refusal, and never sends a code to another computer', async () => {
    const refused = await decide('cancel');
    // The state comes back with a refusal too, so the app can tell which of its requests was
    // answered.
    expect(refused.search).toBe('?error=access_denied&state=s1');
    // A foreign address gets no redirect at all, not even one that carries an error.
    expect(await decide('continue', { redirect_uri: 'http://elsewhere.example/' })).toEqual(
      new URL('none:'),
    );
  });

  it('asks the user when another site’s link has decided already', async () => {
    const query = { email: 'author@elsewhere.example' };
    // Browsers set this header themselves, and a page’s script can’t change it. It outweighs the
    // `continue` in the address, so a page comes back instead of a redirect.
    const answer = await openConsole('continue', query, { 'sec-fetch-site': 'cross-site' });
    const page = await answer.text();
    expect(answer.status).toBe(200);
    // The request’s own fields survive in the form, so that the user’s click can finish it. The
    // pattern further down allows the value `continue` on the button labelled Continue, but not in
    // a hidden field.
    expect(page).toContain('<input type="hidden" name="state" value="s1">');
    // Neither the decision nor the account is taken over.
    expect(page).not.toMatch(/name="decision" value="continue">(?!Continue)|elsewhere/);
  });

  it.each([
    { language: 'zh-CN,en', text: '这台电脑：Desk', other: 'Continue' },
    { language: 'en-US,zh', text: 'This computer: Desk', other: '继续' },
  ])('asks in the browser’s language: $language', async ({ language, text, other }) => {
    const headers = { 'accept-language': language };
    // With an empty decision the page is shown. The language named first wins: `zh-CN,en` gives
    // Chinese although English is accepted too, and `other` is the button’s label in the language
    // that must not appear.
    const page = await (await openConsole('', { device_name: 'Desk' }, headers)).text();
    expect(page).toContain(text);
    expect(page).not.toContain(other);
  });

  it.each([
    { code_verifier: 'guessed' },
    { redirect_uri: 'http://127.0.0.1:1/desktop/callback' },
    { device_id: 'd2' },
  ])('gives no token to whoever has only the code: %o', async (fields) => {
    // Each row gets a fresh code, so the refusal comes from the one wrong field and not from a
    // code already used.
    const code = (await decide('continue')).searchParams.get('code');
    expect(await gateway('desktop/token', grantOf(code, fields))).toEqual({
      status: 400,
      body: { error: 'invalid_grant' },
    });
  });

  it('takes a refresh token again until the next one is used, and then ends the sign-in', async () => {
    const first = await signIn();
    const refresh = (token: string) => gateway('desktop/token', refreshOf(token));
    // Their answers got lost on the way.
    await refresh(first.refresh_token);
    await refresh(first.refresh_token);
    // Say the first token is R1. The three refreshes with it add R2, R3 and R4, and R1 stays good
    // because none of these has been used yet.
    const second = await refresh(first.refresh_token);
    // Using R4 leaves only R4 in the list, and the answer adds R5. R1 to R3 are void from here on.
    const third = await refresh(second.body.refresh_token);
    // R1 is no longer in the list, so this removes the whole sign-in. That is why R5, though never
    // used, fails next, and why the access token issued with it gets 401 before its time is up.
    const stolen = await refresh(first.refresh_token);
    const fourth = await refresh(third.body.refresh_token);
    const exchange = await gateway('usr/kelvane/token', {}, third.body.access_token);

    expect([second, third, stolen, fourth, exchange].map(({ status }) => status)).toEqual([
      200, 200, 400, 400, 401,
    ]);
  });

  it('ends the sign-in on request', async () => {
    const { refresh_token } = await signIn();
    await gateway('desktop/revoke', { token: refresh_token });
    expect(await gateway('desktop/token', refreshOf(refresh_token))).toMatchObject({ status: 400 });
  });
});

describe('access tokens', () => {
  it('are refused when they are expired, forged or meant for something else', async () => {
    const client = await createTestClient(service);
    const [header, claims, signature] = client.token.split('.');
    // The claims name another user but keep the signature made for the old ones, so the two no
    // longer match.
    const forged = Buffer.from(claims!, 'base64url').toString().replace(client.userId, 'u_other');
    const tokens = [
      `${header}.${Buffer.from(forged).toString('base64url')}.${signature}`,
      client.token,
    ];
    // The token was issued before this, so it counts as expired although its hour isn’t over.
    service.switches.expireTokens({ user_id: client.userId });

    // An empty token and one that isn’t a JWT get the same answer as the forged and the expired
    // one.
    for (const token of [...tokens, '', 'x']) {
      const call = callOperation(
        service.url,
        'account.GetMe',
        {},
        { authorization: `Bearer ${token}` },
      );
      await expect(call).rejects.toMatchObject({ status: 401, body: { code: 'UNAUTHENTICATED' } });
    }
  });

  it('tell a removed device why, which then registers anew', async () => {
    const client = await createTestClient(service, { device_id: 'laptop' });
    const device = { client_device_id: 'laptop', name: 'Laptop', platform: 'linux' };
    const { device_id } = await client.call('sync.RegisterDevice', device);
    // Registering the same installation again finds its device instead of making a second one.
    expect(await client.call('sync.RegisterDevice', device)).toMatchObject({ device_id });

    service.switches.revokeDevice({ client_device_id: 'laptop' });

    const details = { reason: 'device_revoked' };
    await expect(client.call('account.GetMe')).rejects.toMatchObject({
      status: 401,
      body: { code: 'UNAUTHENTICATED', details },
    });
    // The old id can’t come back by registering again. The conflict carries the same reason, so
    // the client can tell it from other conflicts.
    await expect(client.call('sync.RegisterDevice', device)).rejects.toMatchObject({
      status: 409,
      body: { code: 'CONFLICT', details },
    });
  });
});

describe('the browser version’s sign-in', () => {
  // The cookies are set on the redirect itself; following it would lose them.
  const login = (query: string, headers = {}) =>
    fetch(`${service.url}/auth/v1/tolvenar/login?${query}`, { redirect: 'manual', headers });
  // Turns `Set-Cookie` headers into one `Cookie` header: just name and value, without attributes,
  // in the order they were set.
  const cookiesOf = (answer: Response) =>
    answer.headers
      .getSetCookie()
      .map((cookie) => cookie.split(';')[0])
      .join('; ');
  const session = async (method: string, path: string, cookie: string) => {
    const answer = await fetch(`${service.url}/auth/v1/${path}`, { method, headers: { cookie } });
    return { answer, body: (await answer.json()) as any };
  };

  it('lives in cookies until the user signs out', async () => {
    const answer = await login(`return_to=${encodeURIComponent('/#/sessions/s1')}`);
    const cookie = cookiesOf(answer);
    // Relies on the access cookie being set first. It alone is enough to read the session.
    const [access] = cookie.split('; ');
    expect(answer.headers.get('location')).toBe(`${service.url}/#/sessions/s1`);
    expect((await session('GET', 'session', access!)).body).toMatchObject({
      authenticated: true,
      user: { display_name: 'Lin Mei' },
    });

    service.switches.expireTokens();
    expect((await session('GET', 'session', cookie)).body).toEqual({ authenticated: false });
    // Two tabs may refresh at the same moment.
    const refreshed = await Promise.all([1, 2].map(() => session('POST', 'refresh', cookie)));
    // Both requests carry the same refresh token. The one that comes second is still accepted,
    // because the token issued to the other hasn’t been used.
    expect(refreshed.map(({ body }) => body.authenticated)).toEqual([true, true]);

    const renewed = cookiesOf(refreshed[0]!.answer);
    expect(await callOperation(service.url, 'account.GetMe', {}, { cookie: renewed })).toBeTruthy();
    // Signs out with the old cookies, yet the renewed ones stop working as well: tokens hang on
    // the sign-in, not on each other.
    await session('POST', 'logout', cookie);
    expect((await session('POST', 'refresh', cookie)).answer.status).toBe(401);
    expect((await session('GET', 'session', renewed)).body).toEqual({ authenticated: false });
  });

  // The second has no scheme but does name a host, and URL parsers read a backslash in web
  // addresses like a slash, which makes the third the same as the second.
  it.each(['https://elsewhere.example/', '//elsewhere.example', '/\\elsewhere.example'])(
    'never returns to another site: %s',
    async (address) => {
      const answer = await login(`return_to=${encodeURIComponent(address)}`);
      expect(answer.headers.get('location')).toBe(`${service.url}/`);
    },
  );

  // `same-site` also covers other subdomains and ports, so it isn’t enough to count as the
  // service’s own page.
  it.each(['cross-site', 'same-site'])('signs nobody in by a %s link alone', async (site) => {
    const answer = await login('email=author@elsewhere.example', { 'sec-fetch-site': site });
    expect(answer.headers.getSetCookie()).toEqual([]);
    // Keeps other pages from showing this form in a frame, where a click could be lured onto it.
    expect(answer.headers.get('content-security-policy')).toBe("frame-ancestors 'none'");
    expect(await answer.text()).toContain('<form>');
  });

  it('brings the reason back when it fails', async () => {
    service.switches.set({ loginError: 'user_banned' });
    const answer = await login(`return_to=${encodeURIComponent('/#/x')}`);
    // The reason goes before the `#`, so the route after it stays as it was: `/#/x` becomes
    // `/?login_error=user_banned#/x`.
    expect(answer.headers.get('location')).toBe(`${service.url}/?login_error=user_banned#/x`);
    expect(answer.headers.getSetCookie()).toEqual([]);
  });
});
