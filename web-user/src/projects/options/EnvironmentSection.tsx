import type { EnvDefinition } from '@qd/contracts/envDefinition.ts';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useAsyncData } from '#app/useAsyncData.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { SettingsRow, SettingsSection, Spinner } from '#kit/ui/index.ts';
import { projectEnvironmentTexts as texts } from './environmentTexts.ts';
import { IconLink } from './IconLink.tsx';

export interface EnvironmentSectionProps {
  projectId: string;
  /** It has no environment to set up on the cloud server. */
  localOnly: boolean;
}

/** How the project is made ready on the cloud server, in short. */
export function EnvironmentSection({ projectId, localOnly }: EnvironmentSectionProps) {
  const t = useT();
  const { call } = useAppServices().api;
  const { data, error } = useAsyncData<Partial<EnvDefinition>>(async () => {
    const answer = await call('project.ListEnvDefinitions', {
      project_id: projectId,
    });
    return answer.definitions?.[0] ?? {};
  }, [call, projectId]);

  function show(value: string | undefined) {
    if (!data && error === undefined) return <Spinner size={14} label={t(commonWords.loading)} />;
    if (!value) return <span className="po-none">{t(texts.unset)}</span>;
    return (
      <code className="po-code" title={value}>
        {value}
      </code>
    );
  }

  return (
    <>
      <SettingsSection
        title={t(texts.env)}
        actions={
          !localOnly && (
            <IconLink
              to={`/projects/${projectId}/env-setup`}
              icon="edit"
              label={t(texts.editEnv)}
            />
          )
        }
      />
      <section className="sgroup" aria-label={t(texts.env)}>
        <SettingsRow title={t(texts.setup)} sub={t(texts.setupSub)}>
          {show(lastLine(data?.setup))}
        </SettingsRow>
        <SettingsRow title={t(texts.start)} sub={t(texts.startSub)}>
          {show(data?.start)}
        </SettingsRow>
      </section>
    </>
  );
}

function lastLine(script = ''): string | undefined {
  return script.split(/\r?\n/).findLast((line) => line.trim() !== '');
}
