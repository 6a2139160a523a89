import { useT } from '#kit/text/useT.ts';
import { Icon } from '#kit/ui/index.ts';
import { localPreviewUrl, previewAddressLabel } from '../preview/model/previewAddress.ts';
import { previewTexts } from '../preview/model/previewTexts.ts';
import { useOpenPreview, type SitePreview } from './previewOpener.ts';

export interface SitePreviewLinkProps extends SitePreview {
  /** What the link says. By default the address on this computer. */
  addr?: string;
}

/** A web app that the agent serves, named within a text. */
export function SitePreviewLink({ addr, ...site }: SitePreviewLinkProps) {
  const t = useT();
  const open = useOpenPreview();
  const url = localPreviewUrl(site.port, site.path);
  const label = addr ?? previewAddressLabel(url);
  if (!open) return <span>{label}</span>;

  return (
    <a
      className="lr ar-fl pvw-ln"
      href={url}
      data-tip={t(previewTexts.siteTip, { addr: label })}
      onClick={(event) => {
        event.preventDefault();
        open(site, event.metaKey || event.ctrlKey);
      }}
    >
      <Icon name="globe" size={13} className="lr-i" />
      <span>{label}</span>
    </a>
  );
}
