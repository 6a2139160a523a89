import mark from '../../../../../config/brands/tolvenar/assets/mark.svg?inline';

export interface BrandMarkProps {
  /** In pixels. */
  size: number;
  /** What it says where no words beside it name the product. */
  alt?: string;
}

/** The product's mark, in its own colours. */
export function BrandMark({ size, alt = '' }: BrandMarkProps) {
  return <img src={mark} width={size} height={size} alt={alt} />;
}
