/*
 * Turns the preview links in a text into a list of cards. Each card names its site and address and
 * passes the link to the opener from the surrounding context, whose second argument chooses the
 * browser over the app. A held Meta or Ctrl key makes the first button choose the browser as well.
 */
import { useMemo } from 'react';
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { AnyText, Button, Icon, IconButton } from '#kit/ui/index.ts';
import { localPreviewUrl, previewAddressLabel } from '../preview/model/previewAddress.ts';
import { previewTexts } from '../preview/model/previewTexts.ts';
import { findPreviewLinks, type PreviewLinkTarget } from './previewLink.ts';
import './previewLinkCards.css';
import { useOpenPreview } from './previewOpener.ts';

/** The sites that a finished text links to, to be looked at from below it. */
export function PreviewLinkCards({ text }: { text: string }) {
  const links = useMemo(() => findPreviewLinks(text), [text]);
  // The path is not part of the key, so this relies on findPreviewLinks giving each pair of
  // project and port at most once.
  return links.map((link) => <PreviewLinkCard key={`${link.projectId}:${link.port}`} {...link} />);
}

function PreviewLinkCard(site: PreviewLinkTarget) {
  const t = useT();
  const open = useOpenPreview();
  // Where no opener is provided, a card would have buttons that do nothing, so none is shown.
  if (!open) return null;

  const { port, path, title } = site;
  return (
    <div className="pvw-card">
      <Icon name="globe" size={16} />
      <span className="cut">
        <b>
          <AnyText>{title ?? t(previewTexts.portTitle, { port })}</AnyText>
        </b>
        <small>{previewAddressLabel(localPreviewUrl(port, path))}</small>
      </span>
      <Button size="sm" onClick={(event) => open(site, event.metaKey || event.ctrlKey)}>
        <Icon name="play-line" size={14} />
        {t(previewTexts.preview)}
      </Button>
      <IconButton
        size="sm"
        icon="external"
        label={t(commonWords.openInBrowser)}
        onClick={() => open(site, true)}
      />
    </div>
  );
}
