import { lookUp } from '@qd/core/lookUp.ts';
import { classNames, Icon, LogoShape, PROVIDER_GLYPHS } from '#kit/ui/index.ts';

export interface ProviderGlyphProps {
  /** Of a provider of keys. Any other gets a key. */
  id?: string;
  /** In pixels. */
  size?: number;
  className?: string;
}

/** Stands before a model source. Its name is written beside it. */
export function ProviderGlyph({ id, size = 20, className }: ProviderGlyphProps) {
  const logo = lookUp(PROVIDER_GLYPHS, id);
  if (!logo) {
    const classes = classNames('sp-rowlogo', 'key', className);
    return <Icon name="key-solid" size={size} className={classes} data-logo="key" />;
  }
  return (
    <LogoShape
      logo={logo}
      size={size}
      className={classNames('sp-rowlogo', className)}
      data-logo={id}
    />
  );
}
