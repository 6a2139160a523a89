import { selectSession } from '@qd/core/stores/sessions.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useStore } from '#app/useStore.ts';
import { useDesktop, useDesktopServer } from '../desktop-connection/index.ts';
import { DesktopFullView } from './DesktopFullView.tsx';

export interface DesktopOverPageProps {
  sessionId: string;
  /** Takes control when nobody has it. */
  takeover: boolean;
  onClose: () => void;
}

/** The cloud server's desktop for a chat that has no room for it. */
export function DesktopOverPage({ sessionId, takeover, onClose }: DesktopOverPageProps) {
  const { requireVm } = useDesktopServer();
  const desk = useDesktop(true, { viewOnly: !takeover });
  const title = useStore(useAppServices().stores.sessions, selectSession(sessionId))?.title;
  return (
    <DesktopFullView
      desk={desk}
      sessionId={sessionId}
      subtitle={title}
      onClose={onClose}
      onSubscribe={() => void requireVm()}
    />
  );
}
