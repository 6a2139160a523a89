/*
 * Tests the row of subagents in a chat and the pulse of their avatars. The row is drawn through
 * the renderer map and its context, as a timeline would do it, over real stores that hold a
 * session `s1` filled with fixtures. What is checked is the text in two languages, the buttons,
 * the cases in which nothing is drawn, and how seldom the hook behind the row makes its component
 * draw again.
 */
import type { SubagentView } from '@qd/core/domain/subagents/subagents.ts';
import { createStores } from '@qd/core/stores/index.ts';
import { setSessionSubagents } from '@qd/core/stores/subagents.ts';
import { fakeSubagent, fakeSubagents } from '@qd/core/testing/fixtures.ts';
import type { SubagentRow } from '@qd/core/timeline/rows.ts';
import { act, fireEvent, render, renderHook, screen } from '@testing-library/react';
import type { ReactNode } from 'react';
import { beforeEach, describe, expect, it, vi } from 'vitest';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { initI18n } from '#kit/text/language.ts';
import type { SubagentRowEnv } from './SubagentGroupRow.tsx';
import { SubagentAvatar } from './SubagentAvatar.tsx';
import { SubagentRowEnvProvider, subagentRowRenderers } from './SubagentRow.tsx';
import { useSubagentViews } from './useSubagentViews.ts';

// Needed before each test, because the table below leaves the language on Chinese.
beforeEach(() => void initI18n({ initial: 'en' }));

type Status = SubagentView['status'];

/** An app whose session `s1` has these subagents. */
function openSession(views: readonly SubagentView[]) {
  const stores = createStores();
  // Replaces the session's whole list in the same stores, so a mounted component sees it as an
  // update.
  const change = (changed: readonly SubagentView[]) => {
    setSessionSubagents(stores.subagents, 's1', fakeSubagents(...changed));
  };
  change(views);
  // The services hold nothing but the stores; the cast hides that from the type check.
  const wrapper = ({ children }: { children: ReactNode }) => (
    <AppServicesProvider value={{ stores } as AppServices}>{children}</AppServicesProvider>
  );
  return { change, wrapper };
}

const Row = subagentRowRenderers.subagent!;

/**
 * The row stands for all the views, the first being its own tool call. `fields` is spread last, so
 * that a test can override the group.
 */
function drawRow(
  views: readonly SubagentView[],
  fields: Partial<SubagentRow> = {},
  env: Partial<SubagentRowEnv> = {},
) {
  const group = views.map(({ id }) => id);
  const row = { kind: 'subagent', toolCallId: group[0], group, ...fields } as SubagentRow;
  return render(
    <SubagentRowEnvProvider value={{ sessionId: 's1', ...env }}>
      <Row row={row} />
    </SubagentRowEnvProvider>,
    { wrapper: openSession(views).wrapper },
  );
}

describe('the row of subagents', () => {
  // Label and count are separate elements, so their texts meet without a space. `queued` and
  // `wait` are counted as running. Once all have ended, the count names just those that failed or
  // were stopped, and is absent if none did.
  it.each<{ statuses: Status[]; en: string; zh: string }>([
    {
      statuses: ['done', 'run', 'done'],
      en: 'Started 3 subagents2 done · 1 running',
      zh: '派出 3 个子代理2 已完成 · 1 进行中',
    },
    {
      statuses: ['failed', 'run'],
      en: 'Started 2 subagents1 failed · 1 running',
      zh: '派出 2 个子代理1 失败 · 1 进行中',
    },
    {
      statuses: ['queued', 'wait'],
      en: 'Started 2 subagents2 running',
      zh: '派出 2 个子代理2 进行中',
    },
    {
      statuses: ['done', 'failed', 'stopped'],
      en: '3 subagents ended1 failed · 1 stopped',
      zh: '3 个子代理已结束1 失败 · 1 已停止',
    },
    { statuses: ['done'], en: '1 subagent done', zh: '1 个子代理已完成' },
  ])('says of $statuses: $en', ({ statuses, en, zh }) => {
    drawRow(statuses.map((status, index) => fakeSubagent(`t${index}`, { status })));
    const row = screen.getByTestId('subagent-row');
    expect(row.textContent).toBe(en);
    // The row isn't rendered again by hand: it has to follow the change of language by itself.
    act(() => void initI18n({ initial: 'zh' }));
    expect(row.textContent).toBe(zh);
  });

  it('opens the subagent that is clicked, where the page has room for it', () => {
    const open = vi.fn();
    const views = [fakeSubagent('a'), fakeSubagent('b', { order: 8 })];
    const { unmount } = drawRow(views, {}, { open });
    fireEvent.click(screen.getByRole('button', { name: 'Open subagent Lagoon 2: Task b' }));
    expect(open.mock.calls).toEqual([['b']]);
    // Otherwise the enabled buttons of this first drawing would still be found below.
    unmount();

    drawRow(views);
    for (const button of screen.getAllByRole<HTMLButtonElement>('button')) {
      expect(button.disabled).toBe(true);
    }
  });

  it('leaves out what another row shows, and what isn’t known yet', () => {
    expect(drawRow([fakeSubagent('a')], { grouped: true }).container.innerHTML).toBe('');
    expect(drawRow([fakeSubagent('a')], { group: ['unknown'] }).container.innerHTML).toBe('');
  });

  it('is drawn again for its own subagents alone', () => {
    const [a, b] = [fakeSubagent('a'), fakeSubagent('b')];
    const { change, wrapper } = openSession([a, b]);
    // Made outside the hook's callback, so that each render passes the same array.
    const ids = ['a'];
    const drawn = vi.fn();
    renderHook(() => void drawn(useSubagentViews('s1', ids)), { wrapper });
    // `a` is passed as the same object, so just the other subagent differs and no second draw may
    // follow.
    act(() => change([a, fakeSubagent('b', { status: 'done' })]));
    expect(drawn).toHaveBeenCalledOnce();
    act(() => change([fakeSubagent('a', { status: 'done' }), b]));
    // The outer array is the list of the call's arguments, the inner one the views.
    expect(drawn.mock.lastCall).toMatchObject([[{ id: 'a', name: 'Coral', status: 'done' }]]);
  });
});

it('lets avatars pulse in step, whenever each begins to', () => {
  const now = vi.spyOn(performance, 'now').mockReturnValue(1_500);
  const phaseOf = (box: HTMLElement) =>
    box.querySelector<HTMLElement>('.sa-av')!.style.getPropertyValue('--ph');
  const first = render(<SubagentAvatar pal="coral" run />);
  const second = render(<SubagentAvatar pal="sky" />);
  now.mockReturnValue(2_400);
  second.rerender(<SubagentAvatar pal="sky" run />);
  first.rerender(<SubagentAvatar pal="coral" run />);
  // With a beat of 1,100 ms, 1,500 leaves 400 and 2,400 leaves 200. The first avatar keeps its
  // offset when drawn again, and is in step all the same: 900 ms later it is at 1,300, which is
  // 200 into a beat.
  expect([first, second].map(({ container }) => phaseOf(container))).toEqual(['-400ms', '-200ms']);
});
