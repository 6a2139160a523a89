import type { SessionState } from '@qd/contracts/session.ts';
import { sessionViewTexts as texts } from '#app/sessions/index.ts';
import { activeRunStates } from '#app/sessions/sessionState.ts';
import { useT } from '#kit/text/useT.ts';
import { AnyText, Icon, IconButton, Spinner } from '#kit/ui/index.ts';
import './header.css';

export interface SessionPaneHeaderProps {
  title: string;
  state: SessionState;
  onClose: () => void;
}

/** The top of a pane in which the user isn't working. */
export function SessionPaneHeader({ title, state, onClose }: SessionPaneHeaderProps) {
  const t = useT();
  return (
    <header className="head">
      <div className="head-ttl">
        <span className="chat-pane-title">
          <AnyText>{title}</AnyText>
        </span>
      </div>
      <span className="sp" />
      <StateMark state={state} />
      <IconButton icon="close" label={t(texts.closePane)} onClick={onClose} />
    </header>
  );
}

function StateMark({ state }: Pick<SessionPaneHeaderProps, 'state'>) {
  const t = useT();
  if (state === 'waiting') {
    return (
      <span className="chat-asks" role="img" aria-label={t(texts.needsInput)}>
        <Icon name="hand" size={14} />
      </span>
    );
  }
  return activeRunStates.includes(state) ? <Spinner size={12} label={t(texts.running)} /> : null;
}
