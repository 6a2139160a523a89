import type { Registries } from '@qd/core/registry/index.ts';
import { joinUndos } from '@qd/core/undos.ts';
import { lazy, type ReactNode } from 'react';
import { ToastProvider } from '#kit/ui/index.ts';

const LocalSessionsSection = lazy(() =>
  import('./local/LocalSessionsSection.tsx').then((module) => ({
    default: module.LocalSessionsSection,
  })),
);
const ProjectDiscoverySection = lazy(() =>
  import('../project-discovery/index.ts').then((module) => ({
    default: module.ProjectDiscoverySection,
  })),
);

/** Adds to the settings what can be brought in from computers. Returns the removal. */
export function registerLocalImport({
  settingsSections,
}: Pick<Registries<ReactNode>, 'settingsSections'>): () => void {
  return joinUndos([
    settingsSections.register({
      id: 'localimport.sessions',
      paneId: 'imports',
      placement: 'bottom',
      when: ({ isClient, canRunLocal }) => isClient && canRunLocal,
      view: () => (
        <ToastProvider>
          <LocalSessionsSection />
        </ToastProvider>
      ),
    }),
    settingsSections.register({
      id: 'localimport.discoverProjects',
      paneId: 'projects',
      placement: 'bottom',
      view: () => (
        <ToastProvider>
          <ProjectDiscoverySection />
        </ToastProvider>
      ),
    }),
  ]);
}
