import type { WindowState } from '@qd/core/ipc/records.ts';
import type { AppWindow } from '@qd/shell/window.ts';
import { requireWindow, TRAFFIC_LIGHTS } from '../window/window.ts';
import type { HandlersOf } from './handlersOf.ts';

export interface WindowHandlerOptions {
  mainWindow: () => AppWindow | null;
  platform?: NodeJS.Platform;
}

export function windowHandlers(options: WindowHandlerOptions): HandlersOf<'window'> {
  const mainWindow = () => requireWindow(options.mainWindow());

  return {
    'window:minimize': () => mainWindow().minimize(),
    'window:toggleMaximize'() {
      const window = mainWindow();
      if (window.state.maximized) window.unmaximize();
      else window.maximize();
    },
    'window:close': () => mainWindow().close(),
    'window:setFullScreen': ({ on }) => mainWindow().setFullScreen(on),
    'window:getState': () => windowState(mainWindow(), options.platform),
  };
}

/** What the interface needs to know of its window. */
export function windowState({ state }: AppWindow, platform = process.platform): WindowState {
  const { focused, maximized, fullScreen } = state;
  const hasButtons = platform === 'darwin' && !fullScreen;
  return {
    focused,
    maximized,
    fullscreen: fullScreen,
    trafficLights: hasButtons ? TRAFFIC_LIGHTS : null,
  };
}
