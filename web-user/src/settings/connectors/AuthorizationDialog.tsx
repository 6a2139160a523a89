import { useT } from '#kit/text/useT.ts';
import { Button, Dialog, DialogActions, Icon } from '#kit/ui/index.ts';
import { connectorsTexts as texts } from './connectorsTexts.ts';
import type { Authorization, AuthorizationFlow } from './useAuthorization.ts';

export interface AuthorizationDialogProps {
  authorization: Authorization;
  flow: AuthorizationFlow;
  /** What the user does in the browser meanwhile. */
  waitingText: string;
  /** Says why nothing was connected, and what to do. */
  failedText: string;
  retryLabel: string;
}

/** Stays in front while the user authorizes in the browser, and offers to try again. */
export function AuthorizationDialog(props: AuthorizationDialogProps) {
  const { authorization, flow, waitingText, failedText, retryLabel } = props;
  const { isStarting, cancel, reopen, retry } = authorization;
  const t = useT();
  const isWaiting = flow.step === 'waiting';
  return (
    <Dialog
      title={t(isWaiting ? texts.finishInBrowser : texts.notCompleted)}
      desc={isWaiting ? waitingText : failedText}
      hero={isWaiting ? 'spin' : <Icon name="warn" />}
      height={HEIGHT_PX}
      onClose={cancel}
      footer={
        <DialogActions onCancel={cancel}>
          {isWaiting ? (
            <Button key="next" onClick={reopen}>
              {t(texts.reopenBrowser)}
            </Button>
          ) : (
            <Button key="next" variant="primary" busy={isStarting} onClick={() => void retry()}>
              {retryLabel}
            </Button>
          )}
        </DialogActions>
      }
    >
      {isWaiting && (
        <span className="cn-address" data-tip={flow.url}>
          {flow.url.replace(/^[a-z][\w+.-]*:\/\//i, '')}
        </span>
      )}
    </Dialog>
  );
}

/** The same for waiting and for its end, so that nothing moves in between. */
const HEIGHT_PX = 272;
