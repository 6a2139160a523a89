import { expect, it } from 'vitest';
import { withChatBucket } from './chatBucket.ts';
import { createPlatformStorage } from './platformStorage.ts';

it('removes chats with their files, under a window that still uses them, and nothing else', async () => {
  const open = () => withChatBucket(createPlatformStorage({ dbName: 'beside-chats' }));
  const [storage, another] = [open(), open()];
  await storage.set('layout', 'a', 1);
  await storage.set('sessionCache', 's1', 'transcript');
  expect(await another.get('sessionCache', 's1')).toBe('transcript');

  await storage.erase!('sessionCache');
  await storage.erase!('layout');
  const { storageBuckets } = navigator as never as {
    storageBuckets: { keys(): Promise<string[]> };
  };
  expect(await storageBuckets.keys()).not.toContain('chats');
  expect(await another.keys('sessionCache')).toEqual([]);
  await another.set('sessionCache', 's2', 'next');
  expect(await storage.get('sessionCache', 's2')).toBe('next');
  expect(await storage.get('layout', 'a')).toBe(1);
});
