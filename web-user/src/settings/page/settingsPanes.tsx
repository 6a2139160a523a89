import type { SettingsPane } from '@qd/core/registry/entries.ts';
import type { Registries } from '@qd/core/registry/index.ts';
import type { TextPair } from '@qd/core/text.ts';
import { joinUndos } from '@qd/core/undos.ts';
import type { ReactNode } from 'react';
import { latePart } from '#app/late-parts/index.ts';
import { SettingsBridge } from '#app/settings-bridge/index.ts';
import { translate } from '#kit/text/language.ts';
import { paneNames } from './paneNames.ts';

interface PaneRow extends Omit<SettingsPane<ReactNode>, 'label'> {
  label: TextPair;
}

const AccountPane = latePart(
  async () => (await import('../account-pane/index.ts')).LinkedAccountPane,
);
const AppearancePane = latePart(
  async () => (await import('../panes/AppearancePane.tsx')).AppearancePane,
);
const UsagePane = latePart(async () => (await import('#account/usage/index.ts')).UsagePane);
const SecurityPane = latePart(async () => (await import('../panes/SecurityPane.tsx')).SecurityPane);
const ConnectorsPane = latePart(
  async () => (await import('../connectors/index.ts')).ConnectorsPane,
);
const GeneralPane = latePart(async () => (await import('../panes/GeneralPane.tsx')).GeneralPane);
const InboxPane = latePart(
  async () => (await import('../notifications/inbox/InboxPane.tsx')).InboxPane,
);
const LibraryPane = latePart(async () => (await import('../library/index.ts')).LibraryPane);
const WorkspacePane = latePart(
  async () => (await import('../panes/WorkspacePane.tsx')).WorkspacePane,
);
const SecretsPane = latePart(async () => (await import('../secrets/index.ts')).SecretsPane);
const ProjectsPane = latePart(async () => (await import('../panes/ProjectsPane.tsx')).ProjectsPane);
const ArchivedChatsPane = latePart(
  async () => (await import('../panes/ArchivedChatsPane.tsx')).ArchivedChatsPane,
);

/**
 * The panes of this area, each loaded when it is first opened and drawn in a `SettingsBridge`. Names
 * are in `paneNames.ts`, icons and descriptions in `paneFaces.ts`.
 */
const SETTINGS_PANES: readonly PaneRow[] = [
  {
    id: 'account',
    order: 10,
    group: 'personal',
    label: paneNames.account,
    view: ({ anchor }) => <AccountPane anchor={anchor} />,
  },
  {
    id: 'general',
    order: 20,
    group: 'personal',
    label: paneNames.general,
    view: ({ anchor }) => <GeneralPane anchor={anchor} />,
  },
  {
    id: 'inbox',
    order: 30,
    group: 'personal',
    label: paneNames.inbox,
    view: () => <InboxPane />,
  },
  {
    id: 'appearance',
    order: 40,
    group: 'personal',
    label: paneNames.appearance,
    view: () => <AppearancePane />,
  },
  {
    id: 'usage',
    order: 60,
    group: 'personal',
    label: paneNames.usage,
    view: () => <UsagePane />,
  },
  {
    id: 'security',
    order: 70,
    group: 'personal',
    label: paneNames.security,
    view: () => <SecurityPane />,
  },
  {
    id: 'connectors',
    order: 110,
    group: 'integrations',
    label: paneNames.connectors,
    view: ({ anchor }) => <ConnectorsPane focus={anchor} />,
  },
  {
    id: 'library',
    order: 120,
    group: 'integrations',
    label: paneNames.library,
    view: ({ anchor }) => <LibraryPane device={anchor} />,
  },
  {
    id: 'workspace',
    order: 210,
    group: 'workspace',
    label: paneNames.workspace,
    view: () => <WorkspacePane />,
  },
  {
    id: 'wsvars',
    order: 220,
    group: 'workspace',
    label: paneNames.wsvars,
    view: ({ anchor }) => <SecretsPane projectId={anchor} />,
  },
  {
    id: 'projects',
    order: 230,
    group: 'workspace',
    label: paneNames.projects,
    view: () => <ProjectsPane />,
  },
  {
    id: 'archived',
    order: 250,
    group: 'workspace',
    label: paneNames.archived,
    view: () => <ArchivedChatsPane />,
  },
];

/** Returns the removal of the panes. */
export function registerSettingsPanes({
  settingsPanes,
}: Pick<Registries<ReactNode>, 'settingsPanes'>): () => void {
  return joinUndos(
    SETTINGS_PANES.map(({ label, view, ...pane }) =>
      settingsPanes.register({
        ...pane,
        view: (props) => <SettingsBridge>{view(props)}</SettingsBridge>,
        get label() {
          return translate(label);
        },
      }),
    ),
  );
}
