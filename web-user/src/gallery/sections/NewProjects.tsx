import type { ConnectorGrant } from '@qd/contracts/connector.ts';
import type { Platform } from '@qd/core/platform/platform.ts';
import { useState } from 'react';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { Button } from '#kit/ui/index.ts';
import {
  NewLocalProjectSheet,
  NewProjectSheet,
  type ProjectImportHost,
} from '#projects/create/index.ts';
import { fakePlatform } from '#testing/fakePlatform.ts';

const GRANT = { connector_ref: 'c1', type: 'github', account_login: 'lin-mei', status: 'active' };
const repo = (name: string) => ({ full_name: `lin-mei/${name}`, owner: 'lin-mei', name });

const localProjects = {
  pickFolder: async () => ({ token: 't', name: 'harvest-map', pathHash: '' }),
} as Partial<Platform['localProjects']> as NonNullable<Platform['localProjects']>;
const platform = fakePlatform({
  registeredDevice: { current: () => 'd1', onChange: () => () => undefined },
});

const FOLDER = 'A folder of this computer';
/** What the service answers for each sheet about the cloud. */
const SERVICES: Record<string, { grants?: ConnectorGrant[]; repos?: object }> = {
  Repositories: {
    grants: [GRANT],
    repos: { repos: ['tea-shop', 'tea-api'].map(repo), total: 95, next_cursor: '2' },
  },
  'Repositories that don’t load': { grants: [GRANT] },
  'Access to be renewed': { grants: [{ ...GRANT, status: 'needs_reauth' }] },
  'Service down': {},
};

/** The sheets that make projects. Nothing is ever created here. */
export default function NewProjects() {
  const [open, setOpen] = useState<string | null>(null);
  const onClose = () => setOpen(null);
  const { grants, repos } = SERVICES[open ?? ''] ?? {};
  const answers: Record<string, object | undefined> = {
    'connector.ListGrants': grants && { grants },
    'connector.ListGithubRepos': repos,
  };
  async function call(operation: string) {
    const answer = answers[operation];
    if (!answer) throw new Error('Down');
    return answer;
  }
  const host: ProjectImportHost = {
    workspaceId: 'w1',
    requireVm: () => true,
    onPlanRequired: () => undefined,
    guidanceOf: () => null,
    reloadProjects: async () => undefined,
    openProject: async () => undefined,
    onConnectGithub: onClose,
    toast: () => undefined,
    syncLocalCopy: async () => undefined,
  };
  return (
    <PlatformProvider platform={platform}>
      <AppServicesProvider value={{ platform, api: { call } } as unknown as AppServices}>
        <div className="gal-line">
          {[...Object.keys(SERVICES), FOLDER].map((name) => (
            <Button key={name} onClick={() => setOpen(name)}>
              {name}
            </Button>
          ))}
        </div>
        {open === FOLDER && (
          <NewLocalProjectSheet host={host} localProjects={localProjects} onClose={onClose} />
        )}
        {open !== null && open !== FOLDER && <NewProjectSheet host={host} onClose={onClose} />}
      </AppServicesProvider>
    </PlatformProvider>
  );
}
