import { createContext } from 'react';

/** What a menu tells the submenus in it, of which one at most is open. */
export interface MenuLevelValue {
  /** They open in place, below their entries. */
  sheet: boolean;
  openSubmenu: string | null;
  setOpenSubmenu: (id: string | null) => void;
}

export const MenuLevel = createContext<MenuLevelValue>({
  sheet: false,
  openSubmenu: null,
  setOpenSubmenu: () => undefined,
});
