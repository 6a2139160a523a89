import { classNames } from '../classNames.ts';
import './Chevron.css';
import { Icon } from './Icon.tsx';

export interface ChevronProps {
  /** `right` for what opens below itself, `down` for what opens a menu. */
  dir?: 'right' | 'down';
  /** In pixels. */
  size?: number;
  open?: boolean;
}

export function Chevron({ dir = 'down', size = 13, open }: ChevronProps) {
  return (
    <Icon
      name={dir === 'right' ? 'chev-right' : 'chev-down'}
      size={size}
      className={classNames('qd-chev', dir === 'right' && 'qd-chev--r')}
      data-open={open}
    />
  );
}
