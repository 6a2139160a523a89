import { useRef, useState, type ReactNode } from 'react';
import { Link, NavLink } from 'react-router';
import type { HasPage } from '../features/findPage.ts';
import { inertProps } from '#app/frame/index.ts';
import { useShortcutLabel } from '#app/shortcuts/index.ts';
import { BRAND_TEXT } from '#kit/text/brand.ts';
import { useT } from '#kit/text/useT.ts';
import { BrandGlyph, classNames, Icon, IconButton } from '#kit/ui/index.ts';
import { NewChatLink } from './NewChatLink.tsx';
import { SHELL_NAV_TEXT, SIDE_ENTRIES } from './shellNav.ts';
import { useModalDrawer } from './useModalDrawer.ts';
import type { SideDrawer } from './useSideDrawer.ts';

export interface NarrowFrameProps {
  hasPage: HasPage;
  drawer: SideDrawer;
  className?: string;
  children: ReactNode;
}

/**
 * The shell of narrow windows, where the sidebar lies over the page when it is wanted. It also serves
 * where a page can't tell how wide it is: with room for both, they stand side by side.
 */
export function NarrowFrame({ hasPage, drawer, className, children }: NarrowFrameProps) {
  const t = useT();
  const side = useRef<HTMLElement>(null);
  const [isHidden, setIsHidden] = useState(false);
  useModalDrawer(side, drawer.isOpen, drawer.close);

  return (
    <div
      className={classNames('app', isHidden && 'sb-off', drawer.isOpen && 'drawer-open', className)}
    >
      <nav ref={side} className="nr-side" aria-label={t(SHELL_NAV_TEXT.sidebar)}>
        <header className="nr-hd">
          <Link to="/" aria-label={t(SHELL_NAV_TEXT.home, { brand: BRAND_TEXT.title })}>
            <BrandGlyph size={26} />
          </Link>
          <span className="sp" />
          <SidebarButton
            text="collapse"
            onClick={() => (drawer.isOpen ? drawer.close() : setIsHidden(true))}
          />
        </header>
        <nav className="nr-links" aria-label={t(SHELL_NAV_TEXT.entries)}>
          {SIDE_ENTRIES.filter(({ to }) => hasPage(to)).map(({ id, icon, to }) => (
            <NavLink key={id} to={to}>
              <Icon name={icon} />
              {t(SHELL_NAV_TEXT[id])}
            </NavLink>
          ))}
        </nav>
      </nav>
      <div className="nr-scrim" onClick={drawer.close} />
      <div className="nr-bar" {...inertProps(!isHidden)}>
        <SidebarButton text="expand" onClick={() => setIsHidden(false)} />
        {hasPage('/') && <NewChatLink />}
      </div>
      <main className="nr-main" {...inertProps(drawer.isOpen)}>
        {children}
      </main>
    </div>
  );
}

function SidebarButton({ text, onClick }: { text: 'collapse' | 'expand'; onClick: () => void }) {
  const t = useT();
  const label = t(SHELL_NAV_TEXT[text]);
  const tip = useShortcutLabel()(label, 'sidebar');
  return <IconButton icon="sidebar" label={label} data-tip={tip} onClick={onClick} />;
}
