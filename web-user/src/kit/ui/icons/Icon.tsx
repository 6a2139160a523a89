import type { SVGProps } from 'react';
import { classNames } from '../classNames.ts';
import './Icon.css';
import { ICONS, type IconEntry, type IconName } from './icons.ts';

export interface IconProps extends Omit<SVGProps<SVGSVGElement>, 'name' | 'ref'> {
  name: IconName;
  /** In pixels: 16 in buttons and rows, 18 in the rail, 12 to 15 in small places, 22 when alone. */
  size?: number;
}

/** A named icon in the colour of the text around it. The control that holds it carries the label. */
export function Icon({ name, size = 16, className, ...rest }: IconProps) {
  const entry: IconEntry = ICONS[name];
  const { icon: Drawing, filled, strokeWidth, turns } = 'icon' in entry ? entry : { icon: entry };

  return (
    <Drawing
      size={size}
      strokeWidth={strokeWidth ?? strokeWidthAt(size)}
      fill={filled ? 'currentColor' : 'none'}
      className={classNames(turns && 'qd-turning', className)}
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
