/*
 * Shows the cloud desktop's controls, screen and status bar together for one connection state
 * after another. Every state is a plain Desk object spread from `idle` or from `on`, which adds a
 * link, so a new state names only what differs. The functions on those objects do nothing or
 * return a constant, so pressing a control leaves the panel in its state. The server around a desk
 * comes from context: most panels get one without an environment, the last one a suspended server.
 */
import { createApprovalsStore } from '@qd/core/stores/approvals.ts';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { useT } from '#kit/text/useT.ts';
import { serverTexts } from '#server/serverTexts.ts';
import {
  DesktopServerProvider,
  type DesktopServer,
  type Desk,
} from '#server/desktop-connection/index.ts';
import { DeskControlActions } from '#server/desktop/DeskControlActions.tsx';
import { DeskScreen } from '#server/desktop/DeskScreen.tsx';
import { DeskStatusBar } from '#server/desktop/DeskStatusBar.tsx';

/** What is on a desktop, in a frame of its own as the service has it. */
const PICTURE = `data:text/html,${encodeURIComponent(
  '<body style="margin:24px;background:#fbf7ee;font:16px Georgia"><h1>Order a tasting set</h1><p>Silver needle 9.50<p>Dragon well 8.00',
)}`;

/**
 * The base of all states. `committed` equals the number of the only layer, so keep the two in
 * step.
 */
const idle: Desk = {
  ...{ phase: 'idle', starting: false, conn: 'ok' },
  frame: { nonce: 1, committed: 1, layers: [{ number: 1, url: PICTURE }] },
  connect: () => {},
  // Resolves to true, yet `ctl` stays as the state has it, since nothing here updates the desk.
  take: async () => true,
  release: async () => {},
  retry: () => {},
  frameLoaded: () => {},
  registerFrame: () => {},
  linkUsed: () => false,
  renew: async () => true,
};
const on: Desk = { ...idle, phase: 'on', link: { url: PICTURE } };
/**
 * The second task has no title, to show a row that lacks one. The count in `working` is written by
 * hand and must follow this list's length.
 */
const tasks = [
  { session_id: 's1', title: 'Online ordering for tasting sets' },
  { session_id: 's2' },
];
const working = { state: 'ready', running_tasks: 2, running_task_list: tasks };

/**
 * 134 seconds, or 2 min 14 s, before the module loaded. Computed once, so a rerender does not
 * reset the time in control.
 */
const TAKEN_AT = Date.now() - 134_000;

const server: DesktopServer = {
  ...{ workspaceId: 'w1', region: 'sg', hasEnv: false, ready: false },
  ...{ requireVm: () => true, openSession: () => {}, manage: () => {} },
};
const stopped = { ...server, hasEnv: true, envLabel: 'Suspended (kept)' };
/**
 * Holds the approvals store alone, and the cast hides that from the type checker: a component
 * added here that reads another service needs it put in first.
 */
const app = { stores: { approvals: createApprovalsStore() } } as unknown as AppServices;

/** The desktop of the cloud server in all its states. */
export default function CloudServer() {
  const t = useT();
  const error = t(serverTexts.notReadyYet);
  // Built inside the component because the messages need `t`. The keys serve as headings and React
  // keys, so they must be unique.
  const states: Record<string, Desk> = {
    watching: { ...on, status: working },
    'in control': { ...on, status: working, ctl: { epoch: 1, at: TAKEN_AT } },
    'controlled elsewhere': { ...on, otherControl: true },
    notice: {
      ...on,
      notice: t(serverTexts.takenElsewhere),
      noticeMsg: serverTexts.takenElsewhere,
    },
    reconnecting: { ...on, conn: 'reconnecting' },
    failed: { ...on, conn: 'failed' },
    limited: { ...on, conn: 'limited', failedHint: t(serverTexts.tooManyViews) },
    connecting: { ...idle, phase: 'connecting' },
    starting: { ...idle, phase: 'connecting', starting: true, notReady: true },
    'waited too long': { ...idle, phase: 'error', timedOut: true, error },
    'no longer there': { ...idle, phase: 'error', error: t(serverTexts.desktopStopped) },
    unsupported: { ...idle, phase: 'unsupported' },
    'no server': { ...idle, phase: 'none' },
  };
  // The last panel has the same desk as 'no server'; only the server in its provider differs.
  return (
    <AppServicesProvider value={app}>
      {Object.entries(states).map(([name, desk]) => (
        <DesktopServerProvider key={name} value={server}>
          <Panel name={name} desk={desk} />
        </DesktopServerProvider>
      ))}
      <DesktopServerProvider value={stopped}>
        <Panel name="stopped server" desk={{ ...idle, phase: 'none' }} />
      </DesktopServerProvider>
    </AppServicesProvider>
  );
}

function Panel({ name, desk }: { name: string; desk: Desk }) {
  return (
    <div className="gal-group">
      <h2>{name}</h2>
      <div className="dk-tab" style={{ width: 420, padding: 0 }}>
        <header>
          <span className="sp" />
          <DeskControlActions desk={desk} small />
        </header>
        <DeskScreen desk={desk} onSubscribe={() => {}} />
        <DeskStatusBar desk={desk} latency={46} />
      </div>
    </div>
  );
}
