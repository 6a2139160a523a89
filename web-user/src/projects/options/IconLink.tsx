import { Link } from 'react-router';
import { useShellActions } from '#app/shell/index.ts';
import { Icon, type IconName } from '#kit/ui/index.ts';

export interface IconLinkProps {
  /** A path of the interface. */
  to: string;
  icon: IconName;
  label: string;
  /** Other words than the label. */
  tip?: string;
}

/** A small button that leads to another page. It isn't drawn where there is no such page. */
export function IconLink({ to, icon, label, tip = label }: IconLinkProps) {
  const { hasPage } = useShellActions();
  if (!hasPage(to)) return null;
  return (
    <Link to={to} className="qd-ib qd-ib--sm" aria-label={label} data-tip={tip}>
      <Icon name={icon} />
    </Link>
  );
}
