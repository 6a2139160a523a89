import type { ComponentProps, ReactNode } from 'react';
import { classNames, Icon, type IconName } from '#kit/ui/index.ts';
import { Ring } from '../Ring.tsx';
import './notes.css';

export interface NoteProps extends Omit<ComponentProps<'div'>, 'children'> {
  icon: IconName | 'ring';
  /** `rn` for what concerns the run and its environment. */
  look?: 'rn' | 'info' | 'warning' | 'danger';
  children: ReactNode;
}

/** One quiet line about what happened around the agent's work. */
export function Note({ icon, look = 'info', className, children, ...rest }: NoteProps) {
  return (
    <div role="note" {...rest} className={classNames('note', `note--${look}`, className)}>
      {icon === 'ring' ? <Ring /> : <Icon name={icon} size={13} />}
      {children}
    </div>
  );
}

/** The row that a note fills. */
export function NoteLine({ children }: { children: ReactNode }) {
  return <div className="tl-line tl-note">{children}</div>;
}
