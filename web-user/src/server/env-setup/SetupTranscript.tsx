import type { Project } from '@qd/contracts/project.ts';
import { useState } from 'react';
import { uiErrorText } from '#app/services/errorText.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Banner, Button, Icon } from '#kit/ui/index.ts';
import { OwnMessage, RunHead } from '#session/timeline/index.ts';
import { EnvironmentCard, type EnvironmentCardProps } from './EnvironmentCard.tsx';
import { needsAttention, type EnvSetup, type EnvSetupState } from './envSetup.ts';
import { chatTexts as texts, resultTexts } from './envSetupTexts.ts';
import { EnvReviewSummary } from './review/index.ts';
import { envWizardState } from './setupRules.ts';
import { needText } from './setupView.ts';
import { StepList, WorkPanel } from './WorkPanel.tsx';

export interface SetupTranscriptProps extends Pick<
  EnvironmentCardProps,
  'hasPlan' | 'onStartTask'
> {
  state: EnvSetupState & { project: Project };
  setup: EnvSetup;
}

/** The setup as a chat with the service. */
export function SetupTranscript({ state, setup, hasPlan, onStartTask }: SetupTranscriptProps) {
  const t = useT();
  const { project, summary, draftSeconds, error } = state;
  const wizard = envWizardState(project);
  const hasRepo = project.sources?.some(({ repo_full_name }) => repo_full_name);
  const panel = <WorkPanel state={state} onToggle={setup.showSteps} />;
  return (
    <>
      <Intro state={state} hasPlan={hasPlan} />
      <OwnMessage>
        {t(texts.useSkill)}
        <span className="es-skill">
          <Icon name="cloud" size={13} />
          {t(texts.skill)}
        </span>
        {t(texts.useSkillFor)}
      </OwnMessage>
      <p className="es-say">{t(hasRepo ? texts.beginRepo : texts.beginUpload)}</p>
      {!summary && panel}
      {draftSeconds !== undefined && <FinishedDraft seconds={draftSeconds} />}
      <Hint state={state} />
      {summary && (
        <>
          <EnvReviewSummary {...summary} />
          {panel}
        </>
      )}
      {wizard === 'failed' && (
        <div className="es-failed" role="alert">
          <Icon name="warn" />
          <div>
            <p>{t(texts.failed)}</p>
            {project.env_error && <pre>{project.env_error}</pre>}
            <Button size="sm" busy={state.action === 'retry'} onClick={() => void setup.retry()}>
              {t(commonWords.retry)}
            </Button>
          </div>
        </div>
      )}
      {error !== undefined && <Banner tone="danger">{uiErrorText(error)}</Banner>}
      {(wizard === 'ready' || wizard === 'published') && (
        <>
          <ReadyText start={state.definition?.start} />
          <EnvironmentCard
            state={state}
            hasPlan={hasPlan}
            onStartTask={onStartTask}
            onEdit={setup.openReview}
            onPublish={() => void setup.publish()}
          />
        </>
      )}
      {state.followUps.map((text, index) => (
        <OwnMessage key={index}>{text}</OwnMessage>
      ))}
    </>
  );
}

function Intro({ state, hasPlan }: Pick<SetupTranscriptProps, 'state' | 'hasPlan'>) {
  const t = useT();
  const wizard = envWizardState(state.project);
  const isTurning = wizard === 'running' || (wizard === 'draft' && !state.definition);
  return (
    <header className="es-intro">
      <span className="es-art" data-turning={isTurning ? '' : undefined} aria-hidden>
        <Icon name="folder" size={52} />
        <i>
          <Icon name="settings" size={20} />
        </i>
      </span>
      <h1>{t(texts.heading)}</h1>
      <p>
        {t(texts.intro)}
        {!hasPlan && t(texts.billed)}
      </p>
    </header>
  );
}

/** The draft that the review was about. */
function FinishedDraft({ seconds }: { seconds: number }) {
  const t = useT();
  const [isOpen, setIsOpen] = useState(false);
  return (
    <div className="ar">
      <RunHead isOpen={isOpen} onToggle={() => setIsOpen(!isOpen)}>
        <span className="ar-lb">{t(texts.workedFor, { sec: seconds })}</span>
      </RunHead>
      {isOpen && <StepList steps={[{ label: t(texts.stepDraft), state: 'done' }]} />}
    </div>
  );
}

/** What the user is asked to do now, or was before the review. */
function Hint({ state }: Pick<SetupTranscriptProps, 'state'>) {
  const t = useT();
  const { project, form, summary, asked } = state;
  const isDrafted = envWizardState(project) === 'draft' && form !== undefined && !summary;
  const { hadNeeds, form: needs } = asked ?? { hadNeeds: needsAttention(state), form };
  if (!isDrafted && !hadNeeds) return null;
  return (
    <p className="es-say">
      {hadNeeds && needs ? needText(needs, t) + t(texts.askSafely) : t(texts.askNothing)}
    </p>
  );
}

function ReadyText({ start }: { start: string | undefined }) {
  const t = useT();
  return (
    <p className="es-say">
      {t(resultTexts.readyBefore)}
      {start ? (
        <>
          {t(resultTexts.readyStart)}
          <code className="es-code">{start}</code>
          {t(resultTexts.readyAfterStart)}
        </>
      ) : (
        t(resultTexts.readyAfter)
      )}
    </p>
  );
}
