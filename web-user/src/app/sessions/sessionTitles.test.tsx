import { createStores, type AppStores } from '@qd/core/stores/index.ts';
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { act, renderHook } from '@testing-library/react';
import type { ReactNode } from 'react';
import { expect, it } from 'vitest';
import type { AppServices } from '../appServices.ts';
import { AppServicesProvider } from '../AppServicesProvider.tsx';
import { clearSessionStores } from '../sessionMemory.ts';
import { NEW_CHAT_TITLE } from './sessionTitle.ts';
import { setSessionTitleOverride, useSessionTitle } from './sessionTitles.ts';
import { titleFromMessage } from './titleFromMessage.ts';

function openTitles() {
  const stores: AppStores = createStores();
  const app = { stores } as AppServices;
  const wrapper = ({ children }: { children: ReactNode }) => (
    <AppServicesProvider value={app}>{children}</AppServicesProvider>
  );
  const { result } = renderHook(useSessionTitle, { wrapper });
  const titleOf = (fields: { title?: string; title_pending?: boolean } = {}) =>
    result.current(fakeSession({ session_id: 's1', title: undefined, ...fields }));
  return { stores, titleOf };
}

it('shows the first message while the service has no title, and the service’s as soon as it has', () => {
  const { stores, titleOf } = openTitles();
  expect(titleOf()).toBe(NEW_CHAT_TITLE);
  act(() => setSessionTitleOverride(stores, 's1', '**Fix** the `login`'));
  expect(titleOf()).toBe('Fix the login');
  // The service is looking for one.
  expect(titleOf({ title_pending: true })).toBe('Fix the login');
  expect(titleOf({ title: ' Login ' })).toBe('Login');

  // As for another user.
  act(() => clearSessionStores(stores));
  expect(titleOf()).toBe(NEW_CHAT_TITLE);
});

it.each([
  { text: '> **Fix** the `login`', title: 'Fix the login' },
  { text: '```ts\nconst a = 1;\n```', title: 'const a = 1;' },
  { text: '```', title: '' },
  { text: '1) See [the page](https://a.example)\n\n- now', title: 'See the page now' },
  { text: '「修好登录」', title: '修好登录' },
  { text: '字'.repeat(30), title: `${'字'.repeat(24)}…` },
  { text: '🙂'.repeat(24), title: '🙂'.repeat(24) },
])('makes “$title” of a message', ({ text, title }) => {
  expect(titleFromMessage(text)).toBe(title);
});
