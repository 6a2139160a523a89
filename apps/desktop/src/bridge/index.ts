import type { ShellBridge } from '@qd/shell/bridge.ts';
import { createDesktopBridge } from './desktop-bridge.ts';

declare const shellBridge: ShellBridge;

shellBridge.expose('qdDesktop', createDesktopBridge(shellBridge));
