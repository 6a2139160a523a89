import { useAppServices } from '#app/AppServicesProvider.tsx';
import { SideChatPane } from './SideChatPane.tsx';
import { getSideChatStore } from './sideChatStore.ts';

export interface SideChatPanelProps {
  sessionId: string;
  onClose: () => void;
}

/** The side chat over its session, where that has no drawer. */
export function SideChatPanel(props: SideChatPanelProps) {
  const app = useAppServices();
  return <SideChatPane {...props} store={getSideChatStore(app)} isAsked />;
}
