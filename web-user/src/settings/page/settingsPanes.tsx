import type { SettingsPane } from '@qd/core/registry/entries.ts';
import type { Registries } from '@qd/core/registry/index.ts';
import type { TextPair } from '@qd/core/text.ts';
import { joinUndos } from '@qd/core/undos.ts';
import { lazy, type ReactNode } from 'react';
import { SettingsBridge } from '#app/settings-bridge/index.ts';
import { translate } from '#kit/text/language.ts';
import { paneNames } from './paneNames.ts';

interface PaneRow extends Omit<SettingsPane<ReactNode>, 'label'> {
  label: TextPair;
}

const AccountPane = lazy(() =>
  import('../account-pane/index.ts').then((module) => ({ default: module.LinkedAccountPane })),
);
const AppearancePane = lazy(() =>
  import('../panes/AppearancePane.tsx').then((module) => ({ default: module.AppearancePane })),
);
const UsagePane = lazy(() =>
  import('#account/usage/index.ts').then((module) => ({ default: module.UsagePane })),
);
const SecurityPane = lazy(() =>
  import('../panes/SecurityPane.tsx').then((module) => ({ default: module.SecurityPane })),
);
const ConnectorsPane = lazy(() =>
  import('../connectors/index.ts').then((module) => ({ default: module.ConnectorsPane })),
);
const GeneralPane = lazy(() =>
  import('../panes/GeneralPane.tsx').then((module) => ({ default: module.GeneralPane })),
);
const InboxPane = lazy(() =>
  import('../notifications/inbox/InboxPane.tsx').then((module) => ({ default: module.InboxPane })),
);
const LibraryPane = lazy(() =>
  import('../library/index.ts').then((module) => ({ default: module.LibraryPane })),
);
const WorkspacePane = lazy(() =>
  import('../panes/WorkspacePane.tsx').then((module) => ({ default: module.WorkspacePane })),
);
const SecretsPane = lazy(() =>
  import('../secrets/index.ts').then((module) => ({ default: module.SecretsPane })),
);
const ProjectsPane = lazy(() =>
  import('../panes/ProjectsPane.tsx').then((module) => ({ default: module.ProjectsPane })),
);
const ArchivedChatsPane = lazy(() =>
  import('../panes/ArchivedChatsPane.tsx').then((module) => ({
    default: module.ArchivedChatsPane,
  })),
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
    view: () => <SecretsPane />,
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
