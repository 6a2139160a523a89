import { Icon } from '../icons/Icon.tsx';
import type { IconName } from '../icons/icons.ts';
import './DialogPoints.css';

export interface DialogPoint {
  icon: IconName;
  title?: string;
  text: string;
}

/** What a user should know before they agree, point by point. */
export function DialogPoints({ points }: { points: readonly DialogPoint[] }) {
  return (
    <ul className="qd-points">
      {points.map(({ icon, title, text }) => (
        <li key={text}>
          <Icon name={icon} />
          <span>
            {title && <b>{title}</b>}
            {text}
          </span>
        </li>
      ))}
    </ul>
  );
}
