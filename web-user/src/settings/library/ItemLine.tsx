import type { ReactNode } from 'react';
import { AnyText, Icon, type IconName } from '#kit/ui/index.ts';
import './library.css';

export interface ItemLineProps {
  icon: IconName;
  name: string;
  children: ReactNode;
}

/** One item in a dialog, and what there is to say of it. */
export function ItemLine({ icon, name, children }: ItemLineProps) {
  return (
    <li className="lb-line">
      <Icon name={icon} />
      <span>
        <b>
          <AnyText>{name}</AnyText>
        </b>
        <small>{children}</small>
      </span>
    </li>
  );
}
