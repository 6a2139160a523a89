import path from 'node:path';
import { type RemoteApp, startRemoteApp } from '../remote-app/start.ts';
import type { AppContext } from './main.ts';

export type ShellApp = RemoteApp<AppContext>;

export interface ShellAppOptions {
  userData: string;
  service?: string;
  /** In a real window instead of none. Also for all that leave it open when QD_VISIBLE is set. */
  isVisible?: boolean;
  env?: NodeJS.ProcessEnv;
}

export function startShellApp(options: ShellAppOptions): Promise<ShellApp> {
  const { userData, service = 'http://127.0.0.1:9', env } = options;
  const isVisible = options.isVisible ?? Boolean(process.env.QD_VISIBLE);
  return startRemoteApp({
    program: path.join(import.meta.dirname, 'main.ts'),
    args: [userData, service, isVisible ? 'visible' : 'headless'],
    env,
  });
}
