import { createContext, useContext, type MouseEvent } from 'react';
import { noticeFromError, usePushNotice } from '#app/notices/index.ts';
import { uiErrorText } from '#app/services/errorText.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon } from '#kit/ui/index.ts';
import { localPreviewUrl, previewAddressLabel } from '../preview/model/previewAddress.ts';
import { previewTexts } from '../preview/model/previewTexts.ts';

export interface SitePreview {
  port: number;
  /** Empty for the site's first page. */
  path: string;
  /** Absent for a site of the session's own project. */
  projectId?: string;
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

export interface SitePreviewLinkProps extends SitePreview {
  /** What the link says. By default the address on this computer. */
  addr?: string;
}

/** A web app that the agent serves, named within a text. */
export function SitePreviewLink({ addr, ...site }: SitePreviewLinkProps) {
  const t = useT();
  const pushNotice = usePushNotice();
  const opener = useContext(PreviewOpenContext);
  const url = localPreviewUrl(site.port, site.path);
  const target = previewAddressLabel(url);
  const label = addr ?? target;
  if (!opener) return <span>{label}</span>;

  const { open, scope } = opener;
  function handleClick(event: MouseEvent) {
    event.preventDefault();
    const external = event.metaKey || event.ctrlKey;
    const run = () => open(site, { external });
    run().catch((error: unknown) => {
      const notice = noticeFromError('preview', error, uiErrorText(error));
      pushNotice(scope, { ...notice, target }, { retry: run });
    });
  }

  return (
    <a
      className="lr ar-fl pvw-ln"
      href={url}
      data-tip={t(previewTexts.siteTip, { addr: label })}
      onClick={handleClick}
    >
      <Icon name="globe" size={13} className="lr-i" />
      <span>{label}</span>
    </a>
  );
}
