import type { WindowState } from '@qd/core/ipc/records.ts';
import type { AppWindow } from '@qd/shell/window.ts';
import { requireWindow, TRAFFIC_LIGHTS } from '../window/window.ts';
import type { HandlersOf } from './handlersOf.ts';

export interface WindowHandlerOptions {
  mainWindow: () => AppWindow | null;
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
    'window:getState': () => windowState(mainWindow()),
  };
}

/** What the interface needs to know of its window. */
export function windowState({ state, hasInnerButtons }: AppWindow): WindowState {
  const { focused, maximized, fullScreen } = state;
  return {
    focused,
    maximized,
    fullscreen: fullScreen,
    trafficLights: hasInnerButtons && !fullScreen ? TRAFFIC_LIGHTS : null,
  };
}
