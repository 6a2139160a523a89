import { fakeEvent } from '@qd/core/testing/fixtures.ts';
import { act, renderHook } from '@testing-library/react';
import { StrictMode, type ReactNode } from 'react';
import { expect, it } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { useSessionConversation } from './useSessionConversation.ts';

it('follows the session that it is given, for as long as the view is there', async () => {
  const page = startFakeSessionApp();
  const wrapper = ({ children }: { children: ReactNode }) => (
    <StrictMode>
      <AppServicesProvider value={page.app}>{children}</AppServicesProvider>
    </StrictMode>
  );
  const { result, rerender, unmount } = renderHook(({ id }) => useSessionConversation(id), {
    wrapper,
    initialProps: { id: 's1' },
  });
  const shown = () => {
    const { session, live } = result.current;
    return [session?.session_id, live.getState().conv.persisted.map(({ seq }) => seq)];
  };

  await act(() => page.scheduler.advance(0));
  const { send } = result.current;
  await act(() => page.backfill(fakeEvent(1, 'message', {}), fakeEvent(2, 'message', {})));
  expect([shown(), page.followedIds()]).toEqual([['s1', [1, 2]], ['s1']]);
  expect(result.current.send).toBe(send);

  rerender({ id: 's2' });
  await act(() => page.scheduler.advance(0));
  expect([shown(), page.followedIds()]).toEqual([['s2', []], ['s2']]);
  rerender({ id: 's1' });
  expect(shown()).toEqual(['s1', [1, 2]]);

  unmount();
  expect(page.followedIds()).toEqual([]);
});
