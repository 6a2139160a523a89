import { ApiError, isApiErrorCode } from '@qd/core/api/errors.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { useOptionalWorkspace } from '#app/workspace/index.ts';
import { PlanGuideCard, planGuideForError } from '#account/plan-guide/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner } from '#kit/ui/index.ts';
import { shareTexts as texts } from './shareTexts.ts';

/** Why a site or a file can't be opened or shared, and what helps. */
export function PreviewErrorNotice({ error }: { error: unknown }) {
  const t = useT();
  const hadPlus = Boolean(useOptionalWorkspace()?.plan.summary);
  const guide = planGuideForError(error);
  if (guide) return <PlanGuideCard guide={guide} />;

  if (isApiErrorCode(error, 'ENV_NOT_READY')) {
    const isOutdated =
      error instanceof ApiError && error.body?.details?.reason === 'runtime_outdated';
    const stopped = hadPlus ? texts.envStoppedPlus : texts.envStopped;
    return <Banner tone="warning">{t(isOutdated ? texts.runtimeOld : stopped)}</Banner>;
  }
  if (isApiErrorCode(error, 'NOT_IMPLEMENTED')) return <Banner>{t(texts.previewSoon)}</Banner>;
  return <Banner tone="danger">{t(texts.failed, { error: uiErrorText(error) })}</Banner>;
}
