/*
 * Shows the update section and the update button side by side for a range of update statuses. Each
 * status gets its own fake platform and its own stores, so the samples can't affect one another.
 * They are built when the module loads and keep their state between renders.
 */
import type { UpdateStatus } from '@qd/core/ipc/records.ts';
import { createStores } from '@qd/core/stores/index.ts';
import type { AppServices } from '#app/appServices.ts';
import { AppServicesProvider } from '#app/AppServicesProvider.tsx';
import { PlatformProvider } from '#app/platform/PlatformProvider.tsx';
import { UpdateButton, UpdateSection } from '#settings/updates/index.ts';
import { UpdateNotices } from '#settings/updates/UpdateNotices.tsx';
import { fakeUpdates } from '#testing/fakeUpdates.ts';

const version = '0.1.13';
/**
 * Each entry must differ once serialised, as the JSON text is its React key. The two `downloaded`
 * entries differ by `restart`, and the errors by the step in `during`. Only the `prepare` error
 * offers a download address.
 */
const STATUSES: readonly UpdateStatus[] = [
  { state: 'not-available' },
  { state: 'available', version },
  { state: 'required', version },
  { state: 'downloading', version, percent: 42 },
  { state: 'downloaded', version },
  { state: 'downloaded', version, restart: 'waiting', waitingFor: ['s1', 's2'] },
  { state: 'error', during: 'check', message: '' },
  { state: 'error', during: 'download', message: '' },
  { state: 'error', during: 'prepare', message: '', downloadUrl: 'https://tolvenar.example' },
  { state: 'error', during: 'install', message: '' },
];
/**
 * Passes the same platform to the app services and, below, to the platform provider, so both
 * routes lead to one fake updater.
 */
const stages = STATUSES.map((status) => {
  const { platform } = fakeUpdates(status);
  return { status, platform, app: { platform, stores: createStores() } as AppServices };
});

/** An update in each state, in the settings and in the rail. */
export default function Updates() {
  return (
    <div style={{ width: 680 }}>
      {stages.map(({ status, platform, app }) => (
        <PlatformProvider key={JSON.stringify(status)} platform={platform}>
          <AppServicesProvider value={app}>
            <UpdateNotices>
              <UpdateSection />
              <UpdateButton />
            </UpdateNotices>
          </AppServicesProvider>
        </PlatformProvider>
      ))}
    </div>
  );
}
