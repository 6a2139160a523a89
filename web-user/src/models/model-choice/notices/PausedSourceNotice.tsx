import type { SwitchModelRequest } from '@qd/contracts/modelSwitch.ts';
import type { Session } from '@qd/contracts/session.ts';
import { useState } from 'react';
import { useModelConfig } from '#app/accounts/index.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useT } from '#kit/text/useT.ts';
import { Button, Dialog, Icon } from '#kit/ui/index.ts';
import { pausedSourceKind } from '../pausedSource.ts';
import { pausedTexts as texts } from './noticeTexts.ts';
import { pauseKey } from './quota.ts';
import { QuotaSheet } from './QuotaSheet.tsx';

export interface PausedSourceNoticeProps {
  session: Session;
  /** False on a page that isn't in use. */
  isShown?: boolean;
  /** Lets the session go on with another source. Fails when the service refuses. */
  onSwitch: (request: SwitchModelRequest) => Promise<void>;
}

/**
 * What the user can do about a session that stands still because their own subscription is used up
 * or disconnected. It is asked once for each pause.
 */
export function PausedSourceNotice(props: PausedSourceNoticeProps) {
  const { session, isShown = true, onSwitch } = props;
  const { bus } = useAppServices();
  const config = useModelConfig();
  const [dismissed, setDismissed] = useState<string>();
  const kind = pausedSourceKind(session);
  const key = pauseKey(session);
  if (!kind || !isShown || dismissed === key) return null;

  const dismiss = () => setDismissed(key);
  function chooseModel(): void {
    dismiss();
    const { session_id: sessionId, pause_reason: reason } = session;
    bus.call('account.openPicker', { sessionId, reason }).catch(() => {
      // The chip beside the composer opens it as well.
    });
  }

  if (kind === 'accountRemoved') {
    return <AccountRemovedSheet onDismiss={dismiss} onChooseModel={chooseModel} />;
  }
  return (
    config && (
      <QuotaSheet
        session={session}
        config={config}
        onSwitch={onSwitch}
        onDismiss={dismiss}
        onChooseModel={chooseModel}
      />
    )
  );
}

interface AccountRemovedSheetProps {
  onDismiss: () => void;
  onChooseModel: () => void;
}

function AccountRemovedSheet({ onDismiss, onChooseModel }: AccountRemovedSheetProps) {
  const t = useT();
  return (
    <Dialog
      title={t(texts.removedTitle)}
      titleBadge={<Icon name="warnline" className="paused-icon" />}
      desc={t(texts.removedText)}
      className="paused"
      width={480}
      closable
      byItself
      onClose={onDismiss}
      footer={
        <>
          <Button variant="ghost" onClick={onDismiss}>
            {t(texts.later)}
          </Button>
          <span className="sp" />
          <Button variant="primary" onClick={onChooseModel}>
            {t(texts.otherModel)}
          </Button>
        </>
      }
    />
  );
}
