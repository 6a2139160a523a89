/*
 * Mounts the toast and the sheet together under a made-up workspace and takes them through the
 * stages closed, open and done. One test counts the sheet's reloads with fake timers, the other
 * counts the toasts. Both depend on rerendering one and the same tree, because the toast remembers
 * between renders whether it saw a first setup.
 */
import type { Environment } from '@qd/contracts/workspace.ts';
import { act, render, screen } from '@testing-library/react';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ShellContextProvider, type ShellValue } from '#app/shell/index.ts';
import { initI18n } from '#kit/text/language.ts';
import { WorkspaceContext, type WorkspaceState } from '#app/workspace/workspaceContext.ts';
import { ProvisionDoneToast } from './ProvisionDoneToast.tsx';
import { ProvisionSheetHost } from './ProvisionSheet.tsx';

const reloadEnv = vi.fn(async () => {});
const showToast = vi.fn();

/** The sheet and the toast, for a workspace that the test changes. */
function renderSheet() {
  const view = render(null);
  // Rerenders the view made above instead of mounting a new one. A fresh mount for each stage
  // would reset the toast's ref, and no setup would ever count as the first.
  return (env: Environment | null, stage: 'closed' | 'open' | 'done' = 'open') => {
    const provision = {
      sheet: stage === 'open',
      done: stage === 'done',
      closeSheet: () => {},
      // Does nothing, so "done" lasts until the test shows another stage.
      closeDone: () => {},
    };
    const workspace: Partial<WorkspaceState> = { env, provision, reloadEnv };
    const shell: Partial<ShellValue> = { showToast };
    view.rerender(
      <WorkspaceContext value={workspace as WorkspaceState}>
        <ShellContextProvider value={shell as ShellValue}>
          <ProvisionDoneToast>
            <ProvisionSheetHost />
          </ProvisionDoneToast>
        </ShellContextProvider>
      </WorkspaceContext>,
    );
  };
}

beforeEach(() => {
  vi.useFakeTimers();
  // The mocks belong to the module, so their call counts would otherwise run on from one test into
  // the next.
  vi.clearAllMocks();
  initI18n({ initial: 'en' });
});
afterEach(() => void vi.useRealTimers());

it('looks after a server that nobody works on, and only then', async () => {
  const show = renderSheet();
  show({ state: 'failed', failure_reason: 'No capacity' });
  screen.getByRole('dialog', { name: 'Cloud server setup failed' });
  screen.getByText(/^Setup failed: No capacity\. Your/);
  await act(async () => vi.advanceTimersByTimeAsync(5000));
  expect(reloadEnv).toHaveBeenCalledTimes(1);

  // From here on the workspace itself looks.
  show({ state: 'retained', pending_operation: { kind: 'resume' } });
  screen.getByRole('dialog', { name: 'Restoring your cloud server' });
  // The sheet's own timer would have fired four times in these 20 seconds. The count staying at 1
  // shows that it is off.
  await act(async () => vi.advanceTimersByTimeAsync(20_000));
  expect(reloadEnv).toHaveBeenCalledTimes(1);
});

it('celebrates the first server, not one that comes back', () => {
  const show = renderSheet();
  // Without an environment the server is neither ready, failed nor restoring, so the open sheet
  // marks it as a first one.
  show(null);
  show({ state: 'running' }, 'done');
  expect(showToast.mock.calls).toEqual([['You’re on Plus']]);

  // A retained server counts as restoring, so the mark stays unset and "done" brings no toast.
  show({ state: 'retained' });
  show({ state: 'running' }, 'done');
  // Given up while the first server was being made.
  show(null);
  // Closing without "done" must clear the mark. If it stayed, the retained server below would be
  // celebrated as the first.
  show(null, 'closed');
  show({ state: 'retained' });
  show({ state: 'running' }, 'done');
  expect(showToast).toHaveBeenCalledTimes(1);
});
