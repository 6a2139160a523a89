/*
 * Connects folder sync to the app by registering bus handlers, slots and a settings pane. The
 * handler for conflicts is registered in any case, the rest only when the options ask for entries.
 * Components and dialogs are loaded by dynamic import, so registering doesn't pull in their code.
 * Each registration yields an undo, and the caller gets one function that joins them.
 */
import type { PlatformCaps } from '@qd/core/platform/platform.ts';
import type { Registries } from '@qd/core/registry/index.ts';
import { joinUndos } from '@qd/core/undos.ts';
import { Suspense, type ReactNode } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { latePart, loadCode, NothingMissing } from '#app/late-parts/index.ts';
import { SettingsBridge } from '#app/settings-bridge/index.ts';
import { translate } from '#kit/text/language.ts';

const SyncMark = latePart(
  async () => (await import('./state/SyncMark.tsx')).SyncMark,
  NothingMissing,
);
const ProjectSyncChip = latePart(
  async () => (await import('./state/ProjectSyncChip.tsx')).ProjectSyncChip,
  NothingMissing,
);
const SyncSettingsPane = latePart(
  async () => (await import('./options/SyncSettingsPane.tsx')).SyncSettingsPane,
);

export interface SyncOptions {
  /** The interface shows how folders are kept in step, and lets the user choose it. */
  entries: boolean;
}

/** Conflicts can always be resolved: a move of a chat may be refused for them. Returns the undo. */
export function registerSync(app: AppServices, { entries }: SyncOptions): () => void {
  // Without entries this list holds one undo; with them, five more follow: three slots, the
  // handler for a first sync and the pane.
  return joinUndos([
    app.bus.handle('sync.openConflicts', async ({ projectId }) => {
      // Both steps are awaited, so a failure to load the code or to open the dialog rejects the
      // handler's promise and isn't lost.
      const { openConflicts } = await loadCode(() => import('./conflicts/openConflicts.tsx'));
      await openConflicts(app, projectId);
    }),
    ...(entries ? registerEntries(app) : []),
  ]);
}

function registerEntries(app: AppServices): (() => void)[] {
  const { slots, settingsPanes } = app.registries;
  return [
    slots.register({
      id: 'sync.status',
      slot: 'composer.status',
      when: canSync,
      // The key makes a new chip for another project, so state such as a running request isn't
      // carried over. The boundary around it keeps the wait for its code inside this slot.
      render: ({ projectId }) => (
        <Suspense>
          <ProjectSyncChip key={projectId} projectId={projectId} />
        </Suspense>
      ),
    }),
    slots.register({
      id: 'sync.projectMark',
      slot: 'sidebar.projectSync',
      when: canSync,
      render: ({ projectId }) => (
        <Suspense>
          <SyncMark projectId={projectId} where="sidebar" />
        </Suspense>
      ),
    }),
    slots.register({
      id: 'sync.titleMark',
      slot: 'session.titleSync',
      when: canSync,
      render: ({ session: { project_id: projectId } }) => {
        // A chat may belong to no project, and then there is no folder whose state could be shown.
        if (!projectId) return null;
        return (
          <Suspense>
            <SyncMark projectId={projectId} where="title" />
          </Suspense>
        );
      },
    }),
    app.bus.handle('sync.startFirstSync', async ({ projectId }) => {
      const { runFirstSync } = await loadCode(() => import('./first-sync/runFirstSync.tsx'));
      await runFirstSync(app, projectId);
    }),
    registerPane({ settingsPanes }),
  ];
}

/**
 * Guards the three slots; the settings pane has a wider condition of its own.
 */
const canSync = (caps: PlatformCaps) => caps.canSync;

function registerPane({ settingsPanes }: Pick<Registries<ReactNode>, 'settingsPanes'>) {
  return settingsPanes.register({
    id: 'sync',
    order: 130,
    group: 'integrations',
    // Outside the client the pane shows even where canSync is false, as the settings can be
    // changed there too. In the client it needs canSync.
    when: (caps) => !caps.isClient || caps.canSync,
    // A getter translates at each read, so the label can follow a change of language; a plain
    // value would keep the one from registration.
    get label() {
      return translate({ zh: '同步', en: 'Sync' });
    },
    view: () => (
      <SettingsBridge>
        <SyncSettingsPane />
      </SettingsBridge>
    ),
  });
}
