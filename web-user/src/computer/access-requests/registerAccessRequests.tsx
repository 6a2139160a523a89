import type { PlatformCaps } from '@qd/core/platform/platform.ts';
import { joinUndos } from '@qd/core/undos.ts';
import { onUserGone } from '#app/appReset.ts';
import type { AppServices } from '#app/appServices.ts';
import { SessionAccessDock } from './AccessRequestDock.tsx';
import { AccessRequestNotes } from './AccessRequestNotes.tsx';
import { acquireAccessQueue } from './acquireAccessQueue.tsx';

const canRunLocal = (caps: PlatformCaps) => caps.canRunLocal;

/** Lets the user answer what agents want to reach on this computer. Returns the undo. */
export function registerAccessRequests(app: AppServices): () => void {
  const { helper } = app.platform;
  if (!helper) return () => {};
  const { slots } = app.registries;
  const { queue, release } = acquireAccessQueue(app, helper);
  return joinUndos([
    release,
    onUserGone(app, queue.clear),
    slots.register({
      id: 'localrun.sensitiveConfirm',
      slot: 'composer.intervention',
      when: canRunLocal,
      render: ({ session: { session_id: id } }) => (
        <SessionAccessDock key={id} sessionId={id} queue={queue} />
      ),
    }),
    slots.register({
      id: 'localrun.sensitiveRecords',
      slot: 'timeline.notice',
      when: canRunLocal,
      render: ({ session: { session_id: id } }) => (
        <AccessRequestNotes key={id} sessionId={id} queue={queue} />
      ),
    }),
  ]);
}
