import type { Machine, MachinePolicy } from '@qd/contracts/machine.ts';
import type { HelperPort } from '@qd/core/platform/localRun.ts';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { SettingsEnvProvider, type SettingsEnv } from '#app/settingsEnv.ts';
import { MachineDetail } from '#computer/machines/pane/MachineDetail.tsx';
import '#computer/machines/pane/machinesPane.css';

/** What this computer may do, with everything that can be changed there. */
export default function MachineAccess() {
  return (
    <AppServicesProvider value={app}>
      <SettingsEnvProvider value={env}>
        <div style={{ width: 680 }}>
          <MachineDetail
            machine={mac}
            exec
            isCurrent
            canEdit
            onBack={() => {}}
            onChanged={async () => {}}
          />
        </div>
      </SettingsEnvProvider>
    </AppServicesProvider>
  );
}

const mac: Machine = {
  ...{ machine_id: 'm1', kind: 'desktop', name: 'Lin’s MacBook', status: 'online' },
  ...{ os_name: 'macOS', os_version: '15.3', client_version: '0.1.12' },
};

const policy: MachinePolicy = {
  exec_enabled: true,
  exec_scope: 'custom',
  exec_roots: ['~/Projects/tea-shop', '~/Projects/stock-api'],
  permission_cap: 'auto',
  secret_allowlist_mode: 'list',
  secret_allowlist: ['s1'],
  env_overrides: { PATH: '/opt/homebrew/bin:${PATH}' },
};

const secrets = ['PAYMENT_SECRET_KEY', 'SENTRY_DSN'].map((name, index) => ({
  secret_id: `s${index + 1}`,
  name,
  sensitive: true,
}));

const api = {
  call: async (operation: string) => (operation === 'secrets.ListSecrets' ? { secrets } : policy),
} as AppServices['api'];

const helper = {
  request: async (_method: string, fields: unknown) => fields,
} as unknown as HelperPort;

const app = {
  api,
  platform: { helper },
  bus: { has: () => true, call: async () => {} },
} as unknown as AppServices;

const env = { call: api.call, me: { workspace: { workspace_id: 'w1' } } } as unknown as SettingsEnv;
