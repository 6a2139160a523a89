import type { Project } from '@qd/contracts/project.ts';
import { useEffect, useRef } from 'react';
import { FoldedRequests } from '#app/requests/index.ts';
import { sessionViewTexts } from '#app/sessions/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon } from '#kit/ui/index.ts';
import { ComposerHost } from '#session/composer/index.ts';
import { PermissionPicker } from '#session/permissions/index.ts';
import '#session/session-page/sessionPage.css';
import { needsAttention, type EnvSetup, type EnvSetupState } from './envSetup.ts';
import { resultTexts as texts } from './envSetupTexts.ts';
import { EnvReviewCard } from './review/index.ts';
import { envWizardState } from './setupRules.ts';
import { SetupUsageChips } from './SetupUsageChips.tsx';

export interface SetupDockProps {
  state: EnvSetupState & { project: Project };
  setup: EnvSetup;
}

const FIRST_FIELD = ':is(textarea, input:not([readonly]), button:enabled)';

/** Where the user confirms the environment, and asks for more. */
export function SetupDock({ state, setup }: SetupDockProps) {
  const t = useT();
  const dock = useRef<HTMLDivElement>(null);
  const { project, form, isReviewOpen, isFinishing, isPutOff } = state;
  const wizard = envWizardState(project);
  const isAsked = needsAttention(state);
  const isQuiet = wizard !== 'running' && !isFinishing;
  const isFolded = isAsked && isPutOff;

  const wasFolded = useRef(isFolded);
  useEffect(() => {
    if (wasFolded.current === isFolded) return;
    wasFolded.current = isFolded;
    const wanted = isFolded ? '.ask-fold' : `.es-review ${FIRST_FIELD}`;
    dock.current?.querySelector<HTMLElement>(wanted)?.focus({ preventScroll: true });
  }, [isFolded]);

  // What was confirmed takes its button with it. The focus comes back with the review after a failure.
  const wasFinishing = useRef(false);
  useEffect(() => {
    if (wasFinishing.current && !isFinishing && document.activeElement === document.body) {
      const confirm = dock.current?.querySelector<HTMLElement>('.es-review .qd-btn--primary');
      (confirm ?? dock.current)?.focus({ preventScroll: true });
    }
    wasFinishing.current = isFinishing;
  }, [isFinishing]);

  return (
    <div ref={dock} className="dock es-dock" tabIndex={-1}>
      {isQuiet && isFolded && <FoldedRequests count={1} onOpen={setup.resumeReview} />}
      {isQuiet && form && !isAsked && !isReviewOpen && (
        <button type="button" className="es-edit" onClick={setup.openReview}>
          <Icon name="settings" size={14} />
          {t(texts.editEnvironment)}
        </button>
      )}
      {/* Out of sight it stays as it is: what was typed there comes back after a failure. */}
      {form && (isAsked || isReviewOpen) && (
        <div className="es-review" hidden={!isQuiet || isFolded}>
          <EnvReviewCard
            initial={form}
            attn={isAsked}
            onClose={setup.closeReview}
            onFinish={(typed, skipped) => void setup.finish(typed, skipped)}
          />
        </div>
      )}
      <ComposerHost
        draftKey={`envSetup:${project.project_id}`}
        placeholder={t(sessionViewTexts.placeholder)}
        disabled={wizard === 'draft' || wizard === 'running'}
        left={<PermissionPicker value="full" readOnly fullWarn={false} />}
        right={<SetupUsageChips usage={state.usage} />}
        mic={false}
        onSend={async ({ text }) => setup.followUp(text)}
      />
    </div>
  );
}
