/*
 * Passes one AppServices object down the React tree by context, with null as the default that
 * tells a reader no provider stands above it.
 */
import { createContext, use, type ReactNode } from 'react';
import type { AppServices } from './appServices.ts';

const AppServicesContext = createContext<AppServices | null>(null);

export interface AppServicesProviderProps {
  value: AppServices;
  children: ReactNode;
}

export function AppServicesProvider({ value, children }: AppServicesProviderProps) {
  return <AppServicesContext value={value}>{children}</AppServicesContext>;
}

export function useAppServices(): AppServices {
  const app = use(AppServicesContext);
  // By its type the provider never passes null, so null here means there is none above.
  if (!app) throw new Error('useAppServices 必须在 <AppServicesProvider> 里使用');
  return app;
}

/** For parts that also work without the app. */
export function useOptionalAppServices(): AppServices | null {
  return use(AppServicesContext);
}
