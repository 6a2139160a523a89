import { createContext, use, type ReactNode } from 'react';
import { createServices } from './createServices.ts';
import type { Services } from './services.ts';

const ServicesContext = createContext<Services | undefined>(undefined);

let defaultServices: Services | undefined;

function pageServices(): Services {
  defaultServices ??= createServices();
  return defaultServices;
}

export interface ServicesProviderProps {
  /** By default the services of the page's own origin. */
  services?: Services;
  children: ReactNode;
}

export function ServicesProvider({ services, children }: ServicesProviderProps) {
  return <ServicesContext value={services ?? pageServices()}>{children}</ServicesContext>;
}

export function useServices(): Services {
  const services = use(ServicesContext);
  if (!services) throw new Error('缺少 ServicesProvider');
  return services;
}
