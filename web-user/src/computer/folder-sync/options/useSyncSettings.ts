import type {
  PutSyncSettingsRequest,
  SyncMode,
  SyncOverride,
  SyncSettings,
  SyncTarget,
} from '@qd/contracts/sync.ts';
import { isApiErrorCode } from '@qd/core/api/errors.ts';
import { useCallback, useEffect, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useAsyncData } from '#app/useAsyncData.ts';

/** Loads again when the user's sync settings have changed, here or on another device. */
export function useSyncSettingsChanged(reload: () => Promise<void>): void {
  const { realtime } = useAppServices();
  useEffect(
    () =>
      realtime.onUserEvent(({ type }) => {
        if (type === 'sync.settings_changed') void reload();
      }),
    [realtime, reload],
  );
}

/** Stores a mode, and has this computer's folders follow it. */
export function useSaveSyncSettings() {
  const { api, platform } = useAppServices();
  return useCallback(
    async (request: PutSyncSettingsRequest) => {
      const settings = await api.call('sync.PutSyncSettings', request);
      platform.sync?.refresh();
      return settings;
    },
    [api, platform],
  );
}

/** What `useSyncSettings` gives of one level: the user, a project or a chat. */
export interface SyncSettingsControl {
  /** Undefined until it is known. While a mode is being saved, this one has it already. */
  data: SyncSettings | undefined;
  /** Why the latest read or save failed. */
  error: unknown;
  /** The service knows no such settings. */
  isUnavailable: boolean;
  isSaving: boolean;
  save: (mode: SyncSettings['mode'], customDefault?: SyncMode) => Promise<void>;
}

/** Draw it anew for another target: what belongs to one is never shown for the other. */
export function useSyncSettings({ project_id, session_id }: SyncTarget = {}): SyncSettingsControl {
  const { api } = useAppServices();
  const put = useSaveSyncSettings();
  const target = { ...(project_id && { project_id }), ...(session_id && { session_id }) };
  const loaded = useAsyncData(
    () => api.call('sync.GetSyncSettings', target),
    [api, project_id, session_id],
  );
  useSyncSettingsChanged(loaded.reload);
  const [saving, setSaving] = useState<SyncSettings['mode']>();
  const [saveError, setSaveError] = useState<unknown>();

  async function save(mode: SyncSettings['mode'], custom_default?: SyncMode): Promise<void> {
    setSaving(mode);
    setSaveError(undefined);
    try {
      loaded.setData(await put({ mode, ...(custom_default && { custom_default }), ...target }));
    } catch (error) {
      setSaveError(error);
    }
    setSaving(undefined);
  }

  const { data } = loaded;
  const error = saveError ?? loaded.error;
  const isUnavailable = isApiErrorCode(error, 'NOT_IMPLEMENTED');
  return {
    data: data && saving ? { ...data, mode: saving } : data,
    error: isUnavailable ? undefined : error,
    isUnavailable,
    isSaving: saving !== undefined,
    save,
  };
}

const NONE: readonly SyncOverride[] = [];

/** The projects and chats that have a mode of their own. */
export function useSyncOverrides(customDefault: SyncMode) {
  const { api } = useAppServices();
  const { data, reload } = useAsyncData(
    () => api.call('sync.ListSyncOverrides', {}),
    [api],
    [customDefault],
  );
  useSyncSettingsChanged(reload);
  return { overrides: data?.overrides ?? NONE, reload };
}
