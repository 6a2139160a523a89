import { createStore } from '@qd/core/stores/store.ts';
import { act, render, renderHook, screen } from '@testing-library/react';
import { useEffect } from 'react';
import { expect, it, vi } from 'vitest';
import {
  ShellContextProvider,
  useShellActions,
  useShowToast,
  type ShellValue,
} from './shellContext.tsx';

const hasPage = () => true;

function fakeShell(fields: Partial<ShellValue> = {}): ShellValue {
  return {
    projects,
    sessions,
    reloadSessions: async () => {},
    openDrawer: () => {},
    actionTick: 0,
    bumpActionTick: () => {},
    showToast: () => {},
    openSessionMenu: () => {},
    renameSession: () => {},
    moveSession: () => {},
    openNewProject: () => {},
    hasPage,
    settingsWeb: false,
    exitSettings: () => {},
    ...fields,
  };
}
const sessions = createStore({ lists: {} });
const projects: ShellValue['projects'] = {
  data: [],
  error: undefined,
  loading: false,
  reload: async () => {},
};

it('draws a page that only acts when that concerns it, and then calls the newest function', () => {
  const onDraw = vi.fn();
  function Actor() {
    const { actionTick, showToast } = useShellActions();
    useEffect(() => onDraw(actionTick));
    return <button onClick={() => showToast('Saved')}>Save</button>;
  }
  const page = <Actor />;
  const draw = (fields: Partial<ShellValue>) => (
    <ShellContextProvider value={fakeShell(fields)}>{page}</ShellContextProvider>
  );

  const { rerender } = render(draw({}));
  const showToast = vi.fn();
  rerender(draw({ showToast }));
  act(() => screen.getByRole('button').click());
  expect(showToast).toHaveBeenCalledWith('Saved');
  rerender(draw({ actionTick: 1 }));
  expect(onDraw.mock.calls).toEqual([[0], [1]]);
});

it('fails outside the shell, but for toasts', () => {
  vi.spyOn(console, 'error').mockReturnValue();
  expect(() => renderHook(useShellActions)).toThrow('缺少 Shell');
  renderHook(useShowToast).result.current('Saved');
});
