import type { DrawerTabProps } from '@qd/core/registry/entries.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useSessionDrawerContext, type SessionDrawerContext } from '../../session-drawer/index.ts';
import { useOpenSite } from '../frame/index.ts';
import { PreviewPanel } from './PreviewPanel.tsx';

/** The browser in the right drawer of a session's page. All browser tabs of the drawer show it. */
export default function PreviewTabView({ sessionId, active }: DrawerTabProps) {
  const context = useSessionDrawerContext(sessionId);
  return context && <SessionPreview context={context} active={active} />;
}

function SessionPreview({ context, active }: { context: SessionDrawerContext; active: boolean }) {
  const { sessionId, sess, ask, onClosePreview } = context;
  const access = useOpenSite(sess, ask);
  const { setLayoutMaximized } = useAppServices().stores.drawer;
  return (
    <PreviewPanel
      {...access}
      sessionId={sessionId}
      active={active}
      onClose={onClosePreview}
      // One Escape leads back to the chat, also from a drawer that covered it already.
      onFullScreen={() => setLayoutMaximized(false)}
    />
  );
}
