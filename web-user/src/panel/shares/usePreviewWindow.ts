/*
 * Asks the service for the address of a site or a file and hands the pending answer to
 * openSiteInWindow. Meanwhile its state tells the caller which target is opening and how the last
 * attempt failed.
 */
import type { OpenFileRequest, OpenSiteRequest } from '@qd/contracts/preview.ts';
import { useCallback, useState } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { openSiteInWindow } from '../preview/frame/index.ts';

type PreviewTarget = ({ port?: undefined } & OpenFileRequest) | OpenSiteRequest;

/** Opens sites and files of a project in the browser. */
export function usePreviewWindow() {
  const { api, platform } = useAppServices();
  const [opening, setOpening] = useState<PreviewTarget>();
  const [error, setError] = useState<unknown>();

  const open = useCallback(
    async (target: PreviewTarget): Promise<void> => {
      setError(undefined);
      setOpening(target);
      const link =
        target.port === undefined
          ? api.call('preview.OpenFile', target)
          : api.call('preview.OpenSite', target);
      // Not awaited here, so openSiteInWindow runs in the same turn as the call to open. Browsers
      // that block pop-ups want a window opened while the click still counts.
      const address = link.then(({ url }) => url);
      const { openExternal, caps } = platform;
      try {
        await openSiteInWindow(address, { openExternal, isClient: caps.isClient });
      } catch (failure) {
        setError(failure);
      } finally {
        setOpening(undefined);
      }
    },
    [api, platform],
  );
  return { open, opening, error };
}
