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

/** What stands above the composer, and where the focus goes when the user has changed that. */
const FACES = {
  folded: '.ask-fold',
  review: '.es-review :is(textarea, input:not([readonly]), button:enabled)',
  failedReview: '.es-review .qd-btn--primary',
  edit: '.es-edit',
  none: '.es-dock',
};

/** Where the user confirms the environment, and asks for more. */
export function SetupDock({ state, setup }: SetupDockProps) {
  const t = useT();
  const { project, form, review, usage } = state;
  const wizard = envWizardState(project);
  const isAsked = needsAttention(state);
  const face = faceOf(state);
  const { dock, byUser } = useFaceFocus(face);

  return (
    <div ref={dock} className="dock es-dock" tabIndex={-1}>
      {face === 'folded' && <FoldedRequests count={1} onOpen={byUser(setup.resumeReview)} />}
      {face === 'edit' && (
        <button type="button" className="es-edit" onClick={byUser(setup.openReview)}>
          <Icon name="settings" size={14} />
          {t(texts.editEnvironment)}
        </button>
      )}
      {/* Out of sight it stays as it is: what was typed there comes back. */}
      {form && (isAsked || review) && (
        <div className="es-review" hidden={face !== 'review' && face !== 'failedReview'}>
          <EnvReviewCard
            projectId={project.project_id}
            initial={form}
            attn={isAsked}
            onClose={byUser(setup.closeReview)}
            onFinish={byUser(setup.finish)}
          />
        </div>
      )}
      <ComposerHost
        draftKey={`envSetup:${project.project_id}`}
        placeholder={t(sessionViewTexts.placeholder)}
        disabled={wizard === 'draft' || wizard === 'running'}
        left={<PermissionPicker value="full" readOnly fullWarn={false} />}
        right={<SetupUsageChips usage={usage} />}
        mic={false}
        onSend={async ({ text }) => setup.followUp(text)}
      />
    </div>
  );
}

function faceOf(state: SetupDockProps['state']): keyof typeof FACES {
  const { project, form, review, isFinishing, isPutOff, error } = state;
  if (!form || isFinishing || envWizardState(project) === 'running') return 'none';
  const isAsked = needsAttention(state);
  if (isAsked && isPutOff) return 'folded';
  if (!isAsked && review !== 'open') return 'edit';
  return error === undefined ? 'review' : 'failedReview';
}

/** Buttons that change what stands there go away themselves, and must not take the focus along. */
function useFaceFocus(face: keyof typeof FACES) {
  const dock = useRef<HTMLDivElement>(null);
  const isByUser = useRef(false);

  useEffect(() => {
    // The dock itself holds the focus while there is nothing else to have it.
    if (!isByUser.current && document.activeElement !== dock.current) return;
    isByUser.current = false;
    const front = dock.current?.querySelector<HTMLElement>(FACES[face]) ?? dock.current;
    front?.focus({ preventScroll: true });
  }, [face]);

  function byUser<Args extends unknown[], Result>(act: (...args: Args) => Result) {
    return (...args: Args): Result => {
      isByUser.current = true;
      return act(...args);
    };
  }
  return { dock, byUser };
}
