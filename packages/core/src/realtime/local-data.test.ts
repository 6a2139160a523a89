import { expect, it, vi } from 'vitest';
import { createFakeStorage } from '../testing/fakeStorage.ts';
import { clearRevokedSessionData } from './local-data.ts';

it('wipes what it can of a revoked device’s data, then tells what it could not', async () => {
  const storage = createFakeStorage({
    prefs: { sessionDataOwner: 'u1' },
    outbox: { s1: [] },
    sessionCache: { s1: {}, __index: {} },
  });
  vi.spyOn(storage, 'delete').mockRejectedValueOnce(new Error('Stuck'));
  await expect(clearRevokedSessionData(storage)).rejects.toThrow('Stuck');
  expect(storage.dump('prefs')).toEqual({ sessionDataOwner: '' });
  expect(storage.dump('sessionCache')).toEqual({});

  await clearRevokedSessionData(storage);
  expect(storage.dump('outbox')).toEqual({});
});
