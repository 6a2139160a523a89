/*
 * Asks twice for the same action while the first message is still unanswered, and expects one
 * request. The send operation is that of a conversation made on the fake app, so the hook can find
 * the first message in the outbox when the second call comes.
 */
import { fakeSession } from '@qd/core/testing/fixtures.ts';
import { setSessionRows } from '@qd/core/stores/rows.ts';
import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { act, renderHook } from '@testing-library/react';
import { expect, it } from 'vitest';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { ShellContextProvider, type ShellValue } from '#app/shell/index.ts';
import { startFakeSessionApp } from '#testing/fakeSessionApp.ts';
import { createConversation } from '../../conversation/createConversation.ts';
import { useTranscriptNotes } from './useTranscriptNotes.ts';

it.each(['resend', 'resume'] as const)(
  'goes on once, however often the user asks while the line is slow: %s',
  async (action) => {
    // Stays open until the test resolves it, which stands for the slow line.
    const arrived = Promise.withResolvers<object>();
    const { app, bodiesOf } = startFakeSessionApp({
      answers: { 'session.SendMessage': () => arrived.promise },
    });
    // Resend looks for this row and repeats its text; resume sends its own prompt and doesn't need
    // it.
    const said = { kind: 'user', key: 'u', turnId: 't', text: 'Go' } as TimelineRow;
    setSessionRows(app.stores.rows, 's1', [said]);
    const shell = { projects: {}, showToast: () => {} } as unknown as ShellValue;
    const { send } = createConversation(app, 's1').operations;
    const session = fakeSession({ session_id: 's1' });
    const { result } = renderHook(() => useTranscriptNotes({ session, send }, undefined), {
      wrapper: ({ children }) => (
        <AppServicesProvider value={app}>
          <ShellContextProvider value={shell}>{children}</ShellContextProvider>
        </AppServicesProvider>
      ),
    });
    const ask = async () => {
      result.current[action]?.();
      // Gives the send time to get under way before the next call.
      await new Promise((resolve) => setTimeout(resolve, 5));
    };
    await act(ask);
    await act(ask);
    // Resolved before counting, because a second message waiting behind the first could leave only
    // after this.
    await act(async () => arrived.resolve({}));
    expect(bodiesOf('session.SendMessage')).toHaveLength(1);
  },
);
