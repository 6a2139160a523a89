import type { SVGProps } from 'react';
import { ICONS, type IconName } from './icons.ts';

export interface IconProps extends Omit<SVGProps<SVGSVGElement>, 'name' | 'ref'> {
  name: IconName;
  /** In pixels: 16 in buttons and rows, 18 in the rail, 12 to 15 in small places, 22 when alone. */
  size?: number;
}

/** A named icon in the colour of the text around it. The control that holds it carries the label. */
export function Icon({ name, size = 16, ...rest }: IconProps) {
  const entry = ICONS[name];
  const {
    icon: Drawing,
    filled,
    strokeWidth,
  } = 'icon' in entry ? { filled: false, strokeWidth: undefined, ...entry } : { icon: entry };

  return (
    <Drawing
      size={size}
      strokeWidth={strokeWidth ?? strokeWidthAt(size)}
      fill={filled ? 'currentColor' : 'none'}
      aria-hidden
      focusable={false}
      {...rest}
    />
  );
}

/** The line gets thinner as the icon grows, so that all sizes look equally heavy. */
function strokeWidthAt(size: number): number {
  if (size <= 13) return 2;
  if (size <= 15) return 1.85;
  if (size <= 17) return 1.75;
  if (size <= 20) return 1.6;
  return 1.5;
}
