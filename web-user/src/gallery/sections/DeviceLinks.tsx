/*
 * Shows a column of connection notices and a row of buttons, each of which opens one log or
 * permission dialog. The component keeps only the name of the open dialog; DIALOGS maps that name
 * to a function that takes a close callback and returns the element, so a dialog is mounted when
 * chosen and at most one is up. The dialogs get their data from `mac`, `prepared` and `helper`,
 * and the services in `app` answer each API call with an empty list.
 */
import type { Machine } from '@qd/contracts/machine.ts';
import type { HelperEvent } from '@qd/core/ipc/records.ts';
import type { HelperPort } from '@qd/core/platform/localRun.ts';
import { createListeners } from '@qd/core/listeners.ts';
import { createStores } from '@qd/core/stores/index.ts';
import { useState } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import {
  ConnectionNotice,
  type ConnectionNoticeProps,
} from '#computer/device-links/connection/ConnectionNotice.tsx';
import { ExecAuthDialog } from '#computer/device-links/ExecAuthDialog.tsx';
import { LiveExecLog } from '#computer/device-links/log/LiveExecLog.tsx';
import { StoredExecLog } from '#computer/device-links/log/StoredExecLog.tsx';
import type { PrepareResult } from '#computer/device-links/prepareLink.ts';
import { Button } from '#kit/ui/index.ts';

/** Sessions whose tools work on the user's devices: notices, questions and logs. */
export default function DeviceLinks() {
  // Undefined means that no dialog is open, which is also what closing sets.
  const [open, setOpen] = useState<keyof typeof DIALOGS>();
  // Notices are keyed by their English text, so no two may share it. Object.keys returns plain
  // strings, hence the cast back to the dialog names.
  return (
    <AppServicesProvider value={app}>
      <section style={{ width: 520, marginBottom: 24 }}>
        {NOTICES.map((notice) => (
          <ConnectionNotice key={notice.text.en} {...notice} />
        ))}
      </section>
      {(Object.keys(DIALOGS) as (keyof typeof DIALOGS)[]).map((name) => (
        <Button key={name} onClick={() => setOpen(name)}>
          {name}
        </Button>
      ))}
      {open && DIALOGS[open](() => setOpen(undefined))}
    </AppServicesProvider>
  );
}

/**
 * Puts one text in both languages, so the notices read the same whichever is chosen.
 */
const both = (text: string) => ({ zh: text, en: text });
const press = (text: string) => ({ label: both(text), onClick: () => {} });

const NOTICES: readonly ConnectionNoticeProps[] = [
  {
    text: both('This computer disconnected. This turn is paused.'),
    action: press('Reconnect'),
    meta: both('Paused · worked for 84s'),
  },
  { look: 'busy', text: both('Reconnecting to this computer…') },
  {
    text: both('The local service quit unexpectedly several times. Automatic restart stopped'),
    action: press('Restart'),
    meta: both('This turn continues automatically once it recovers'),
  },
  {
    look: 'calm',
    text: both('This computer reconnected. Work resumed automatically.'),
    meta: both('This computer reconnected after about 2 minutes offline'),
    detail: both('Continuing from where it was interrupted.'),
  },
];

const mac: Machine = { machine_id: 'm1', kind: 'desktop', name: 'Lin’s MacBook', status: 'online' };
/**
 * The plain case: a folder is there and inside the scope, and only the grant is open. The dialogs
 * below switch on one flag each.
 */
const prepared: PrepareResult = {
  sessionId: 's1',
  projectId: 'p1',
  standalone: false,
  roots: ['/Users/lin/Projects/tea-shop'],
  granted: false,
  execHere: true,
  sendsClaudeMd: true,
  needsFolder: false,
  isOutsideScope: false,
  isEnded: false,
};

/**
 * The keys double as button captions. The entries are called during render, not mounted, so they
 * must not use hooks themselves.
 */
const DIALOGS = {
  // `helper` is declared further down; reading it inside the function, after the module has
  // loaded, is what makes that order work.
  log: (onClose: () => void) => (
    <LiveExecLog
      machine={mac}
      policy={{ exec_scope: 'custom' }}
      helper={helper}
      onClose={onClose}
    />
  ),
  'log of another device': (onClose: () => void) => (
    <StoredExecLog
      machine={{ ...mac, kind: 'server', name: 'till-server', status: 'offline' }}
      policy={{ exec_scope: 'global' }}
      onClose={onClose}
    />
  ),
  // Linking resolves to `prepared`, where `needsFolder` is false, so the dialog receives the same
  // result that 'permission' starts with.
  folder: (onClose: () => void) => (
    <ExecAuthDialog
      title="Add tasting sets"
      harness="claude_code"
      projectName="tea-shop"
      prepared={{ ...prepared, needsFolder: true }}
      onLinkFolder={async () => prepared}
      onClose={onClose}
    />
  ),
  'folder outside the scope': (onClose: () => void) => (
    <ExecAuthDialog
      title="Add tasting sets"
      harness="claude_code"
      projectName="tea-shop"
      prepared={{ ...prepared, isOutsideScope: true }}
      onOpenMachines={onClose}
      onClose={onClose}
    />
  ),
  // Opening the machines only closes the dialog here, as there is no other page to go to.
  permission: (onClose: () => void) => (
    <ExecAuthDialog
      title="Add tasting sets"
      harness="claude_code"
      projectName="tea-shop"
      prepared={prepared}
      onOpenMachines={onClose}
      onClose={onClose}
    />
  ),
};

/**
 * The denied and the running request have no duration, so it is null, not 0. Others are in
 * milliseconds: 12_400 is 12.4 seconds. Ids come from the position, r0 to r5, which keeps them
 * unique.
 */
const requests = [
  ['exec', 'npm ci', 'succeeded', 12_400],
  ['read', 'src/orders/tasting-set.ts', 'succeeded', 3],
  ['read', 'CLAUDE.md', 'failed', 1],
  ['exec', 'npm test -- orders', 'failed', 4_100],
  ['read', '~/.ssh/config', 'denied', null],
  ['exec', 'npm run dev -- --host --port 5173 --strictPort --open --force', 'running', null],
].map(([op, summary, status, duration_ms], index) => ({
  request_id: `r${index}`,
  op,
  summary,
  status,
  duration_ms,
}));

/**
 * Listeners can subscribe, but only `add` is kept, so no event is ever sent and the log stays as
 * first loaded.
 */
const helper = {
  onEvent: createListeners<HelperEvent>().add,
  // Gives the same session whatever is asked; its id matches the one in `prepared`.
  request: async () => ({
    sessions: [{ session_id: 's1', state: 'connected', scope: 'custom', running: 1, requests }],
  }),
} as unknown as HelperPort;

/**
 * Just the services listed here exist, and the cast hides the rest from the type checker, so a
 * dialog that needs another one must have it added.
 */
const app = {
  stores: createStores(),
  platform: { files: {} },
  api: { call: async () => ({ items: [] }) },
} as unknown as AppServices;
