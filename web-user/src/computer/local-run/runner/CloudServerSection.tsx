/*
 * Shows the user's cloud server as one settings row with a button that calls `onManage`.
 * `loadServer` asks for the environment and the subscription at the same time and folds both
 * answers into one object. From that the section draws one of four rows: loading, failed, nothing
 * yet, or the plan with its region. Only the environment call can make the whole load fail.
 */
import type { Workspace } from '@qd/contracts/workspace.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useSettingsEnv, type SettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Button, Icon, LoadingRow, SettingsRow, SettingsSection } from '#kit/ui/index.ts';
import { plain } from '../../machines/placeTexts.ts';
import { runnerTexts as texts } from './runnerTexts.ts';

/**
 * A region that isn't listed here is shown by its own code.
 */
const regionTexts: Readonly<Record<string, TextPair>> = {
  'us-east-1': { zh: '美国东部 · 弗吉尼亚北部', en: 'US East · N. Virginia' },
  'us-west-1': { zh: '美国西部 · 硅谷', en: 'US West · Silicon Valley' },
};

/** The user's cloud server in one row, and the way to its page. */
export function CloudServerSection({ onManage }: { onManage: () => void }) {
  const t = useT();
  const { call, me } = useSettingsEnv();
  const { workspace } = me;
  const { data, error } = useAsyncData(() => loadServer(call, workspace), [call, workspace]);
  const manage = (
    <Button size="sm" onClick={onManage}>
      {t(commonWords.manage)}
    </Button>
  );

  function row() {
    const icon = <Icon name="cloud" />;
    // Neither data nor an error means that the answers are still on their way.
    if (!data && error === undefined) return <LoadingRow label={t(texts.loadingServer)} />;
    if (!data) {
      return (
        <SettingsRow icon={icon} title={t(texts.noServerInfo)} sub={t(texts.openLater)}>
          {manage}
        </SettingsRow>
      );
    }
    // A plan alone is enough to get past this. With a plan named Plus, no server yet and a
    // workspace in `us-west-1`, the row below says "Plus" and "US West · Silicon Valley", and
    // offers Manage instead of Upgrade.
    if (!data.hasServer && !data.hasPlan) {
      return (
        <SettingsRow icon={icon} title={t(texts.noServer)}>
          <Button variant="primary" size="sm" onClick={onManage}>
            {t(texts.upgrade)}
          </Button>
        </SettingsRow>
      );
    }
    const region = lookUp(regionTexts, data.region) ?? plain(data.region ?? '');
    return (
      <SettingsRow icon={icon} title={data.planName ?? t(texts.standard)} sub={t(region)}>
        {manage}
      </SettingsRow>
    );
  }
  return (
    <>
      <SettingsSection title={t(texts.cloudServer)} />
      <div className="sgroup">{row()}</div>
    </>
  );
}

async function loadServer(call: SettingsEnv['call'], { workspace_id, region }: Workspace) {
  const [server, plan] = await Promise.all([
    call('lifecycle.GetEnvironment', { workspace_id }).catch((error: unknown) => {
      // Having no server is an answer, told by null. Other errors go on and reject the
      // `Promise.all`, so that an outage isn't shown as "None yet" with an offer to upgrade.
      if (isApiErrorCode(error, 'NOT_FOUND')) return null;
      throw error;
    }),
    // What is paid for only adds to the picture.
    call('billing.GetSubscription', { workspace_id }).catch(() => undefined),
  ]);
  // A failed billing call leaves `plan` undefined, which then counts as no plan and no plan name.
  // The region falls back on the workspace's when there is no server to tell it.
  return {
    hasServer: server !== null,
    hasPlan: plan?.subscription !== undefined,
    planName: plan?.plan?.name,
    region: server?.region ?? region,
  };
}
