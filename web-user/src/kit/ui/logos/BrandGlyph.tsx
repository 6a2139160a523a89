import glyph from '../../../../../config/brands/tolvenar/assets/glyph.svg?inline';
import './BrandGlyph.css';

/** The figure of the product's mark, without its tile and in the colour of the text around it. */
export function BrandGlyph({ size }: { size: number }) {
  return (
    <span
      className="qd-glyph"
      style={{ width: size, height: size, maskImage: `url("${glyph}")` }}
      aria-hidden
    />
  );
}
