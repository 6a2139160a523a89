import type { Session } from '@qd/contracts/session.ts';
import type { ReactNode } from 'react';
import { usePlatform } from '#app/platform/PlatformProvider.tsx';
import { useCaps, useThisDeviceId } from '#app/platformHooks.ts';
import { readOnlyTexts } from '#app/sessions/index.ts';
import { SlotHost, useSlots } from '#app/slots/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon } from '#kit/ui/index.ts';
import './status.css';
import { statusTexts as texts } from './statusTexts.ts';

/** Above the composer: where the session runs and how its project's files are kept in step. */
export function ComposerStatusStrip({ session }: { session: Session }) {
  const t = useT();
  const { canSync } = useCaps();
  const { slots } = usePlatform();
  const hasEntries = useSlots('composer.status').length > 0;
  const isControlledHere = useControlledHere(session);
  const { session_id: sessionId, project_id, standalone, tool_exec_site, control_side } = session;
  const projectId = standalone || tool_exec_site === 'local_device' ? undefined : project_id;
  if (!canSync || !projectId || !(slots.syncStatus || hasEntries)) return null;

  return (
    <div className="session-strip" role="region" aria-label={t(texts.region)}>
      {control_side === 'local' && (
        <>
          <span>
            <Icon name="computer" size={13} />
            {t(texts.local)}
          </span>
          {!isControlledHere && <span>{t(readOnlyTexts.remoteLocal)}</span>}
        </>
      )}
      {slots.syncStatus?.(projectId) as ReactNode}
      <SlotHost name="composer.status" props={{ projectId, sessionId }} />
    </div>
  );
}

/** Whether a local session is this computer's own. False until that is known. */
export function useControlledHere(
  session: Pick<Session, 'control_side' | 'control_device_id'> | undefined,
): boolean {
  const thisDevice = useThisDeviceId();
  return (
    session?.control_side === 'local' &&
    thisDevice !== null &&
    session.control_device_id === thisDevice
  );
}
