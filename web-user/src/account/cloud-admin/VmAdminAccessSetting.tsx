import { useState } from 'react';
import { uiErrorText } from '#app/services/errorText.ts';
import type { AsyncData } from '#app/useAsyncData.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import {
  Badge,
  Banner,
  Button,
  SettingsRow,
  SettingsSection,
  Spinner,
  Switch,
} from '#kit/ui/index.ts';
import { cloudServerTexts } from '../cloudServerTexts.ts';
import { adminStatus, isApplying, reportTimeText, type AdminAccess } from './adminState.ts';
import { adminTexts as texts } from './adminTexts.ts';
import { useAdminAccess } from './useAdminAccess.ts';
import { vmAdminEnabled } from './vmAdmin.ts';
import { VmAdminRiskDialog } from './VmAdminRiskDialog.tsx';

export interface VmAdminAccessSettingProps {
  /** The workspace has changed. */
  onChanged?: () => Promise<void>;
}

/** Whether agents may administer the cloud server, and whether it already goes by that. */
export function VmAdminAccessSetting({ onChanged }: VmAdminAccessSettingProps) {
  const t = useT();
  const { access, loaded, isSaving, saveError, save } = useAdminAccess(onChanged);
  const [isAsking, setIsAsking] = useState(false);
  const isOn = vmAdminEnabled(access.workspace.settings);
  const isFirstLoad = !loaded.data && loaded.loading;
  const error = saveError === undefined ? undefined : uiErrorText(saveError);

  async function turnOn(): Promise<void> {
    if (await save(true)) setIsAsking(false);
  }

  return (
    <>
      <SettingsSection title={t(cloudServerTexts.title)} />
      {error && !isAsking && <Banner tone="warning">{error}</Banner>}
      <div className="sgroup">
        <SettingsRow title={t(texts.access)} sub={t(texts.accessSub)}>
          <Switch
            label={t(texts.access)}
            checked={isOn}
            disabled={isFirstLoad || isSaving || isApplying(access)}
            onChange={(wanted) => (wanted ? setIsAsking(true) : void save(false))}
          />
        </SettingsRow>
        {access.environment === undefined ? (
          <UnknownStateRow {...loaded} />
        ) : (
          <StateRow access={access} isSaving={isSaving} onRetry={() => void save(isOn)} />
        )}
      </div>
      {isAsking && (
        <VmAdminRiskDialog
          busy={isSaving}
          error={error}
          onCancel={() => setIsAsking(false)}
          onConfirm={() => void turnOn()}
        />
      )}
    </>
  );
}

function UnknownStateRow({ error, loading, reload }: Omit<AsyncData<unknown>, 'data' | 'setData'>) {
  const t = useT();
  const hasFailed = error !== undefined;
  return (
    <SettingsRow
      title={t(texts.state)}
      sub={
        hasFailed
          ? t(texts.loadFailed, { error: uiErrorText(error) })
          : t(commonWords.loadingEllipsis)
      }
    >
      {hasFailed && (
        <Button variant="plain" busy={loading} onClick={() => void reload()}>
          {t(commonWords.retry)}
        </Button>
      )}
    </SettingsRow>
  );
}

interface StateRowProps {
  access: AdminAccess;
  isSaving: boolean;
  /** Asks the cloud server once more. */
  onRetry: () => void;
}

function StateRow({ access, isSaving, onRetry }: StateRowProps) {
  const t = useT();
  const { text, pill, tone } = adminStatus(access);
  const { vm_admin_state: state, vm_admin_reported_at: reportedAt } = access.environment ?? {};
  const isWaiting = isApplying(access);
  return (
    <SettingsRow title={t(texts.state)} sub={t(text, { time: reportTimeText(reportedAt) })}>
      {pill && (
        <Badge tone={tone}>
          {isWaiting && <Spinner size={10} />}
          {t(pill)}
        </Badge>
      )}
      {state === 'failed' && !isWaiting && (
        <Button variant="plain" disabled={isSaving} onClick={onRetry}>
          {t(commonWords.retry)}
        </Button>
      )}
    </SettingsRow>
  );
}
