import type { OpenFileRequest, OpenSiteRequest, PreviewLink } from '@qd/contracts/preview.ts';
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
      const operation = target.port !== undefined ? 'preview.OpenSite' : 'preview.OpenFile';
      const address = api.call<PreviewLink>(operation, { ...target }).then(({ url }) => url);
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
