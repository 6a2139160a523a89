/*
 * Loads what agents may do with one connected account and sends changes to it. Both switchTool and
 * revoke go through `change`, which allows them only on loaded access and passes on its revision.
 * A refusal is kept apart from a load error, and where it shows that the data is out of date, the
 * access is loaded again.
 */
import type { ConnectorAccess, ConnectorTool } from '@qd/contracts/connector.ts';
import { lookUp } from '@qd/core/lookUp.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useState } from 'react';
import { parseHelperError } from '#app/helperErrors.ts';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { useAsyncData } from '#app/useAsyncData.ts';
import { useT } from '#kit/text/useT.ts';
import { errorMessage } from '#kit/ui/index.ts';
import { accessTexts as texts } from './accessTexts.ts';

/** By the service's reason. `isStale`: what is shown no longer holds. */
const REFUSALS: Record<string, { text: TextPair; isStale?: boolean }> = {
  revision_mismatch: { text: texts.changedElsewhere, isStale: true },
  needs_reauth: { text: texts.needsReauth, isStale: true },
  revoked: { text: texts.lostSentence, isStale: true },
  tool_not_mutable: { text: texts.notMutable },
};

export interface ConnectorAccessState {
  access: ConnectorAccess | undefined;
  isLoading: boolean;
  /** A change is on its way to the service. */
  isBusy: boolean;
  /** Why the latest load or change failed. */
  error: string | undefined;
  reload: () => void;
  switchTool: (tool: ConnectorTool) => Promise<void>;
  /** True when the account is disconnected. */
  revoke: () => Promise<boolean>;
}

/** What agents may do with an account. It changes when the service has said so, not before. */
export function useConnectorAccess(connectorRef: string): ConnectorAccessState {
  const { call } = useSettingsEnv();
  const t = useT();
  const ref = { connector_ref: connectorRef };
  const loaded = useAsyncData(
    () => call('connector.GetConnectorAccess', ref),
    [call, connectorRef],
  );
  const [isBusy, setIsBusy] = useState(false);
  const [refusal, setRefusal] = useState<TextPair>();
  // After a failed load, older data is withheld, which also blocks changes until a reload
  // succeeds.
  const access = loaded.error === undefined ? loaded.data : undefined;

  async function change(
    request: (revision: ConnectorAccess['revision']) => Promise<void>,
    fallback: TextPair,
  ): Promise<boolean> {
    // Nothing is sent while another change or a load is going on, and false tells revoke's caller
    // that the account is still connected.
    if (isBusy || loaded.loading || !access) return false;
    setIsBusy(true);
    setRefusal(undefined);
    try {
      // The revision says which state the user was looking at. If the service answers
      // 'revision_mismatch', the reason is shown and the current state fetched.
      await request(access.revision);
      return true;
    } catch (error) {
      // A reason that isn't in REFUSALS gets the fallback of the change that was tried, and no
      // reload.
      const known = lookUp(REFUSALS, parseHelperError(error).reason);
      setRefusal(known?.text ?? fallback);
      if (known?.isStale) void loaded.reload();
      return false;
    } finally {
      setIsBusy(false);
    }
  }

  // A load error takes precedence over a refusal and is hidden while a new load runs.
  const loadError =
    !loaded.loading && loaded.error !== undefined
      ? t(texts.loadFailed, { why: errorMessage(loaded.error) })
      : undefined;
  return {
    access,
    isLoading: loaded.loading,
    isBusy,
    error: loadError ?? (refusal && t(refusal)),
    reload() {
      setRefusal(undefined);
      void loaded.reload();
    },
    async switchTool({ id, enabled }) {
      const tool = { ...ref, tool_id: id, enabled: !enabled };
      await change(async (revision) => {
        const params = { ...tool, revision };
        // The answer replaces the access shown, so the next change goes out with the revision that
        // came with it.
        loaded.setData(await call('connector.SetConnectorTool', params));
      }, texts.changeFailed);
    },
    revoke: () =>
      change(async (revision) => {
        await call('connector.Revoke', { ...ref, revision });
      }, texts.disconnectFailed),
  };
}
