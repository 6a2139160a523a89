/*
 * Checks that the key is a hash of machine and account, and that it is missing whenever either
 * can't be confirmed. A mocked tool supplies the machine's id.
 */
import { createHash } from 'node:crypto';
import { expect, it, vi } from 'vitest';
import { createHardwareKey } from './hardwareKey.ts';

const uuid = '564D1A2B-0000-4abc-8DEF-0123456789AB';
const output = `    "IOPlatformSerialNumber" = "C02"\n    "IOPlatformUUID" = "${uuid}"\n`;

it('hashes the machine with the signed-in user, reading the machine once', async () => {
  // The first reading fails and must not be remembered, or the key would be missing for the whole
  // run.
  const run = vi.fn(async () => output).mockRejectedValueOnce(new Error('busy'));
  const key = createHardwareKey({ signedInUserId: async () => 'u1', platform: 'darwin', run });
  expect(await key.getForSignedIn('u1')).toBeUndefined();

  const expected = createHash('sha256').update(`${uuid}:u1`).digest('hex');
  const keys = await Promise.all([key.getForSignedIn('u1'), key.getForSignedIn('u1')]);
  expect(keys).toEqual([expected, expected]);
  // One failed call and one good one, which both parallel requests share.
  expect(run).toHaveBeenCalledTimes(2);
});

// A rejected user lookup counts as nobody signed in, so the call gives undefined instead of
// throwing.
it.each<{ why: string; platform: NodeJS.Platform; signedInUserId: () => Promise<string> }>([
  { why: 'another user', platform: 'darwin', signedInUserId: async () => 'u2' },
  { why: 'another system', platform: 'linux', signedInUserId: async () => 'u1' },
  { why: 'no network', platform: 'darwin', signedInUserId: () => Promise.reject(new Error()) },
])('has no key for $why', async ({ platform, signedInUserId }) => {
  const key = createHardwareKey({ signedInUserId, platform, run: async () => output });
  expect(await key.getForSignedIn('u1')).toBeUndefined();
});
