import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, InfoTip, LoadingRow, SettingsRow, SettingsSection } from '#kit/ui/index.ts';
import { cachedModelInfo } from '../modelInfo.ts';
import { systemTaskLine } from './systemTaskLine.ts';
import './systemTasks.css';
import { systemTaskPurposeTexts, systemTaskTexts as texts } from './systemTaskTexts.ts';

export interface SystemTaskModelsSectionProps {
  /** Another number after each change of the user's sources. */
  revision?: number;
}

/** What the service's own tasks run on right now. Changing that is up to the rows of the sources. */
export function SystemTaskModelsSection({ revision = 0 }: SystemTaskModelsSectionProps) {
  const t = useT();
  const { call } = useSettingsEnv();
  const tasks = useAsyncData(
    async () => {
      const { items = [] } = await call('assistant.GetSystemTaskModels', {});
      return items;
    },
    [],
    [revision],
  );

  const items = tasks.data ?? [];
  const hasItems = items.length > 0;
  const hasOwnSource = items.some(
    ({ effective_source: source, source_ref }) =>
      source_ref && (source === 'byok' || source === 'subscription'),
  );
  const { data: config } = useAsyncData(
    async () => (hasOwnSource ? call('account.GetModelConfig', {}) : undefined),
    [hasOwnSource],
    [revision],
  );
  const { data: info } = useAsyncData(
    async () => (hasItems ? cachedModelInfo(call) : undefined),
    [hasItems],
  );

  return (
    <div id="system-task-models">
      <SettingsSection
        title={t(texts.title)}
        info={<InfoTip label={t(texts.about)}>{t(texts.info)}</InfoTip>}
      />
      <div className="sgroup">
        {!tasks.data && tasks.loading && <LoadingRow />}
        {!tasks.data && !tasks.loading && (
          <SettingsRow title={t(texts.loadFailed)} sub={t(texts.loadFailedSub)}>
            <Button size="sm" onClick={() => void tasks.reload()}>
              {t(commonWords.retry)}
            </Button>
          </SettingsRow>
        )}
        {Object.entries(systemTaskPurposeTexts).map(([purpose, name]) => {
          const item = items.find((one) => one.purpose === purpose);
          const line = item && systemTaskLine(item, { config, info }, t);
          return (
            line && (
              <div key={purpose} className="srow st-task">
                <span>{t(name)}</span>
                <small title={line}>{line}</small>
              </div>
            )
          );
        })}
      </div>
    </div>
  );
}
