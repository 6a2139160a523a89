/*
 * Checks how a policy is fetched, read and applied to the running version. `answer` feeds a
 * made-up response through `fetchVersionPolicy`.
 */
import { expect, it } from 'vitest';
import { fetchVersionPolicy, requiredVersion, VersionPolicyHttpError } from './versionPolicy.ts';

const answer = (body: unknown, status = 200) =>
  fetchVersionPolicy('https://s.test/', async (url, options) => {
    // The base address ends in a slash, which must not be doubled, and redirects have to be
    // refused.
    expect([url, options?.redirect]).toEqual(['https://s.test/v1/client-versions', 'error']);
    return new Response(typeof body === 'string' ? body : JSON.stringify(body), { status });
  });

it('takes the first entry for desktop apps, and no version of absurd length', async () => {
  const entry = (min_version: unknown) => ({ client: 'desktop', min_version, more: 1 });
  const clients = [null, { client: 'web', min_version: '9.0.0' }, entry('1.3.0'), entry('2.0.0')];
  expect(await answer({ clients })).toEqual({ min_version: '1.3.0' });
  // One character over the limit of 64: the entry is found, so the result is an empty policy and
  // not null.
  expect(await answer({ clients: [entry('1'.repeat(65))] })).toEqual({});
  expect(await answer({ clients: 'none' })).toBeNull();
});

it('fails for a refusal, an endless answer and one that is no JSON', async () => {
  await expect(answer('', 401)).rejects.toEqual(new VersionPolicyHttpError(401));
  // The two quotes bring the text to 65,538 characters, over the limit of 65,536.
  await expect(answer(`"${'x'.repeat(65_536)}"`)).rejects.toThrow('版本策略响应过大');
  await expect(answer('<html>')).rejects.toThrow(SyntaxError);
});

// A minimum that can't be compared demands nothing.
it.each([
  ['1.4.0', '1.3.9', null],
  ['1.3.0', '1.3.9', '1.3.9'],
  ['1.3.0', 'newest', null],
  ['1.3.0', undefined, null],
])('version %s with the minimum %s has to reach %s', (running, min_version, required) => {
  expect(requiredVersion(running, { min_version })).toBe(required);
});
