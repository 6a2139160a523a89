/*
 * Shows how agents run on this computer: notices for several reasons, dialogs for permission and
 * quitting, and the pane of installed agents. The notices are computed from a reason code, and the
 * dialogs come from a table of functions that receive the closing callback. The pane reads its
 * agents from a helper and its plan from the settings environment, both of which answer with fixed
 * data.
 */
import type { HelperPort } from '@qd/core/platform/localRun.ts';
import { useState } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { SettingsEnvProvider, type SettingsEnv } from '#app/settingsEnv.ts';
import { ConnectionNotice } from '#computer/device-links/connection/ConnectionNotice.tsx';
import { LocalPermissionDialog } from '#computer/handoff/LocalPermissionDialog.tsx';
import { HandoffError } from '#computer/handoff/handoffOutcome.ts';
import { QuitCommandsDialog } from '#computer/handoff/quit/QuitCommandsDialog.tsx';
import { QuitMoveDialog } from '#computer/handoff/quit/QuitMoveDialog.tsx';
import { describeRunNotice } from '#computer/local-run/notices/describeRunNotice.ts';
import { RunnerPane } from '#computer/local-run/runner/RunnerPane.tsx';
import { Button } from '#kit/ui/index.ts';

/** Agents on this computer: what is installed, what didn't reach them, and how tasks move. */
export default function LocalRuns() {
  // The name of the open dialog, or undefined. Any answer given in a dialog clears it.
  const [open, setOpen] = useState<keyof typeof DIALOGS>();
  return (
    <AppServicesProvider value={app}>
      <div style={{ width: 680 }}>
        {['HARNESS_OLD', 'ENTITLEMENT_REQUIRED', 'another_local_run', 'SOMETHING_NEW'].map(
          (reason) => {
            // The reasons include `SOMETHING_NEW`, a made-up code that shows what an unknown
            // reason turns into.
            const { title, meta } = describeRunNotice(
              { reason, what: 'message' },
              { hasRunnerPage: true },
            );
            return <ConnectionNotice key={reason} text={title} meta={meta} />;
          },
        )}
        {(Object.keys(DIALOGS) as (keyof typeof DIALOGS)[]).map((name) => (
          <Button key={name} onClick={() => setOpen(name)}>
            {name}
          </Button>
        ))}
        {open && DIALOGS[open](() => setOpen(undefined))}
        <SettingsEnvProvider value={env}>
          <RunnerPane />
        </SettingsEnvProvider>
      </div>
    </AppServicesProvider>
  );
}

const DIALOGS = {
  permission: (onClose: () => void) => <LocalPermissionDialog onAnswer={onClose} />,
  quit: (onClose: () => void) => (
    <QuitMoveDialog
      sessionIds={['s1', 's2']}
      deps={{
        helper,
        title: () => 'Add tasting sets',
        // The check rejects for both sessions with the code OPEN_CONFLICTS, so the dialog has a
        // refusal to show.
        isLocalOnly: () => Promise.reject(new HandoffError('', 'OPEN_CONFLICTS')),
        stopTurn: async () => {},
        sendContinue: async () => {},
      }}
      onReply={onClose}
    />
  ),
  'quit during commands': (onClose: () => void) => (
    <QuitCommandsDialog
      sessionIds={['s1']}
      title={() => 'Add tasting sets'}
      steps={['npm test -- orders --coverage', 'src/orders/tasting-set.ts']}
      onReply={onClose}
    />
  ),
};

/**
 * One agent for each status. As numbers, 0.98 comes before 0.120, since 98 is less than 120;
 * compared as text the order would be reversed.
 */
const items = [
  { kind: 'claude_code', status: 'ok', version: '2.1.267', hostable: true },
  { kind: 'codex', status: 'old', version: '0.98.0', minVersion: '0.120', installUrl: '#' },
  { kind: 'opencode', status: 'unsupported', version: '1.19.0' },
  { kind: 'pi', status: 'none', version: null },
];

/**
 * Any request gets the same list, whatever its arguments. `onEvent` returns an unsubscribe
 * function that does nothing, as no events are sent.
 */
const helper = {
  request: async () => ({ items }),
  onEvent: () => () => {},
} as unknown as HelperPort;

/**
 * `app` reads `helper` while the module loads, so `helper` has to be declared first. The dialogs
 * above read it only when rendered.
 */
const app = {
  platform: {
    helper,
    openExternal: () => {},
    localRun: {
      getDefaultRunLocation: async () => 'auto',
      // Echoes the choice without storing it, so a later read answers `auto` again.
      setDefaultRunLocation: async (location: string) => location,
    },
  },
} as unknown as AppServices;

/**
 * Any operation gets this one answer, which carries the fields of several replies at once.
 */
const env = {
  call: async () => ({ region: 'us-west-1', subscription: {}, plan: { name: 'Plus' } }),
  me: { workspace: { workspace_id: 'w1' } },
  go: () => {},
} as unknown as SettingsEnv;
