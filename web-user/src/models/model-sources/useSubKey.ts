import type { ModelConfig } from '@qd/contracts/models.ts';
import { useEffect, useRef } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { sourcesOf } from './sourcesOf.ts';

/** Lets the service give the account a key for its balance, if new tasks run on that and it has none. */
export function useSubKey(config: ModelConfig, reload: () => Promise<void>): void {
  const { call, me } = useSettingsEnv();
  const isRequested = useRef(false);
  const isMissing =
    sourcesOf(config).hasBalance && !config.subkey && config.active_source === 'tolvenar';

  useEffect(() => {
    if (!isMissing || isRequested.current) return;
    isRequested.current = true;
    call('account.IssueSubKey', { user_id: me.user.user_id }).then(reload, () => {
      // The service makes up for it when the first task needs it.
    });
  }, [isMissing, call, me, reload]);
}
