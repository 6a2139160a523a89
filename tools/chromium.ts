import { findBrowser } from '@qd/shell/browser/engine/findBrowser.ts';

/** Starts the browser that the app itself runs on. */
export const chromiumOptions = { executablePath: findBrowser() };
