import { expect, it } from 'vitest';
import { readReleaseFeatures } from './releaseFeatures.ts';

it('remembers agents on this computer as the address says, and never in a release', () => {
  const kept = new Map<string, string>();
  const storage = {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => void kept.set(key, value),
    removeItem: (key: string) => void kept.delete(key),
  };
  const read = (search: string, release = false) =>
    readReleaseFeatures({ release, storage, search }).d1Harness;
  expect([read(''), read('?d1Harness=1'), read(''), read('?d1Harness=1', true)]).toEqual([
    false,
    true,
    true,
    false,
  ]);
  expect([read('?d1Harness=0'), read(''), kept.size]).toEqual([false, false, 0]);
});
