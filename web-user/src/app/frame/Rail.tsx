import type { ReactNode } from 'react';
import { Link, useLocation } from 'react-router';
import { useT } from '#kit/text/useT.ts';
import { classNames, Icon, type IconName } from '#kit/ui/index.ts';
import { frameTexts } from './frameTexts.ts';

/** A way to one of the main pages. */
export interface NavItem {
  id: string;
  /** The path of the page. */
  to: string;
  label: string;
  icon: IconName;
  /** Stands in the group at the bottom. */
  bottom?: boolean;
  /** On which pages it is marked: by default its own and those below. */
  isActive?: (path: string) => boolean;
}

export interface RailProps {
  items: readonly NavItem[];
  /** Stands below everything else. */
  account: ReactNode;
}

export function Rail({ items, account }: RailProps) {
  const t = useT();
  return (
    <nav className="qd-rail" aria-label={t(frameTexts.features)} data-tip-fast="">
      <div className="qd-rail-top">
        <RailLinks items={items.filter(({ bottom }) => !bottom)} />
      </div>
      <div className="qd-rail-bottom">
        <RailLinks items={items.filter(({ bottom }) => bottom)} />
        {account}
      </div>
    </nav>
  );
}

function RailLinks({ items }: Pick<RailProps, 'items'>) {
  const { pathname } = useLocation();
  return items.map((item) => {
    const isActive = isNavItemActive(item, pathname);
    return (
      <Link
        key={item.id}
        to={item.to}
        className={classNames('qd-rail-it', 'tip-r', isActive && 'on')}
        aria-label={item.label}
        aria-current={isActive ? 'page' : undefined}
        data-tip={item.label}
      >
        <Icon name={item.icon} size={18} />
      </Link>
    );
  });
}

function isNavItemActive({ to, isActive }: NavItem, path: string): boolean {
  return isActive?.(path) ?? (path === to || path.startsWith(`${to}/`));
}
