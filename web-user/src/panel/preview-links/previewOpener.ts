import { createContext, use, useMemo } from 'react';
import { noticeFromError, usePushNotice } from '#app/notices/index.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import {
  localPreviewUrl,
  parseLocalPreviewAddress,
  previewAddressLabel,
} from '../preview/model/previewAddress.ts';
import { parsePreviewLink } from './previewLink.ts';

export interface SitePreview {
  port: number;
  /** Empty for the site's first page. */
  path: string;
  /** Absent for a site of the session's own project. */
  projectId?: string;
  title?: string;
}

export interface PreviewOpener {
  /** `external`: in the browser instead of the app. */
  open: (site: SitePreview, options: { external: boolean }) => Promise<void>;
  /** The page whose notices tell of failures. */
  scope: string;
}

const PreviewOpenContext = createContext<PreviewOpener | undefined>(undefined);

/** Lets the links below it open previews. Without it they are plain text. */
export const PreviewOpenProvider = PreviewOpenContext.Provider;

export type OpenPreview = (site: SitePreview, external: boolean) => void;

/** Opens previews from here, if that is possible. The page tells when one fails. */
export function useOpenPreview(): OpenPreview | undefined {
  const opener = use(PreviewOpenContext);
  const pushNotice = usePushNotice();
  return useMemo(
    () =>
      opener &&
      ((site, external) => {
        const run = () => opener.open(site, { external });
        run().catch((error: unknown) => {
          const target = previewAddressLabel(localPreviewUrl(site.port, site.path));
          const notice = noticeFromError('preview', error, uiErrorText(error));
          pushNotice(opener.scope, { ...notice, target }, { retry: run });
        });
      }),
    [opener, pushNotice],
  );
}

/** Takes over a link that leads to a preview. True means that it did. */
export type PreviewClickHandler = (url: string, external: boolean) => boolean;

/** For links to the previews of projects. */
export function usePreviewLinkClick(): PreviewClickHandler {
  return useClick(parsePreviewLink);
}

/** For addresses such as `localhost:3000`, which mean the machine that the agent works on. */
export function useLocalAddressClick(): PreviewClickHandler {
  return useClick(parseLocalPreviewAddress);
}

function useClick(parse: (url: string) => SitePreview | null | undefined): PreviewClickHandler {
  const open = useOpenPreview();
  return useMemo(
    () => (url, external) => {
      const site = open && parse(url);
      if (site) open(site, external);
      return Boolean(site);
    },
    [open, parse],
  );
}
