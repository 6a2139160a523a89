import type { Registries } from '@qd/core/registry/index.ts';
import { joinUndos } from '@qd/core/undos.ts';
import { type ReactNode } from 'react';
import { latePart } from '#app/late-parts/index.ts';
import { ToastProvider } from '#kit/ui/index.ts';

const LocalSessionsSection = latePart(
  async () => (await import('./local/LocalSessionsSection.tsx')).LocalSessionsSection,
);
const ProjectDiscoverySection = latePart(
  async () => (await import('../project-discovery/index.ts')).ProjectDiscoverySection,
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
