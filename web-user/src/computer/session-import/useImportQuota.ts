import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useAsyncData } from '#app/useAsyncData.ts';
import { DEFAULT_DAILY_LIMIT } from './outcome.ts';

export interface ImportQuota {
  limit: number;
  /** Absent when the service sets no limit. */
  left?: number;
  isUsedUp: boolean;
  reload: () => Promise<void>;
}

/** How much may still be imported today. What was known stays when it can't be read. */
export function useImportQuota(): ImportQuota {
  const { call } = useAppServices().api;
  const { data, reload } = useAsyncData(() => call('session.ListImportOrigins', {}), [call]);
  const { daily_limit: limit = DEFAULT_DAILY_LIMIT, remaining_today: left } = data ?? {};
  return {
    limit,
    reload,
    ...(left !== undefined && { left }),
    isUsedUp: left !== undefined && left <= 0,
  };
}
