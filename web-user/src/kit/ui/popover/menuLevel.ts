import { createContext, type Dispatch, type SetStateAction } from 'react';

/** What a menu tells the submenus in it, of which one at most is open. */
export interface MenuLevelValue {
  /** They open in place, below their entries. */
  sheet: boolean;
  openSubmenu: string | null;
  setOpenSubmenu: Dispatch<SetStateAction<string | null>>;
}

export const MenuLevel = createContext<MenuLevelValue>({
  sheet: false,
  openSubmenu: null,
  setOpenSubmenu: () => undefined,
});
