/*
 * Shows one picture in a dialog, with its name beneath and a button that closes it.
 */
import { commonWords } from '#kit/text/commonWords.ts';
import { useT } from '#kit/text/useT.ts';
import { Dialog, IconButton } from '#kit/ui/index.ts';
import './sent.css';
import { sentTexts as texts } from './sentTexts.ts';

export interface ImageLightboxProps {
  url: string;
  /**
   * When it is missing or empty, the caption is left out, the general word for an image becomes
   * the alt text, and the space that the title's pattern leaves at its end is trimmed.
   */
  name?: string;
  onClose: () => void;
}

/** A picture by itself, as large as the window lets it be. */
export function ImageLightbox({ url, name = '', onClose }: ImageLightboxProps) {
  const t = useT();
  return (
    <Dialog className="lbx" title={t(texts.imagePreview, { name }).trim()} onClose={onClose}>
      <img src={url} alt={name || t(commonWords.image)} />
      {name && <p className="cut">{name}</p>}
      <IconButton
        className="sheet-x"
        icon="close"
        label={t(texts.closePreview)}
        data-tip={t(commonWords.close)}
        onClick={onClose}
      />
    </Dialog>
  );
}
