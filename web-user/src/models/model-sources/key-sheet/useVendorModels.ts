import type { ByokConfig } from '@qd/contracts/models.ts';
import { useEffect, useRef, useState } from 'react';
import { useSettingsEnv } from '#app/settingsEnv.ts';
import { errorMessage } from '#kit/ui/index.ts';
import { recommendedModels } from '../providers/index.ts';
import { listRequest } from './keyRequests.ts';

/** How long typing a key must pause before it is tried. */
export const KEY_SHEET_DEBOUNCE_MS = 600;

/**
 * What a key can run, as its provider says.
 *
 *   idle → loading → ok or failed
 */
export type VendorModels = {
  listed: readonly string[];
  /** Those that most users want, the best first. */
  recommended: readonly string[];
} & ({ status: 'idle' | 'loading' | 'ok' } | { status: 'failed'; message: string });

const NOTHING_LISTED = { listed: [], recommended: [] };

export interface ListingTarget {
  provider: string | undefined;
  baseUrl: string;
  /** The typed one, if any. */
  apiKey: string;
}

export interface VendorModelsOptions {
  stored: ByokConfig | undefined;
  /** What is listed from the start. */
  first: ListingTarget | undefined;
  onListed: (recommended: readonly string[]) => void;
}

/** Lists the models of a key. Each call takes the place of the one before, wherever that stands. */
export function useVendorModels({ stored, first, onListed }: VendorModelsOptions) {
  const { call } = useSettingsEnv();
  const [models, setModels] = useState<VendorModels>({ status: 'idle', ...NOTHING_LISTED });
  const run = useRef<AbortController>(undefined);

  async function send(target: ListingTarget, signal: AbortSignal): Promise<void> {
    const { provider, baseUrl, apiKey } = target;
    const request = listRequest(baseUrl, apiKey, stored);
    if (!request) return;
    try {
      const answer = await call('account.ListByokVendorModels', request, { signal });
      if (signal.aborted) return;
      const listed = [...new Set(answer.models)];
      const served = answer.recommended ?? [];
      const recommended = recommendedModels({ listed, provider, baseUrl, recommended: served });
      setModels({ status: 'ok', listed, recommended });
      onListed(recommended);
    } catch (error) {
      if (signal.aborted) return;
      setModels({ status: 'failed', message: errorMessage(error), ...NOTHING_LISTED });
    }
  }

  /** Waits for the next call. What was listed stays. */
  function pause(): void {
    run.current?.abort();
    setModels(({ listed, recommended }) => ({ status: 'idle', listed, recommended }));
  }

  /** Pauses while the address or the key is missing. */
  function list(target: ListingTarget, waitMs = 0): void {
    pause();
    if (!listRequest(target.baseUrl, target.apiKey, stored)) return;
    const controller = new AbortController();
    const { signal } = controller;
    run.current = controller;
    setModels(({ listed, recommended }) => ({ status: 'loading', listed, recommended }));
    const timer = setTimeout(() => void send(target, signal), waitMs);
    signal.addEventListener('abort', () => clearTimeout(timer));
  }

  /** What was listed belongs to another provider. */
  function clear(): void {
    run.current?.abort();
    setModels({ status: 'idle', ...NOTHING_LISTED });
  }

  useEffect(() => {
    // oxlint-disable-next-line react/set-state-in-effect -- the listing that begins here shows at once
    if (first) list(first);
    return () => run.current?.abort();
    // oxlint-disable-next-line react/exhaustive-deps -- the sheet is about one key for as long as it lives
  }, []);

  return { models, list, pause, clear };
}
