import type { ComponentProps } from 'react';
import type { Logo } from './logo.ts';

export interface LogoShapeProps extends ComponentProps<'svg'> {
  logo: Logo;
  /** In pixels. */
  size?: number;
}

/** Draws a logo in the colour of the text around it. What it stands for is written beside it. */
export function LogoShape({ logo, size = 16, ...rest }: LogoShapeProps) {
  return (
    <svg
      viewBox="0 0 24 24"
      width={size}
      height={size}
      fill="currentColor"
      fillRule={logo.evenOdd ? 'evenodd' : undefined}
      aria-hidden
      focusable={false}
      {...rest}
    >
      {logo.paths.map((path) => (
        <path key={path} d={path} />
      ))}
    </svg>
  );
}
