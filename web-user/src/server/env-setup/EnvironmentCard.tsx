import type { SetupUsage } from '@qd/contracts/envDefinition.ts';
import type { Project } from '@qd/contracts/project.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Fact, Icon } from '#kit/ui/index.ts';
import { ModelName } from '#models/model-choice/index.ts';
import type { EnvSetupState } from './envSetup.ts';
import { resultTexts as texts } from './envSetupTexts.ts';
import { envWizardState, summarizeSetupScript } from './setupRules.ts';
import { formatTokenCount } from './setupView.ts';

export interface EnvironmentCardProps {
  state: EnvSetupState & { project: Project };
  /** Usage is part of what the user has paid. */
  hasPlan: boolean;
  onEdit: () => void;
  onPublish: () => void;
  onStartTask: () => void;
}

/** What the environment is made of, and the way on from here. */
export function EnvironmentCard(props: EnvironmentCardProps) {
  const { state, hasPlan, onEdit, onPublish, onStartTask } = props;
  const { project, usage, action } = state;
  const { name = project.project_id } = project;
  const t = useT();
  const isPublished = envWizardState(project) === 'published';
  return (
    <section className="es-card">
      <header>
        <Icon name="okcircle" />
        <span>
          <b>{t(isPublished ? texts.published : texts.ready, { name })}</b>
          <small>{t(isPublished ? texts.publishedSub : texts.readySub)}</small>
        </span>
      </header>
      <Facts state={state} />
      <footer>
        {usage && <Usage usage={usage} hasPlan={hasPlan} />}
        <span className="sp" />
        {!isPublished && <Button onClick={onEdit}>{t(commonWords.edit)}</Button>}
        {/* One button for both steps, so that the focus stays on the way on. */}
        <Button
          variant="primary"
          busy={action === 'publish'}
          onClick={isPublished ? onStartTask : onPublish}
        >
          {t(isPublished ? texts.startTask : texts.publish)}
        </Button>
      </footer>
    </section>
  );
}

function Facts({ state }: Pick<EnvironmentCardProps, 'state'>) {
  const t = useT();
  const { definition, form, project } = state;
  const { sources = [] } = project;
  const repo = sources.find(({ repo_full_name }) => repo_full_name)?.repo_full_name;
  const path = sources.find(({ kind }) => kind === 'upload')?.path;
  const setup = summarizeSetupScript(definition ? definition.setup : form?.setup);
  const { secrets = [], vars = [] } = form ?? {};
  return (
    <dl className="es-facts">
      <Fact label={t(repo ? texts.repository : texts.source)}>
        {[repo ?? t(texts.localImport), path].filter(Boolean).join(' · ')}
      </Fact>
      {definition?.runtime && <Fact label={t(texts.runtime)}>{definition.runtime}</Fact>}
      <Fact label={t(texts.setup)}>
        {setup.head ? <code className="es-code">{setup.head}</code> : t(texts.empty)}
        {setup.lines > 1 && <small>{t(texts.nLines, { n: setup.lines })}</small>}
      </Fact>
      <Fact label={t(texts.start)}>
        {definition?.start ? <code className="es-code">{definition.start}</code> : t(texts.notSet)}
      </Fact>
      {secrets.length > 0 && (
        <Fact label={t(texts.secrets)}>
          {secrets.map(({ id, key, saved }) => (
            <span key={id} className="es-secret">
              <Icon name="lock" size={13} />
              {key}
              {!saved && <small>{t(texts.missing)}</small>}
            </span>
          ))}
        </Fact>
      )}
      {vars.length > 0 && <Fact label={t(texts.vars)}>{t(texts.nVars, { n: vars.length })}</Fact>}
    </dl>
  );
}

/** What the agent took that wrote the setup, and who pays for it. */
function Usage({ usage, hasPlan }: { usage: SetupUsage; hasPlan: boolean }) {
  const t = useT();
  const { model, input_tokens, output_tokens, cache_tokens = 0, estimated_cost_usd } = usage;
  const tokens = formatTokenCount(input_tokens + output_tokens + cache_tokens);
  return (
    <small className="es-usage">
      <Icon name="wallet" size={13} />
      <span>
        {model ? (
          <>
            {t(texts.configuredBy)}
            <ModelName harness="claude_code" model={model} />
            {t(texts.configuredTokens, { tokens })}
          </>
        ) : (
          t(texts.usedTokens, { tokens })
        )}
        {!hasPlan &&
          estimated_cost_usd !== undefined &&
          t(texts.aboutCost, { cost: estimated_cost_usd.toFixed(2) })}
        {!hasPlan && t(texts.fromBalance)}
      </span>
    </small>
  );
}
