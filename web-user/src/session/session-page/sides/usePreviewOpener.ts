import type { Session } from '@qd/contracts/session.ts';
import { useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useThisDeviceId } from '#app/platformHooks.ts';
import { rightPanelTexts } from '#app/sessions/index.ts';
import { useShowToast } from '#app/shell/index.ts';
import { translate } from '#kit/text/language.ts';
import { useLatest } from '#kit/ui/index.ts';
import { openSiteInWindow } from '#panel/preview/frame/index.ts';
import { localPreviewUrl, previewRunSite, previewStore } from '#panel/preview/model/index.ts';
import type { PreviewOpener } from '#panel/preview-links/index.ts';

/**
 * Opens what the agent serves: in the panel where that can show it, else in a browser that reaches the
 * development server.
 */
export function usePreviewOpener(
  session: Session | undefined,
  showPreview: (() => void) | undefined,
): PreviewOpener | undefined {
  const { api, platform } = useAppServices();
  const thisDevice = useThisDeviceId();
  const showToast = useShowToast();
  const latest = useLatest({ session, showPreview, thisDevice });
  const scope = session?.session_id;

  return useMemo(() => {
    if (scope === undefined) return undefined;

    /** Through an address of the service, which any browser can open. */
    function openSite(projectId: string, port: number, path: string): Promise<void> {
      const request = { project_id: projectId, port, ...(path && { path }) };
      const address = api.call('preview.OpenSite', request).then(({ url }) => url);
      const { openExternal, caps } = platform;
      return openSiteInWindow(address, { openExternal, isClient: caps.isClient });
    }

    return {
      scope,
      async open({ port, path, projectId: givenId, title }, options) {
        const { session: current, ...page } = latest.current;
        if (!current) return;
        const projectId = givenId ?? current.project_id;
        const external = options.external || !page.showPreview;
        if (projectId === current.project_id) {
          const site = previewRunSite(current, page.thisDevice);
          if (site === 'server') {
            showToast(translate(rightPanelTexts.serverNoPreview));
            return;
          }
          if (site === 'device' || site === 'local-run' || (site === 'here' && external)) {
            platform.openExternal(localPreviewUrl(port, path));
            return;
          }
        }
        if (external || projectId !== current.project_id || current.standalone) {
          if (projectId) await openSite(projectId, port, path);
          return;
        }
        previewStore.open(current.session_id, localPreviewUrl(port, path), title);
        page.showPreview?.();
      },
    };
  }, [scope, api, platform, showToast, latest]);
}
