import { createFakeShell } from '@qd/shell/testing/fakeShell.ts';
import { expect, it } from 'vitest';
import { windowHandlers, windowState } from './window.ts';

it('commands the main window while there is one', async () => {
  const shell = createFakeShell();
  await shell.app.whenReady();
  const window = shell.openWindow({ partition: 'persist:main', width: 1, height: 1 });
  const handlers = windowHandlers({ mainWindow: () => window });
  const toggle = async () => {
    await handlers['window:toggleMaximize'](undefined);
    return window.state.maximized;
  };
  expect(await toggle()).toBe(true);
  expect(await toggle()).toBe(false);

  await handlers['window:close'](undefined);
  await Promise.resolve();
  expect(window.destroyed).toBe(true);
  expect(() => handlers['window:minimize'](undefined)).toThrow('主窗口不存在');
});

it('tells the page where the window’s buttons lie over it', async () => {
  const shell = createFakeShell();
  await shell.app.whenReady();
  const window = shell.openWindow({ partition: 'persist:main', width: 1, height: 1 });
  const buttons = { x: 19, y: 16, width: 52, height: 14 };
  expect(windowState(window).trafficLights).toBeNull();
  window.hasInnerButtons = true;
  expect(windowState(window).trafficLights).toEqual(buttons);
  window.change({ fullScreen: true });
  expect(windowState(window)).toMatchObject({ fullscreen: true, trafficLights: null });
});
