import type { TimelineRow } from '@qd/core/timeline/rows.ts';
import { act, renderHook } from '@testing-library/react';
import { MemoryRouter } from 'react-router';
import { beforeEach, expect, it, vi } from 'vitest';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import type { ShortcutHandler } from '#app/shortcuts/index.ts';
import { ShortcutsContext, type ShortcutsValue } from '#app/shortcuts/shortcutsContext.ts';
import { initI18n } from '#kit/text/language.ts';
import { fakePlatform } from '#testing/fakePlatform.ts';
import type { TimelineHandle } from '../../timeline/index.ts';
import { useSessionPaneCommands, type PaneCommandInputs } from './useSessionPaneCommands.ts';

beforeEach(() => void initI18n({ initial: 'en' }));

const row = (kind: string, key: string, fields = {}) =>
  ({ kind, key, turnId: 't1', ...fields }) as unknown as TimelineRow;
const answer = (key: string, markdown: string) => row('answerChunk', key, { markdown });

function openCommands(rows: readonly TimelineRow[], inputs: Partial<PaneCommandInputs> = {}) {
  const handlers = new Map<string, () => ShortcutHandler | null | undefined>();
  const shortcuts = {
    add(id: string, handler: () => ShortcutHandler | null | undefined) {
      handlers.set(id, handler);
      return () => handlers.delete(id);
    },
  } as unknown as ShortcutsValue;
  const writeText = vi.fn(async (text: string | Promise<string>) => {
    await text;
  });
  const platform = fakePlatform({ clipboard: { writeText, readText: async () => '' } });
  const scrollElement = document.body.appendChild(document.createElement('div'));
  const timeline = {
    current: { scrollElement, scrollToKey: vi.fn(() => true) } as unknown as TimelineHandle,
  };
  const showToast = vi.fn();

  const { rerender, unmount } = renderHook(
    (change: Partial<PaneCommandInputs>) =>
      useSessionPaneCommands({
        ...{ off: false, rows: () => rows, timeline, showToast },
        ...{ canEdit: true, running: false, stop: () => undefined },
        ...inputs,
        ...change,
      }),
    {
      initialProps: {},
      wrapper: ({ children }) => (
        <MemoryRouter>
          <PlatformProvider platform={platform}>
            <ShortcutsContext value={shortcuts}>{children}</ShortcutsContext>
          </PlatformProvider>
        </MemoryRouter>
      ),
    },
  );
  return {
    ...{ rerender, unmount, showToast, scrollElement, writeText },
    ids: () => [...handlers.keys()],
    run: (id: string) => act(async () => handlers.get(id)?.()?.run()),
    isOffered: (id: string, event?: KeyboardEvent) => handlers.get(id)?.()?.when?.(event) ?? true,
  };
}

it('has the commands that the page can carry out, and none in another pane', () => {
  const { ids, rerender } = openCommands([], { canEdit: false });
  expect(ids()).toEqual(['copyReply', 'runLog']);
  rerender({ running: true, server: () => undefined, parentId: 's0' });
  expect(ids()).toEqual(
    expect.arrayContaining(['stop', 'computer', 'takeOver', 'computerFull', 'parent']),
  );
  rerender({ running: true, off: true });
  expect(ids()).toEqual([]);
});

it('copies the last reply as plain text, past turns that ended without one', async () => {
  const rows = [answer('a', 'Done in **two** files'), row('result', 'r1'), row('result', 'r2')];
  const { run, isOffered, showToast, writeText } = openCommands(rows);
  await run('copyReply');
  expect([writeText.mock.lastCall, showToast.mock.lastCall]).toEqual([
    ['Done in two files'],
    ['Copied'],
  ]);
  expect([isOffered('copyReply'), openCommands([]).isOffered('copyReply')]).toEqual([true, false]);
});

it('says when the chat could not be loaded to be copied', async () => {
  const markdown = () => Promise.reject(new Error('Down'));
  const { run, showToast } = openCommands([], { markdown });
  await run('copyMd');
  expect(showToast.mock.lastCall).toEqual(['Couldn’t copy. Select the text and copy it manually']);
});

it('edits the last message from an empty composer, and never an older one', async () => {
  const sent = row('user', 'u1', { seq: 1, text: 'Hello' });
  const unsent = row('user', 'u2', { text: 'More', outbox: 'sending' });
  const composer = document.createElement('textarea');
  const press = { target: composer } as unknown as KeyboardEvent;
  const { isOffered, run, scrollElement } = openCommands([sent]);

  expect([isOffered('editLast', press), isOffered('editLast')]).toEqual([true, false]);
  expect(openCommands([sent, unsent]).isOffered('editLast', press)).toBe(false);
  composer.value = 'Draft';
  expect(isOffered('editLast', press)).toBe(false);

  await run('editLast');
  // The list draws the row some frames after it has scrolled there.
  await new Promise((resolve) => setTimeout(resolve, 60));
  scrollElement.innerHTML = '<div data-key="u1"><button data-act="edit"></button></div>';
  const onClick = vi.fn();
  scrollElement.addEventListener('click', onClick);
  await vi.waitFor(() => expect(onClick).toHaveBeenCalledOnce());
});

it('no longer waits for the button of the cloud server once the chat is left', async () => {
  vi.useFakeTimers();
  const onClick = vi.fn();
  const openServer = () => {
    document.body.innerHTML = '<div data-server-view><button>Take control</button></div>';
    document.querySelector('button')?.addEventListener('click', onClick);
  };
  const server = vi.fn();
  const { run, unmount } = openCommands([], { server });

  await run('takeOver');
  openServer();
  vi.advanceTimersByTime(1000);
  expect([server.mock.calls.length, onClick.mock.calls.length]).toEqual([1, 1]);

  document.body.innerHTML = '';
  await run('takeOver');
  unmount();
  openServer();
  vi.advanceTimersByTime(1000);
  expect(onClick).toHaveBeenCalledOnce();
  vi.useRealTimers();
});
