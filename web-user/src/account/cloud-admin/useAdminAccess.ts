import { isApiErrorCode } from '@qd/core/api/errors.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useEffect, useRef, useState } from 'react';
import type { Services } from '#app/services/services.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { translate } from '#kit/text/language.ts';
import { useInterval, useToast } from '#kit/ui/index.ts';
import {
  isApplying,
  outcomeOf,
  type AdminAccess,
  type AdminOutcome,
  type AdminWait,
} from './adminState.ts';
import { adminTexts as texts } from './adminTexts.ts';
import { markVmAdminConfirmed } from './vmAdmin.ts';

const POLL_MS = 5000;

const outcomeTexts: Readonly<Record<AdminOutcome, TextPair>> = {
  on: texts.nowOn,
  off: texts.nowOff,
  failed: texts.notApplied,
};

/** Follows the setting until the cloud server has taken it over, and tells how that ended. */
export function useAdminAccess(onChanged: (() => Promise<void>) | undefined) {
  const { call, me } = useSettingsEnv();
  const { workspace_id } = me.workspace;
  const toast = useToast();
  const [isSaving, setIsSaving] = useState(false);
  const [saveError, setSaveError] = useState<unknown>();

  const latestWait = useRef<AdminWait>(undefined);
  const loaded = useAsyncData(async (): Promise<LoadedAccess> => {
    const read = await readAccess(call, workspace_id);
    const access = { ...read, wait: latestWait.current };
    return isApplying(access) ? access : { ...read, outcome: outcomeOf(access) };
  }, [call, workspace_id]);
  const { data, loading, reload, setData } = loaded;
  const access: AdminAccess = data ?? { workspace: me.workspace, environment: undefined };

  useEffect(() => {
    const { wait, outcome } = data ?? {};
    latestWait.current = wait;
    if (outcome) toast(translate(outcomeTexts[outcome]), { error: outcome === 'failed' });
  }, [data, toast]);

  // Counts from the end of a load, so that a slow service is never asked twice at once.
  useInterval(() => void reload(), POLL_MS, isApplying(access) && !loading && !isSaving);

  /** Resolves to whether the setting was saved. */
  async function save(isOn: boolean): Promise<boolean> {
    const { environment } = access;
    let isSaved = false;
    setIsSaving(true);
    setSaveError(undefined);
    try {
      const settings = { vm_admin_enabled: isOn };
      const workspace = await call('workspace.UpdateSettings', { workspace_id, settings });
      isSaved = true;
      if (isOn) markVmAdminConfirmed(me.user.user_id);
      const wait = environment ? { reportedAt: environment.vm_admin_reported_at } : undefined;
      latestWait.current = wait;
      setData({ workspace, environment, wait });
      if (environment === null) toast(translate(texts.savedForLater));
      await onChanged?.();
    } catch (failure) {
      setSaveError(failure);
    } finally {
      setIsSaving(false);
    }
    void reload();
    return isSaved;
  }

  return { access, loaded, isSaving, saveError, save };
}

interface LoadedAccess extends AdminAccess {
  /** Of a wait that ended with this answer. */
  outcome?: AdminOutcome;
}

async function readAccess(
  call: Services['call'],
  workspace_id: string,
): Promise<Pick<AdminAccess, 'workspace' | 'environment'>> {
  const workspace = await call('workspace.Get', { workspace_id });
  try {
    const environment = await call('lifecycle.GetEnvironment', { workspace_id });
    return { workspace, environment };
  } catch (error) {
    if (isApiErrorCode(error, 'NOT_FOUND')) return { workspace, environment: null };
    throw error;
  }
}
