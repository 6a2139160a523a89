import { classNames } from './classNames.ts';
import './Avatar.css';

export interface AvatarProps {
  /** Stands for a person without a picture. */
  initial: string;
  /** `large` beside facts about the person. */
  size?: 'small' | 'large';
}

/** Says nothing by itself: the name stands beside it. */
export function Avatar({ initial, size = 'small' }: AvatarProps) {
  return (
    <span className={classNames('qd-avatar', size === 'large' && 'qd-avatar--large')} aria-hidden>
      {initial}
    </span>
  );
}
