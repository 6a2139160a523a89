import type { TextPair } from '@qd/core/text.ts';
import type { MenuItem, StandardItem } from '@qd/shell/menu.ts';
import { tr } from '../i18n.ts';

export interface MenuOptions {
  appName: string;
  packaged: boolean;
  devTools: boolean;
  platform?: NodeJS.Platform;
}

const VIEW: TextPair = { zh: '视图', en: 'View' };

/** The application menu. The page has its own shortcuts, so these items are all the system's. */
export function menuTemplate(options: MenuOptions): MenuItem[] {
  const { appName, packaged, devTools, platform = process.platform } = options;
  const appMenu: MenuItem = {
    type: 'menu',
    label: appName,
    items: [
      standard('about'),
      separator,
      standard('hide'),
      standard('hideOthers'),
      standard('showAll'),
      separator,
      standard('quit'),
    ],
  };
  const developerItems = [
    ...(packaged ? [] : [standard('reload')]),
    ...(devTools ? [standard('toggleDevTools')] : []),
  ];

  return [
    platform === 'darwin' ? appMenu : standard('fileMenu'),
    standard('editMenu'),
    {
      type: 'menu',
      label: tr(VIEW),
      items: [
        ...developerItems,
        ...(developerItems.length > 0 ? [separator] : []),
        standard('toggleFullScreen'),
      ],
    },
    standard('windowMenu'),
  ];
}

const separator: MenuItem = { type: 'separator' };

function standard(role: StandardItem): MenuItem {
  return { type: 'standard', role };
}
