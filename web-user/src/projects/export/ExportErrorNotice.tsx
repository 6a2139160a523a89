/*
 * Turns the failure of an export call into a banner and, where something can be done, a button for
 * it. The error code is looked at first: a server that isn't ready gets one of two warnings,
 * depending on the workspace's plan, and a forbidden call names the owner rule. Other errors are
 * told by their text.
 */
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import { Link } from 'react-router';
import { uiErrorText } from '#app/services/errorText.ts';
import { useShellActions } from '#app/shell/index.ts';
import { useOptionalWorkspace } from '#app/workspace/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, Button, buttonClass } from '#kit/ui/index.ts';
import { isMissingFilesError } from './exportStage.ts';
import { projectExportTexts as texts } from './exportTexts.ts';

/** Has the user's server, and the way to pay for it. */
const SERVER_PATH = '/computer';

/** Why a project can't be exported now, and what helps. */
export function ExportErrorNotice({ error }: { error: unknown }) {
  const t = useT();
  const { hasPage } = useShellActions();
  // Undefined where there is no workspace, which then counts as having no plan summary.
  const plan = useOptionalWorkspace()?.plan;

  if (isApiErrorCode(error, 'ENV_NOT_READY')) {
    // With no plan summary, the way out is the server page, offered only if this shell has it.
    if (!plan?.summary) {
      return (
        <Banner
          tone="warning"
          action={
            hasPage(SERVER_PATH) && (
              <Link to={SERVER_PATH} className={buttonClass({ variant: 'plain', size: 'sm' })}>
                {t(texts.renew)}
              </Link>
            )
          }
        >
          {t(texts.stopped)}
        </Banner>
      );
    }
    // The button and the sentence about the expired plan both hang on `gated`, so they appear
    // together or not at all.
    return (
      <Banner
        tone="warning"
        action={
          plan.gated && (
            <Button variant="plain" size="sm" onClick={() => plan.open()}>
              {t(texts.resubscribe)}
            </Button>
          )
        }
      >
        {t(texts.notRunning)}
        {plan.gated && t(texts.plusExpired)}
      </Banner>
    );
  }
  if (isApiErrorCode(error, 'FORBIDDEN'))
    return <Banner tone="danger">{t(texts.ownerOnly)}</Banner>;

  // The check for missing files needs text, so it gets the words for the user, not the error
  // object.
  const words = uiErrorText(error);
  return (
    <Banner tone="danger">
      {isMissingFilesError(words) ? t(texts.errorMissing) : t(texts.failedWith, { error: words })}
    </Banner>
  );
}
