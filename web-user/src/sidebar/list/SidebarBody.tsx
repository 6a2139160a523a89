/*
 * Lays out the sidebar: the ways to a new chat and to the search at the top, the scrolling list
 * below, and the menu, dialog and hover cards beside it. `useListContext` makes from the options
 * both the value that rows and heads share and the open menu and dialog. The value reaches
 * `Sidebar` through `ListContext`, so the list has to be drawn inside that provider.
 */
import { memo, useRef, type ReactNode, type RefObject } from 'react';
import { NavLink } from 'react-router';
import { sidebarTexts } from '#app/session-lists/index.ts';
import { useShownKeys, type ShortcutId } from '#app/shortcuts/index.ts';
import { useT } from '#kit/text/useT.ts';
import { Icon } from '#kit/ui/index.ts';
import { SessionHoverCards } from '../menus/index.ts';
import './sidebar.css';
import { ListContext } from './listContext.ts';
import { Sidebar, type SidebarProps } from './Sidebar.tsx';
import { useListContext, type ListOptions } from './useListContext.tsx';

export interface SidebarBodyProps extends ListOptions, SidebarProps {
  /**
   * Without it, the search button is left out.
   */
  search?: SearchOpener;
}

/** Opens the search for chats, which hangs from its button. */
export interface SearchOpener {
  isOpen: boolean;
  toggle: () => void;
  /**
   * Put on the search button as its ref, so that whoever owns the search can place it there.
   */
  anchor: RefObject<HTMLButtonElement | null>;
}

/** All of the sidebar: the ways to a new chat and to every other one. */
export const SidebarBody = memo(function SidebarBody(props: SidebarBodyProps) {
  // What only `Sidebar` needs is taken out here and passed on prop by prop. Since `Sidebar` is
  // memoized, opening a menu doesn't draw it again while these props stay the same.
  const { search, onAddProject, onNewProject, isCloudLocked, ...listOptions } = props;
  const t = useT();
  const { list, menu, dialog } = useListContext(listOptions);
  const rows = useRef<HTMLDivElement>(null);
  // The class `sb-scroll` is more than a style: `createOpenChatReveal` looks for it above a row to
  // find what to scroll, and does nothing without it.
  return (
    <ListContext value={list}>
      <div className="sb-body">
        <div className="sb-top">
          <NavLink to="/" end className="sb-way">
            <Icon name="edit" />
            <span>{t(sidebarTexts.untitled)}</span>
            <Keys of="newChat" />
          </NavLink>
          {search && (
            <button
              ref={search.anchor}
              type="button"
              className="sb-way"
              aria-haspopup="dialog"
              aria-expanded={search.isOpen}
              onClick={search.toggle}
            >
              <Icon name="search" />
              <span>{t(sidebarTexts.searchTitle)}</span>
              <Keys of="search" />
            </button>
          )}
        </div>
        <div ref={rows} className="sb-scroll">
          <Sidebar
            onAddProject={onAddProject}
            onNewProject={onNewProject}
            isCloudLocked={isCloudLocked}
          />
        </div>
        {menu}
        {dialog}
        <SessionHoverCards list={rows} isBlocked={menu !== null} />
      </div>
    </ListContext>
  );
});

function Keys({ of: id }: { of: ShortcutId }): ReactNode {
  const keys = useShownKeys(id);
  // Hidden from assistive technology, so that the keys don't become part of the name of the link
  // or button.
  return keys && <kbd aria-hidden>{keys}</kbd>;
}
