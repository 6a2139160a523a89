import type { OpenSiteRequest } from '@qd/contracts/preview.ts';
import type { Session } from '@qd/contracts/session.ts';
import type { TextPair } from '@qd/core/text.ts';
import { useCallback, useMemo } from 'react';
import { useAppServices } from '#app/AppServicesProvider.tsx';
import { useThisDeviceId } from '#app/platformHooks.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { rightPanelTexts } from '#app/sessions/index.ts';
import { useShowToast } from '#app/shell/index.ts';
import { translate } from '#kit/text/language.ts';
import { useT } from '#kit/text/useT.ts';
import { useLatest } from '#kit/ui/index.ts';
import type { AskAgent } from '../../session-drawer/context.ts';
import {
  directLocalPreviewUrl,
  isLocalPreviewAddress,
  parseLocalPreviewAddress,
  previewRunSite,
  previewTexts,
  type PreviewRunSite,
} from '../model/index.ts';
import { openSiteInWindow } from './openSiteInWindow.ts';

/** `frame`: the address is for a frame of the panel. */
export type OpenSite = (port: number, path: string, frame: boolean) => Promise<string>;

/** How a stopped development server gets started again. */
export interface RestartHost {
  /** Absent for a server on this computer, whose ports nobody lists. */
  readonly listening?: (port: number) => Promise<boolean>;
  /** Asks the agent. `onSent` runs once the message is on its way. */
  readonly ask?: (port: number, addr: string, onSent: () => void) => void;
  /** Why the agent can't be asked now. */
  readonly why?: string;
}

/** How the previews of a session reach what it serves. */
export interface SiteAccess {
  /** Why none of its development servers can be shown. */
  readonly unavailable?: string;
  readonly openSite: OpenSite;
  readonly openInBrowser: (url: string) => void;
  /** The session's servers run on this computer. */
  readonly direct: boolean;
  readonly restart?: RestartHost;
}

const REASONS: Readonly<Partial<Record<PreviewRunSite, TextPair>>> = {
  standalone: rightPanelTexts.standaloneNoPreview,
  'local-run': rightPanelTexts.localNoPreview,
  device: rightPanelTexts.deviceNoPreview,
  server: rightPanelTexts.serverNoPreview,
};

export function useOpenSite(session: Session | undefined, ask: AskAgent): SiteAccess {
  const { api, platform } = useAppServices();
  const t = useT();
  const showToast = useLatest(useShowToast());
  const thisDevice = useThisDeviceId();
  const site = session ? previewRunSite(session, thisDevice) : 'cloud';
  const projectId = session?.project_id ?? '';
  const reason = REASONS[site];
  const unavailable = reason && t(reason);
  const canRestart = session !== undefined && unavailable === undefined;

  const ways = useMemo(() => {
    async function openSite(port: number, path: string, frame: boolean): Promise<string> {
      const request: OpenSiteRequest = {
        project_id: projectId,
        port,
        path,
        ...(frame && { frame }),
      };
      return (await api.call('preview.OpenSite', request)).url;
    }

    function openInBrowser(url: string): void {
      const { openExternal, caps } = platform;
      const local = isLocalPreviewAddress(url) ? parseLocalPreviewAddress(url) : null;
      if (!local) {
        openExternal(url);
        return;
      }
      // What runs on one of the user's computers may run on this one: its browser can try.
      if (reason && (site === 'server' || site === 'standalone')) {
        showToast.current(translate(reason));
        return;
      }
      if (site !== 'cloud') {
        openExternal(directLocalPreviewUrl(url) ?? url);
        return;
      }
      const address = openSite(local.port, local.path, false);
      openSiteInWindow(address, { openExternal, isClient: caps.isClient }).catch((error: unknown) =>
        showToast.current(translate(rightPanelTexts.openFailed, { error: uiErrorText(error) })),
      );
    }

    return { openSite, openInBrowser, direct: site === 'here' };
  }, [api, platform, showToast, site, reason, projectId]);

  const listening = useCallback(
    async (port: number): Promise<boolean> => {
      const request = { project_id: projectId };
      const { ports } = await api.call('preview.ListPorts', request);
      return ports.some((entry) => entry.port === port);
    },
    [api, projectId],
  );
  const restart = useMemo((): RestartHost | undefined => {
    if (!canRestart) return undefined;
    const { run, why } = ask;
    return {
      listening: site === 'here' ? undefined : listening,
      ask:
        run &&
        ((port, label, onSent) => {
          const [addr = label] = label.split(/[/?#]/, 1);
          run(translate(previewTexts.restartAsk, { addr, port }), onSent);
        }),
      why,
    };
  }, [ask, canRestart, site, listening]);

  return useMemo(() => ({ ...ways, unavailable, restart }), [ways, unavailable, restart]);
}
