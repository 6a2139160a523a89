export type MenuItem =
  | { type: 'separator' }
  | { type: 'item'; label: string; click: () => void }
  /** An item or a whole menu that the system names and carries out itself. */
  | { type: 'standard'; role: StandardItem }
  | { type: 'menu'; label: string; items: readonly MenuItem[] };

export type StandardItem =
  | 'about'
  | 'hide'
  | 'hideOthers'
  | 'showAll'
  | 'quit'
  | 'reload'
  | 'toggleDevTools'
  | 'toggleFullScreen'
  | 'fileMenu'
  | 'editMenu'
  | 'windowMenu';
