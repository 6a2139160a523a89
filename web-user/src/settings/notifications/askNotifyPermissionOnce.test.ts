/*
 * Follows two users of one installation through the wait for their first steps. The first leaves
 * before the question, the second gets it, and the mark in the shared storage then keeps it from
 * coming again.
 */
import { createFakeScheduler } from '@qd/core/testing/fakeScheduler.ts';
import { expect, it, vi } from 'vitest';
import { markOnboardingDone } from '#app/onboardingMark.ts';
import { fakePlatform } from '#testing/fakePlatform.ts';
import { askNotifyPermissionOnce } from './askNotifyPermissionOnce.ts';

it('asks once on this computer, after the first steps of whoever is there', async () => {
  const platform = fakePlatform();
  platform.caps = { ...platform.caps, isClient: true, canSystemNotify: true };
  platform.notify.permission = async () => 'default';
  const request = vi.spyOn(platform.notify, 'requestPermission');
  const scheduler = createFakeScheduler();
  const present = new Set(['u1', 'u2']);
  const ask = (userId: string) =>
    askNotifyPermissionOnce({
      ...{ platform, scheduler, userId },
      isAlive: () => present.has(userId),
    });

  void ask('u1');
  await scheduler.advance(10_000);
  present.delete('u1');
  await markOnboardingDone(platform.storage, 'u1');
  await scheduler.advance(2000);
  // The poll woke up, found u1 gone and ended, leaving neither a timer nor the mark that would
  // have kept u2 from being asked.
  expect([request.mock.calls.length, scheduler.pendingCount()]).toEqual([0, 0]);

  void ask('u2');
  await scheduler.advance(10_000);
  await markOnboardingDone(platform.storage, 'u2');
  await scheduler.advance(2000);
  expect(request).toHaveBeenCalledOnce();
  // Can be awaited directly: the stored mark makes it return before any polling.
  await ask('u2');
  expect(request).toHaveBeenCalledOnce();
});
