import type { MachinePolicy, PermissionCap } from '@qd/contracts/machine.ts';
import type { TextPair } from '@qd/core/text.ts';
import { listSecrets } from '#app/secrets/index.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useT } from '#kit/text/useT.ts';
import { errorMessage, ErrorBanner, LoadingRow } from '#kit/ui/index.ts';
import type { PolicySectionProps } from './MachineDetail.tsx';
import { paneTexts as texts } from './paneTexts.ts';
import { PolicyHead, PolicySelect } from './PolicyParts.tsx';

const caps = {
  full: { zh: '不设上限', en: 'No limit' },
  auto: { zh: '替我批准', en: 'Approve for me' },
  default: { zh: '请求批准', en: 'Ask for approval' },
} satisfies Record<PermissionCap, TextPair>;

const secretModes = {
  list: { zh: '只下发选中的', en: 'Selected secrets only' },
  all: { zh: '全部工作区密钥', en: 'All workspace secrets' },
} satisfies Record<NonNullable<MachinePolicy['secret_allowlist_mode']>, TextPair>;

const MASK = '••••••••';

/** The most that tasks on a machine may do, and the secrets that they get. */
export function PermissionsSection(props: PolicySectionProps) {
  const { policy, isEditable, notice, save } = props;
  return (
    <>
      <PolicyHead title={texts.permissions} section="permissions" notice={notice} />
      <div className="sgroup">
        <PolicySelect
          title={texts.cap}
          sub={texts.capDesc}
          value={policy.permission_cap}
          options={caps}
          disabled={!isEditable}
          onChange={(cap) => void save('permissions', () => ({ permission_cap: cap }))}
        />
        <PolicySelect
          title={texts.secrets}
          value={policy.secret_allowlist_mode}
          options={secretModes}
          disabled={!isEditable}
          onChange={(mode) => void save('permissions', () => ({ secret_allowlist_mode: mode }))}
        />
        {policy.secret_allowlist_mode === 'list' && <AllowedSecrets {...props} />}
      </div>
    </>
  );
}

function AllowedSecrets({ policy, isEditable, save }: PolicySectionProps) {
  const t = useT();
  const { call, me } = useSettingsEnv();
  const { workspace_id: workspaceId } = me.workspace;
  const { data, error, reload } = useAsyncData(
    () => listSecrets(call, { scope: 'workspace', scope_id: workspaceId }),
    [call, workspaceId],
  );
  const secrets = data?.filter(({ sensitive }) => sensitive === true);

  function allow(id: string, isAllowed: boolean): void {
    void save('permissions', ({ secret_allowlist: ids }) => {
      const others = ids.filter((other) => other !== id);
      return { secret_allowlist: isAllowed ? [...others, id] : others };
    });
  }

  if (!secrets) {
    return error === undefined ? (
      <LoadingRow />
    ) : (
      <div className="mc-in">
        <ErrorBanner error={error} format={errorMessage} onRetry={() => void reload()} />
      </div>
    );
  }
  return (
    <div className="mc-in">
      {secrets.length === 0 && <p className="mc-none">{t(texts.noSecrets)}</p>}
      {secrets.map(({ secret_id: id, name }) => (
        <label key={id} className="mc-r">
          <input
            type="checkbox"
            checked={policy.secret_allowlist.includes(id)}
            disabled={!isEditable}
            onChange={({ target }) => allow(id, target.checked)}
          />
          <code className="mono">{name}</code>
          <span className="sp" />
          <span className="mc-none" aria-hidden>
            {MASK}
          </span>
        </label>
      ))}
    </div>
  );
}
